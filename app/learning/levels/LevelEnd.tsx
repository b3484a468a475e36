import { useAtomValue } from 'jotai'
import { CircleCheck } from 'lucide-react'
import type { LessonActivity } from '../../../protocol/learning/activities.ts'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { RevealOnExpand } from '../../design/motion/components/RevealOnExpand.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { LearningListRow } from '../kit/LearningListRow.tsx'
import type { LevelKey } from '../learning_repository.ts'
import { activityKind } from '../lessons/activities/activity_kinds.ts'
import { needsReview } from '../lessons/activities/activity_state.ts'
import { lessonActivities } from '../lessons/activities/lesson_activities.ts'
import styles from './LevelEnd.module.css'

interface LevelEndProps {
  readonly level: LevelKey
  /** In the order of the pages. */
  readonly activities: readonly LessonActivity[]
  readonly goTo: (page: number) => void
}

/** Once everything is answered: what it comes to, and the way back to what wasn't right. */
export function LevelEnd({ level, activities, goTo }: LevelEndProps) {
  const texts = useTexts().unitStudy
  const { stateFor } = useAtomValue(lessonActivities(level).provider)
  const isDone = activities.every(({ id }) => stateFor(id).grade !== undefined)
  const toRevisit = activities.flatMap((activity, at) =>
    needsReview(stateFor(activity.id)) ? { activity, page: at + 1 } : [],
  )
  // The last one is right above.
  const elsewhere = toRevisit.filter(({ page }) => page < activities.length)
  return (
    <RevealOnExpand isOpen={isDone}>
      <section className={styles.end} data-testid="level-end">
        <h3>
          <CircleCheck aria-hidden size={22} />
          {texts.submittedCount({ count: activities.length })}
        </h3>
        {toRevisit.length === 0 && <p>{texts.nothingToRevisit}</p>}
        {elsewhere.length > 0 && (
          <>
            <p>{texts.review}</p>
            <ul>
              {elsewhere.map(({ activity: { id, content, prompt }, page }) => {
                const { icon: Icon, label } = activityKind(content, texts)
                return (
                  <li key={id}>
                    <LearningListRow
                      leading={<Icon aria-hidden />}
                      title={label}
                      subtitle={<MarkdownTextView text={prompt} fontSize={13} maximumLines={1} />}
                      onTap={() => goTo(page)}
                      padding={12}
                      data-testid={`revisit-${page}`}
                    />
                  </li>
                )
              })}
            </ul>
          </>
        )}
      </section>
    </RevealOnExpand>
  )
}
