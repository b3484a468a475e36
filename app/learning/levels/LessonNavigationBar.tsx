import { ChevronLeft, ChevronRight, Undo2 } from 'lucide-react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import styles from './LessonNavigationBar.module.css'

interface LessonNavigationBarProps {
  readonly page: number
  /** Of the activities, which follow the text. */
  readonly count: number
  readonly goTo: (page: number) => void
  readonly onFinished: () => void
}

/** Over the end of the page: where one is, and the way on. */
export function LessonNavigationBar({ page, count, goTo, onFinished }: LessonNavigationBarProps) {
  const texts = useTexts().unitStudy
  const isLast = page === count
  return (
    <nav className={styles.bar}>
      <div className={styles.content}>
        <GlassActionButton
          aria-label={texts.previous}
          onPressed={page > 0 ? () => goTo(page - 1) : undefined}
          data-testid="lesson-previous"
        >
          <ChevronLeft aria-hidden size={18} />
          <span className={styles.previous}>{texts.previous}</span>
        </GlassActionButton>
        <div className={styles.place}>
          <span data-testid="lesson-place">
            {page === 0 ? texts.reading : texts.activityPosition({ current: page, total: count })}
          </span>
          <LearningProgressBar value={page / count} label={texts.allActivities} />
        </div>
        <GlassActionButton
          onPressed={() => (isLast ? onFinished() : goTo(page + 1))}
          background="var(--action)"
          data-testid="lesson-next"
        >
          <span className={styles.next}>{isLast ? texts.finish : texts.next}</span>
          {isLast ? <Undo2 aria-hidden size={18} /> : <ChevronRight aria-hidden size={18} />}
        </GlassActionButton>
      </div>
    </nav>
  )
}
