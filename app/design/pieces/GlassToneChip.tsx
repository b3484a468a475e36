import { Check, type LucideIcon } from 'lucide-react'
import type { CSSProperties } from 'react'
import { PressableBox } from '../press/PressableBox.tsx'
import { GlassDecoratedBox } from '../surface/GlassDecoratedBox.tsx'
import styles from './GlassToneChip.module.css'

export type ChipTone = 'neutral' | 'success' | 'warning' | 'danger'

interface GlassToneChipProps {
  readonly label: string
  readonly icon?: LucideIcon | undefined
  readonly onTap?: (() => void) | undefined
  readonly selected?: boolean
  /** Seen while the chip is selected. */
  readonly tone?: ChipTone
  readonly className?: string
  readonly style?: CSSProperties
  readonly 'data-testid'?: string
}

const fills: Readonly<Record<ChipTone, string>> = {
  neutral: 'light-dark(rgb(255 255 255 / 92%), rgb(255 255 255 / 13%))',
  success: 'light-dark(rgb(220 252 231 / 92%), rgb(47 125 76 / 42%))',
  warning: 'light-dark(rgb(254 243 199 / 94%), rgb(124 90 22 / 45%))',
  danger: 'light-dark(rgb(254 226 226 / 94%), rgb(127 29 29 / 45%))',
}

const contents: Readonly<Record<ChipTone, string>> = {
  neutral: 'var(--foreground)',
  success: 'light-dark(#14532d, #fff)',
  warning: 'light-dark(#78350f, #fff)',
  danger: 'light-dark(#7f1d1d, #fff)',
}

/** A pill that names a state or a filter. */
export function GlassToneChip({
  label,
  icon,
  onTap,
  selected = false,
  tone = 'neutral',
  className = '',
  style,
  'data-testid': key,
}: GlassToneChipProps) {
  // With a check mark, “To review” would read as done.
  const isWarning = tone === 'warning' || tone === 'danger'
  const Icon = selected && !isWarning ? Check : icon
  const quiet = tone === 'neutral' ? 'var(--secondary-foreground)' : 'var(--foreground)'
  const fill = selected ? fills[tone] : 'var(--base-surface)'
  const chip = (
    <GlassDecoratedBox
      className={`${styles.chip} ${className}`}
      style={{ color: selected ? contents[tone] : quiet, ...style }}
      cornerRadius={999}
      fillColour={fill}
      glassColour={fill}
      borderColour="var(--subtle-line)"
      borderWidth={0.5}
      data-testid={onTap ? undefined : key}
    >
      {Icon && <Icon aria-hidden size={16} />}
      <span className={styles.label}>{label}</span>
    </GlassDecoratedBox>
  )
  if (!onTap) return chip
  return (
    <PressableBox
      onTap={onTap}
      borderRadius={999}
      aria-pressed={selected}
      className={styles.pressable}
      data-testid={key}
    >
      {chip}
    </PressableBox>
  )
}
