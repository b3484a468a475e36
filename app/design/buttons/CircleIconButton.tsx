import type { LucideIcon } from 'lucide-react'
import type { CSSProperties } from 'react'
import { SwitchingIcon } from '../icons/SwitchingIcon.tsx'
import { HoverTip } from '../pieces/HoverTip.tsx'
import { GlassPanel } from '../press/GlassPanel.tsx'
import { roundButtonPress } from '../press/jelly.ts'
import { PressableBox, type PressableBoxProps } from '../press/PressableBox.tsx'
import styles from './CircleIconButton.module.css'

interface CircleIconButtonProps extends Omit<PressableBoxProps, 'onTap' | 'borderRadius' | 'children'> {
  readonly icon: LucideIcon
  /** What it does, for the screen reader and for a resting mouse. */
  readonly tooltip: string
  /** A button without it is disabled. */
  readonly onPressed?: (() => void) | undefined
  readonly size?: number
  readonly iconSize?: number
  readonly cornerRadius?: number
  readonly iconColour?: string | undefined
  /** In place of `iconColour` while the button is glass. */
  readonly glassIconColour?: string | undefined
  /** `transparent` leaves a bare icon. */
  readonly background?: string | undefined
  readonly borderColour?: string | undefined
  readonly shadow?: string | undefined
  /** Floats over content: translucent, with an outline and a shadow. */
  readonly glassStyle?: boolean
  /** With `glassStyle`: blurs what lies behind. */
  readonly frosted?: boolean
  /** How long a new icon fades into the place of the old one. */
  readonly iconSwitchDurationMs?: number
}

const frost = 'blur(14px)'
const floatingOutline =
  'light-dark(color-mix(in srgb, var(--foreground) 12%, transparent), color-mix(in srgb, var(--foreground) 24%, transparent))'
const floatingShadow = '0 4px 16px light-dark(rgb(0 0 0 / 8%), rgb(0 0 0 / 24%))'

/** A round button with nothing but an icon: close, back, more, search. */
export function CircleIconButton({
  icon,
  tooltip,
  onPressed,
  onLongPress,
  size = 44,
  iconSize = size / 2,
  cornerRadius = 22,
  iconColour = 'var(--foreground)',
  glassIconColour = iconColour,
  background,
  borderColour,
  shadow,
  glassStyle = false,
  frosted = true,
  iconSwitchDurationMs = 0,
  isDisabled = !onPressed,
  className = '',
  style,
  ...rest
}: CircleIconButtonProps) {
  const fill = background ?? 'var(--raised-surface)'
  const floats = glassStyle && fill !== 'transparent'
  const colours = { '--icon': iconColour, '--icon-on-glass': glassIconColour } as CSSProperties
  return (
    <HoverTip text={tooltip}>
      <PressableBox
        aria-label={tooltip}
        {...rest}
        isDisabled={isDisabled}
        onTap={onPressed}
        onLongPress={isDisabled ? undefined : onLongPress}
        borderRadius={cornerRadius}
        className={`${styles.button} ${className}`}
        style={{ width: size, height: size, ...colours, ...style }}
      >
        <GlassPanel
          className={styles.panel}
          pressable={!isDisabled}
          profile={roundButtonPress}
          cornerRadius={cornerRadius}
          fillColour={floats && frosted ? translucent(fill) : fill}
          borderColour={
            borderColour ?? (floats ? floatingOutline : fill === 'transparent' ? fill : 'var(--rim-overlay)')
          }
          shadow={shadow ?? (floats ? floatingShadow : undefined)}
          backdropFilter={floats && frosted ? frost : undefined}
          glassColour={background}
        >
          <SwitchingIcon icon={icon} size={iconSize} durationMs={iconSwitchDurationMs} />
        </GlassPanel>
      </PressableBox>
    </HoverTip>
  )
}

function translucent(colour: string): string {
  return `light-dark(rgb(from ${colour} r g b / calc(alpha * 0.72)), rgb(from ${colour} r g b / calc(alpha * 0.6)))`
}
