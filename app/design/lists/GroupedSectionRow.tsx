import type { LucideIcon } from 'lucide-react'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './GroupedSectionRow.module.css'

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
  onTap,
  ...rest
}: GroupedSectionRowProps) {
  const content = (
    <>
      <span className={styles.icon}>
        <Icon aria-hidden size={22} color={iconColour} />
      </span>
      <span className={styles.texts}>
        <span className={styles.title}>{title}</span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
    </>
  )
  if (!onTap) {
    return (
      <div {...rest} className={styles.row}>
        {content}
      </div>
    )
  }
  return (
    <PressableBox {...rest} className={styles.row} onTap={onTap}>
      {content}
    </PressableBox>
  )
}
