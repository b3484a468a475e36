import styles from './TimelineConnector.module.css'

interface TimelineConnectorProps {
  /** Begins a new stretch. */
  readonly isFirst?: boolean
  /** Nothing follows. */
  readonly isLast?: boolean
}

/** The line that leads through days or steps, left of one row of them. */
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
