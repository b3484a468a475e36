import styles from './CountBadge.module.css'

/** How many new things wait; nothing while there are none. */
export function CountBadge({ count }: { count: number }) {
  if (count < 1) return null
  return <span className={styles.badge}>{count < 100 ? count : '99+'}</span>
}
