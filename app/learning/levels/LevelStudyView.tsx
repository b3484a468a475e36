import { useAtomValue, useSetAtom } from 'jotai'
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import type { LearningPathUnit, UnitLesson } from '../../../protocol/learning/notebooks.ts'
import { SegmentedPager } from '../../design/controls/SegmentedPager.tsx'
import { isInField } from '../../design/press/pointer_target.ts'
import { LoadFailureView } from '../kit/failures.tsx'
import { LessonPageScroll } from '../kit/LessonPageScroll.tsx'
import type { LevelKey } from '../learning_repository.ts'
import { ActivityPage } from '../lessons/activities/ActivityPage.tsx'
import { lessonActivities } from '../lessons/activities/lesson_activities.ts'
import { orderedLessonActivities } from '../lessons/activities/ordered_activities.ts'
import { LessonNavigationBar } from './LessonNavigationBar.tsx'
import { LevelEnd } from './LevelEnd.tsx'
import styles from './LevelStudyView.module.css'
import { ReadingPage } from './ReadingPage.tsx'

interface LevelStudyViewProps {
  readonly level: LevelKey
  readonly unit: LearningPathUnit
  readonly content: UnitLesson
  /** Back to the learning path. */
  readonly onFinished: () => void
}

/** A level as a row of pages: its text, and then one activity after the other. It opens where it was left. */
export function LevelStudyView(props: LevelStudyViewProps) {
  const { storedProvider } = lessonActivities(props.level)
  const { value, error } = useAtomValue(storedProvider)
  const readAgain = useSetAtom(storedProvider)
  if (value) return <Pages {...props} />
  return error === undefined ? undefined : <LoadFailureView error={error} onRetry={() => void readAgain()} />
}

function Pages({ level, unit, content, onFinished }: LevelStudyViewProps) {
  const study = lessonActivities(level)
  const activities = useMemo(() => orderedLessonActivities(unit, content.activities), [unit, content])
  const count = activities.length
  const page = Math.min(useAtomValue(study.pageProvider), count)
  const goTo = (next: number) => study.selectPage(next, activities[next - 1]?.id)
  const comeUp = useEffectEvent(() => {
    goTo(page)
    return study.show()
  })
  useEffect(() => comeUp(), [])

  const [arrivedAt, setArrivedAt] = useState(page)
  const view = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const { activeElement } = document
    // What had the focus has gone, and the keys that scroll go where the focus is.
    if (!activeElement?.closest('[inert]') && !activeElement?.contains(view.current)) return
    const heading = `[data-testid="lesson-page-${arrivedAt}"] :is(h1, h2)[tabindex]`
    view.current?.querySelector<HTMLElement>(heading)?.focus({ preventScroll: true })
  }, [arrivedAt])

  const pressKey = (event: KeyboardEvent) => {
    const next = page + ({ ArrowLeft: -1, ArrowRight: 1 }[event.key] ?? 0)
    const isForOthers =
      event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey
    if (next === page || isForOthers || isInField(event.target)) return
    event.preventDefault()
    if (next >= 0 && next <= count) goTo(next)
  }

  const reading = (
    <LessonPageScroll hasWideBottom={count > 0}>
      <ReadingPage
        section={{ notebookId: level.notebookId, sectionId: level.unitId }}
        {...{ unit, content }}
      />
    </LessonPageScroll>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons below do the same
    <div ref={view} className={styles.study} onKeyDown={pressKey} data-testid="level-study">
      <SegmentedPager
        selectedIndex={page}
        onChanged={(index) => {
          goTo(index)
          setArrivedAt(index)
        }}
        pages={[
          { key: 'lesson-page-0', content: reading },
          ...activities.map((activity, at) => ({
            key: `lesson-page-${at + 1}`,
            content: (
              <LessonPageScroll hasWideBottom>
                <ActivityPage {...{ level, unit, activity, count }} number={at + 1} />
                {at + 1 === count && <LevelEnd {...{ level, activities, goTo }} />}
              </LessonPageScroll>
            ),
          })),
        ]}
      />
      {count > 0 && <LessonNavigationBar {...{ page, count, goTo, onFinished }} />}
    </div>
  )
}
