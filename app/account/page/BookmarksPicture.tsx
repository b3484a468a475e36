import styles from './BookmarksPicture.module.css'

/** Three saved pages, the first with its ribbon. */
export function BookmarksPicture() {
  return (
    <svg aria-hidden className={styles.picture} viewBox="0 0 46 49">
      <rect x="12" y="3" width="29" height="38" rx="6" className={styles.back} />
      <rect x="8" y="6" width="29" height="38" rx="6" className={styles.middle} />
      <rect x="4" y="9" width="29" height="38" rx="6" className={styles.front} />
      <path d="M20 9h8v15l-4-3.4-4 3.4z" className={styles.ribbon} />
      <path d="M10 31h17M10 37h11" className={styles.lines} />
    </svg>
  )
}
