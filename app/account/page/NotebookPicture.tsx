import { useId } from 'react'
import styles from './tile_pictures.module.css'

/** A closed notebook with its ribbon. */
export function NotebookPicture() {
  const spine = useId()
  return (
    <svg aria-hidden className={styles.notebook} viewBox="0 0 54 57">
      <linearGradient id={spine}>
        <stop className={styles.spineStart} />
        <stop offset="1" className={styles.spineEnd} />
      </linearGradient>
      <rect x="10" y="6" width="37" height="47" rx="5" className={styles.pages} />
      <rect x="7" y="4" width="37" height="47" rx="5" className={styles.cover} />
      <path d="M7 9a5 5 0 0 1 5-5h4v47h-4a5 5 0 0 1-5-5z" fill={`url(#${spine})`} />
      <path d="M37 4v16" className={styles.ribbon} />
      <path d="M22 29h15M22 35.5h15M22 42h9" className={styles.rules} />
    </svg>
  )
}
