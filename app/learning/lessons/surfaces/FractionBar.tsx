import styles from './FractionBar.module.css'

interface FractionBarProps {
  /** From 0 to 1. What is beyond counts as the end. */
  readonly fraction: number
  /** It hangs on something that a finger moves, and stays with it. */
  readonly isLive?: boolean
}

/** How much of the whole it is. */
export function FractionBar({ fraction, isLive = false }: FractionBarProps) {
  const filled = Math.min(Math.max(fraction, 0), 1)
  return (
    <div className={styles.track}>
      <div
        className={styles.fill}
        data-live={isLive || undefined}
        style={{ translate: `${(filled - 1) * 100}%` }}
      />
    </div>
  )
}
