import { useAtomValue } from 'jotai'
import type { LessonActivity } from '../../../../protocol/learning/activities.ts'
import { withChosenWords } from '../../../../protocol/learning/gaps.ts'
import type { LearningPathUnit } from '../../../../protocol/learning/notebooks.ts'
import { MarkdownTextView } from '../../../design/markdown/MarkdownTextView.tsx'
import { TagChipWrap } from '../../../design/pieces/TagChipWrap.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import type { LevelKey } from '../../learning_repository.ts'
import styles from './ActivityPage.module.css'
import { activityKind } from './activity_kinds.ts'
import { chosenFor } from './activity_state.ts'
import { LessonActivityCard } from './LessonActivityCard.tsx'
import { lessonActivities } from './lesson_activities.ts'

interface ActivityPageProps {
  readonly level: LevelKey
  readonly unit: LearningPathUnit
  readonly activity: LessonActivity
  /** From 1. */
  readonly number: number
  readonly count: number
}

export function ActivityPage({ level, unit, activity, number, count }: ActivityPageProps) {
  const texts = useTexts().unitStudy
  const { content, context, prompt } = activity
  // A level that no model has named is called after its only concept, and its name stands above.
  const concepts = unit.concepts.filter(
    ({ id, title }) => activity.conceptIds.includes(id) && title !== unit.title,
  )
  return (
    <article className={styles.page}>
      <header className={styles.head}>
        <h2 tabIndex={-1}>{activityKind(content, texts).label}</h2>
        <span>{texts.activityPosition({ current: number, total: count })}</span>
      </header>
      {concepts.length > 0 && <TagChipWrap items={concepts.map(({ title }) => ({ label: title }))} />}
      {context && <MarkdownTextView text={context} fontSize={16} colour="var(--secondary-foreground)" />}
      {prompt && (
        <div className={styles.prompt}>
          <Prompt level={level} activity={activity} />
        </div>
      )}
      <LessonActivityCard level={level} activity={activity} />
    </article>
  )
}

/** A text with gaps fills as words are chosen for them. */
function Prompt({ level, activity: { id, content, prompt } }: Pick<ActivityPageProps, 'level' | 'activity'>) {
  const { draft } = useAtomValue(lessonActivities(level).activityProvider(id))
  const blanks = content.tag === 'fillBlank' ? content.blanks : []
  const words = blanks.map(
    (blank) => blank.options.find((each) => each.id === chosenFor(draft, blank.id))?.text,
  )
  return <MarkdownTextView text={withChosenWords(prompt, words)} fontSize={21} lineHeight={1.5} />
}
