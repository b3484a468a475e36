import styles from './NotebookPicture.module.css'

/** A closed notebook with its ribbon. */
export function NotebookPicture() {
  return (
    <svg aria-hidden className={styles.picture} viewBox="0 0 46 49">
      <rect x="8" y="5" width="32" height="40" rx="5" className={styles.pages} />
      <rect x="5" y="3" width="32" height="40" rx="5" className={styles.cover} />
      <path d="M5 8a5 5 0 0 1 5-5h3v40h-3a5 5 0 0 1-5-5z" className={styles.spine} />
      <path d="M30 3v13" className={styles.ribbon} />
      <path d="M18 24h13M18 30h13M18 36h8" className={styles.rules} />
    </svg>
  )
}
