import styles from './DashedOutline.module.css'

/** The rim of a box that has room for something. The box has a place of its own, and no border. */
export function DashedOutline() {
  return (
    <svg aria-hidden className={styles.outline}>
      <rect x="0.5" y="0.5" rx="22" strokeDasharray="4" />
    </svg>
  )
}
