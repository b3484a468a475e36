import type { CSSProperties, ReactNode } from 'react'
import styles from './CardRow.module.css'

interface CardRowProps {
  readonly title: string
  readonly gap: number
  readonly children: ReactNode
  readonly 'data-testid': string
}

/** A titled row of cards that goes on beyond the edge of the page. */
export function CardRow({ title, gap, children, 'data-testid': key }: CardRowProps) {
  return (
    <section aria-label={title}>
      <h3 className={styles.title}>{title}</h3>
      <div className={styles.row} style={{ '--gap': `${gap}px` } as CSSProperties} data-testid={key}>
        {children}
      </div>
    </section>
  )
}
