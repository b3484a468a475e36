import type { LucideIcon } from 'lucide-react'
import styles from './GroupedSectionRow.module.css'
import { PressableRow } from './PressableRow.tsx'

interface GroupedSectionRowProps {
  readonly title: string
  readonly subtitle?: string | undefined
  readonly icon: LucideIcon
  readonly iconColour?: string
  readonly onTap?: (() => void) | undefined
  readonly 'data-testid'?: string
}

/** One entry of a `GroupedSection`; a line separates it from the next. */
export function GroupedSectionRow({
  title,
  subtitle,
  icon: Icon,
  iconColour = 'var(--foreground)',
  ...rest
}: GroupedSectionRowProps) {
  return (
    <PressableRow {...rest} className={styles.row}>
      <span className={styles.icon}>
        <Icon aria-hidden size={22} color={iconColour} />
      </span>
      <span className={styles.texts}>
        <span className={styles.title}>{title}</span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
    </PressableRow>
  )
}
