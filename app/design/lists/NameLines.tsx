import type { ReactNode } from 'react'
import styles from './NameLines.module.css'

interface NameLinesProps {
  readonly name: ReactNode
  readonly detail: ReactNode
  readonly className?: string | undefined
}

/** What something is called and, below it, where it is: one line each, cut off at the end. */
export function NameLines({ name, detail, className = '' }: NameLinesProps) {
  return (
    <span className={`${styles.lines} ${className}`}>
      <span className={styles.name} dir="auto">
        {name}
      </span>
      <span className={styles.detail}>{detail}</span>
    </span>
  )
}
