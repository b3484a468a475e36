import type { ReactNode } from 'react'
import styles from './TagPill.module.css'

/** A small tag around a word, an icon or both. */
export function TagPill({ children }: { readonly children: ReactNode }) {
  return <span className={styles.pill}>{children}</span>
}
