import type { LucideIcon } from 'lucide-react'
import type { CSSProperties } from 'react'
import { GlassPanel } from '../press/GlassPanel.tsx'
import { buttonPress } from '../press/jelly.ts'
import { PressableBox, type PressableBoxProps } from '../press/PressableBox.tsx'
import { contentColourFor } from './content_colour.ts'
import styles from './GlassActionButton.module.css'

interface GlassActionButtonProps extends Omit<PressableBoxProps, 'onTap' | 'onLongPress' | 'borderRadius'> {
  /** A button without it is disabled. */
  readonly onPressed?: (() => void) | undefined
  readonly icon?: LucideIcon | undefined
  readonly label?: string | undefined
  /** By default as wide as its content, and no narrower than a finger is wide; `100%` fills the row. */
  readonly width?: number | string | undefined
  readonly height?: number
  readonly iconSize?: number
  readonly cornerRadius?: number
  /** The fill, and the tint of the glass; `transparent` leaves a bare label. */
  readonly background?: string | undefined
  /** A fill for the classic style only, in place of `background`. */
  readonly solidBackground?: string | undefined
  readonly gradient?: string | undefined
  /** By default one that is readable on the background. */
  readonly contentColour?: string | undefined
  readonly borderColour?: string | undefined
  readonly shadow?: string | undefined
  readonly backdropFilter?: string | undefined
}

/** The button of dialogs, toolbars and pages: an icon, a label, both, or any content as children. */
export function GlassActionButton({
  onPressed,
  isDisabled = !onPressed,
  icon: Icon,
  label,
  width,
  height = 44,
  iconSize = 18,
  cornerRadius = 22,
  background,
  solidBackground,
  gradient,
  contentColour,
  borderColour = background === 'transparent' || isDisabled ? 'transparent' : 'var(--rim-overlay)',
  shadow,
  backdropFilter,
  className = '',
  style,
  children,
  ...rest
}: GlassActionButtonProps) {
  const fillColour = solidBackground ?? background ?? 'var(--raised-surface)'
  const content = {
    '--content':
      contentColour ?? contentColourFor(solidBackground ?? background ?? gradient ?? 'transparent'),
    '--content-on-glass': contentColour ?? contentColourFor(background ?? gradient ?? 'transparent'),
  } as CSSProperties
  return (
    <PressableBox
      touchSlop={32}
      {...rest}
      isDisabled={isDisabled}
      onTap={onPressed}
      borderRadius={cornerRadius}
      className={`${styles.button} ${className}`}
      data-own-width={width === undefined || undefined}
      style={{ width, height, ...content, ...style }}
    >
      <GlassPanel
        className={styles.panel}
        pressable={!isDisabled}
        profile={buttonPress}
        {...{ cornerRadius, borderColour, shadow, backdropFilter }}
        fillColour={isDisabled ? 'var(--disabled-fill)' : fillColour}
        gradient={isDisabled ? undefined : gradient}
        glassColour={isDisabled && background !== 'transparent' ? 'var(--disabled-fill)' : background}
      >
        {children ?? (
          <>
            {Icon && <Icon aria-hidden size={iconSize} />}
            {label && <span className={styles.label}>{label}</span>}
          </>
        )}
      </GlassPanel>
    </PressableBox>
  )
}
