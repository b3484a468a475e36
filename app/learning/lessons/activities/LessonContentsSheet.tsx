import { useAtomValue } from 'jotai'
import { BookOpen, CircleCheck, MapPin } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import type { LessonActivity } from '../../../../protocol/learning/activities.ts'
import type { LearningPathUnit } from '../../../../protocol/learning/notebooks.ts'
import { MarkdownTextView } from '../../../design/markdown/MarkdownTextView.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { LearningListRow } from '../../kit/LearningListRow.tsx'
import { showLearningSheet } from '../../kit/learning_sheet.tsx'
import type { LevelKey } from '../../learning_repository.ts'
import { activityKind } from './activity_kinds.ts'
import { needsReview } from './activity_state.ts'
import styles from './LessonContentsSheet.module.css'
import { lessonActivities } from './lesson_activities.ts'

interface LessonContentsSheetProps {
  readonly level: LevelKey
  readonly unit: LearningPathUnit
  /** In the order of the pages. */
  readonly activities: readonly LessonActivity[]
}

export function showLessonContentsSheet(props: LessonContentsSheetProps): Promise<void> {
  return showLearningSheet(() => ({
    title: currentTranslations().unitStudy.contents,
    children: <LessonContentsSheet {...props} />,
  }))
}

function LessonContentsSheet({ level, unit, activities }: LessonContentsSheetProps) {
  const texts = useTexts().unitStudy
  const dismiss = useDismissEnclosingSheet()
  const study = lessonActivities(level)
  const { currentPage, stateFor } = useAtomValue(study.provider)
  const page = Math.min(currentPage, activities.length)
  const list = useRef<HTMLUListElement>(null)
  useLayoutEffect(() => {
    // The one before it is seen too.
    list.current?.querySelector('[data-current]')?.previousElementSibling?.scrollIntoView({ block: 'start' })
  }, [])
  const goTo = (index: number) => {
    study.selectPage(index, activities[index - 1]?.id)
    void dismiss()
  }
  return (
    <div data-testid="lesson-contents">
      <p className={styles.level}>{unit.title}</p>
      <p className={styles.place}>
        {page > 0 ? texts.activityPosition({ current: page, total: activities.length }) : texts.reading}
      </p>
      <ul ref={list} className={styles.list}>
        <li data-current={page === 0 || undefined}>
          <LearningListRow
            leading={<BookOpen aria-hidden />}
            title={texts.reading}
            subtitle={<Subtitle text={unit.title} />}
            trailing={page === 0 && <Here />}
            isSelected={page === 0}
            onTap={() => goTo(0)}
            padding={12}
            data-testid="contents-0"
          />
        </li>
        {activities.map((activity, at) => {
          const { icon: Icon, label } = activityKind(activity.content, texts)
          const isCurrent = page === at + 1
          const number = `${at + 1}`.padStart(2, '0')
          const state = stateFor(activity.id)
          const wantsReview = needsReview(state)
          return (
            <li key={activity.id} data-current={isCurrent || undefined}>
              <LearningListRow
                leading={<Icon aria-hidden />}
                title={label}
                subtitle={<Subtitle text={activity.prompt || conceptsOf(unit, activity)} />}
                trailing={
                  <span className={styles.status}>
                    {state.draft.submission && !wantsReview && (
                      <CircleCheck role="img" aria-label={texts.submitted} size={15} />
                    )}
                    {isCurrent ? <Here /> : wantsReview ? texts.review : number}
                  </span>
                }
                isSelected={isCurrent}
                onTap={() => goTo(at + 1)}
                padding={12}
                data-testid={`contents-${at + 1}`}
              />
            </li>
          )
        })}
      </ul>
    </div>
  )
}

function conceptsOf({ concepts }: LearningPathUnit, { conceptIds }: LessonActivity): string {
  return concepts
    .filter(({ id }) => conceptIds.includes(id))
    .map(({ title }) => title)
    .join(' · ')
}

function Subtitle({ text }: { readonly text: string }) {
  return <MarkdownTextView text={text} fontSize={12} lineHeight={1.4} maximumLines={1} />
}

function Here() {
  return <MapPin aria-hidden size={15} className={styles.here} />
}
