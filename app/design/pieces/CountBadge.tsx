import styles from './CountBadge.module.css'

/** How many new things wait; nothing while there are none. */
export function CountBadge({ count, ...rest }: { count: number; 'data-testid'?: string }) {
  if (count < 1) return null
  return (
    <span {...rest} className={styles.badge}>
      {count < 100 ? count : '99+'}
    </span>
  )
}
