import type { ReactNode } from 'react'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import styles from './LearningListRow.module.css'

interface LearningListRowProps {
  readonly title: ReactNode
  readonly subtitle?: ReactNode
  /** An icon here is 22 pixels wide and has the accent colour, unless it says otherwise. */
  readonly leading?: ReactNode
  readonly trailing?: ReactNode
  /** A button of its own beside what a tap on the row does. */
  readonly action?: ReactNode
  readonly onTap?: (() => void) | undefined
  /** Given where one of several rows is chosen. */
  readonly isSelected?: boolean | undefined
  /** Given where a tap shows or hides what is below the row. */
  readonly isExpanded?: boolean | undefined
  readonly padding?: number | string
  readonly 'data-testid'?: string
}

export function LearningListRow({
  title,
  subtitle,
  leading,
  trailing,
  action,
  onTap,
  isSelected,
  isExpanded,
  padding = 16,
  'data-testid': key,
}: LearningListRowProps) {
  const main = { className: styles.main, style: { padding }, 'data-selected': isSelected || undefined }
  const content = (
    <>
      {leading && <span className={styles.leading}>{leading}</span>}
      <span className={styles.texts}>
        <span className={styles.title}>
          <Phrase>{title}</Phrase>
        </span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
      {trailing && <span className={styles.trailing}>{trailing}</span>}
    </>
  )
  return (
    <div className={styles.row} data-testid={key}>
      {onTap ? (
        <PressableBox
          {...main}
          onTap={onTap}
          borderRadius={16}
          aria-pressed={isSelected}
          aria-expanded={isExpanded}
        >
          {content}
        </PressableBox>
      ) : (
        <div {...main}>{content}</div>
      )}
      {action}
    </div>
  )
}
