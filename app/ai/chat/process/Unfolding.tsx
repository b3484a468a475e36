import type { ReactNode } from 'react'
import styles from './Unfolding.module.css'

interface UnfoldingProps {
  readonly isOpen: boolean
  readonly children: ReactNode
}

/** Grows and shrinks from its top edge. Folded, nobody reaches what is inside. */
export function Unfolding({ isOpen, children }: UnfoldingProps) {
  return (
    <div className={styles.unfolding} data-open={isOpen || undefined} inert={!isOpen}>
      <div className={styles.content}>{children}</div>
    </div>
  )
}
