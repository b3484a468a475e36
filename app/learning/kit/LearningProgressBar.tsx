import { Spinner } from '../../design/pieces/Spinner.tsx'
import styles from './LearningProgressBar.module.css'

interface LearningProgressBarProps {
  /** From 0 to 1. Without it nobody knows how long it takes. */
  readonly value?: number | undefined
  /** What it is the progress of, for a screen reader. */
  readonly label?: string | undefined
}

export function LearningProgressBar({ value, label }: LearningProgressBarProps) {
  if (value === undefined) return <Spinner size={20} />
  const percent = Math.min(Math.max(value, 0), 1) * 100
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={Math.round(percent)}
      className={styles.track}
      data-testid="learning-progress-bar"
    >
      <div className={styles.fill} style={{ width: `${percent}%` }} />
    </div>
  )
}
