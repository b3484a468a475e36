import styles from './TimelineConnector.module.css'

interface TimelineConnectorProps {
  /** A day, which begins a new stretch. */
  readonly isFirst?: boolean
  /** Nothing follows. */
  readonly isLast?: boolean
}

/** The line that leads through the days, beside one row of them. */
export function TimelineConnector({ isFirst = false, isLast = false }: TimelineConnectorProps) {
  return (
    <span
      aria-hidden
      className={styles.connector}
      data-first={isFirst || undefined}
      data-last={isLast || undefined}
    />
  )
}
