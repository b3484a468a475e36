import type { CSSProperties } from 'react'
import { useTexts } from '../../l10n/l10n.ts'
import type { FeedbackStatus } from './feedback_repository.ts'
import styles from './StatusChip.module.css'

const colours: Readonly<Record<FeedbackStatus, string>> = {
  pending: 'light-dark(#a86400, #ffa000)',
  inProgress: 'light-dark(#1668c1, #64b1f5)',
  resolved: 'light-dark(#2e7d32, #66bb6a)',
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
