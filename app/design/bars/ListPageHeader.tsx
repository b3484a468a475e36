import type { ReactNode } from 'react'
import styles from './ListPageHeader.module.css'

interface ListPageHeaderProps {
  /** None where something else says which page it is. */
  readonly title?: string | undefined
  readonly subtitle?: string | undefined
  /** What can be done with the whole list. */
  readonly children: ReactNode
}

/** Stands above a page that is one long list, and scrolls with it. */
export function ListPageHeader({ title, subtitle, children }: ListPageHeaderProps) {
  return (
    <header className={styles.header}>
      {title && (
        <div>
          <h1>{title}</h1>
          {subtitle && <p>{subtitle}</p>}
        </div>
      )}
      {children}
    </header>
  )
}
