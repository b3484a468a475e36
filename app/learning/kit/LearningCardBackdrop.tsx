import type { CSSProperties } from 'react'
import styles from './LearningCardBackdrop.module.css'

/** The ground of a card, lit from above in the colour of its book. It fills the card, behind all else in it. */
export function LearningCardBackdrop({ accent }: { readonly accent: string }) {
  return (
    <span aria-hidden className={styles.backdrop} style={{ '--accent-of-book': accent } as CSSProperties} />
  )
}
