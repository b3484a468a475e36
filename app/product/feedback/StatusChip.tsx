import type { CSSProperties } from 'react'
import { useTexts } from '../../l10n/l10n.ts'
import type { FeedbackStatus } from './feedback_repository.ts'
import styles from './StatusChip.module.css'

const colours: Readonly<Record<FeedbackStatus, string>> = {
  pending: '#ffa000',
  inProgress: '#1e88e5',
  resolved: '#43a047',
  closed: 'var(--secondary-foreground)',
}

interface StatusChipProps {
  readonly status: FeedbackStatus
  readonly 'data-testid'?: string
}

/** How far a feedback has come. */
export function StatusChip({ status, ...rest }: StatusChipProps) {
  return (
    <span {...rest} className={styles.chip} style={{ '--colour': colours[status] } as CSSProperties}>
      {useTexts().settings.feedback.statuses[status]}
    </span>
  )
}
