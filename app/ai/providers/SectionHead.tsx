import type { ReactNode } from 'react'
import styles from './SectionHead.module.css'

interface SectionHeadProps {
  readonly title: string
  /** An action at its end. */
  readonly children?: ReactNode
}

/** What the cards below it are about. */
export function SectionHead({ title, children }: SectionHeadProps) {
  return (
    <header className={styles.head}>
      <h2>{title}</h2>
      {children}
    </header>
  )
}
