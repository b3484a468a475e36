import type { ReactNode } from 'react'
import styles from './Pill.module.css'

interface PillProps {
  readonly isHighlighted?: boolean
  readonly children: ReactNode
}

/** What holds now, in a word or two. */
export function Pill({ isHighlighted = false, children }: PillProps) {
  return (
    <span className={styles.pill} data-highlighted={isHighlighted || undefined}>
      <span>{children}</span>
    </span>
  )
}
