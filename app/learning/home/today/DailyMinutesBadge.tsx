import type { CSSProperties } from 'react'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './DailyMinutesBadge.module.css'

interface DailyMinutesBadgeProps {
  readonly label: string
  readonly minutes: number
  readonly onTap: () => void
}

const fullRing = 45

/** How long the person wants to study today. */
export function DailyMinutesBadge({ label, minutes, onTap }: DailyMinutesBadgeProps) {
  const text = useTexts().learningHome.today.minutes({ minutes })
  return (
    <PressableBox
      className={styles.badge}
      borderRadius={25}
      aria-label={`${label}: ${text}`}
      onTap={onTap}
      data-testid="daily-minutes"
    >
      <svg aria-hidden viewBox="0 0 50 50">
        <circle cx="25" cy="25" r="20" />
        <circle
          cx="25"
          cy="25"
          r="20"
          pathLength="1"
          className={styles.share}
          style={{ '--share': Math.min(minutes / fullRing, 1) } as CSSProperties}
        />
      </svg>
      <span>{text}</span>
    </PressableBox>
  )
}
