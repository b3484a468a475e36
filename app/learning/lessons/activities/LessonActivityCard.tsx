import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useRef } from 'react'
import type { LessonActivity } from '../../../../protocol/learning/activities.ts'
import type { ActivityDraft } from '../../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { FlowErrorLine } from '../../kit/failures.tsx'
import { FlowPrimaryButton } from '../../kit/flow_buttons.tsx'
import { ToggleOptionChip } from '../../kit/ToggleOptionChip.tsx'
import { useLostFocus } from '../../kit/use_lost_focus.ts'
import type { LevelKey } from '../../learning_repository.ts'
import { AnswerVerdict } from './AnswerVerdict.tsx'
import { canSubmitActivity, type LessonActivityState, needsReview } from './activity_state.ts'
import { ActivityContentView } from './activity_views.tsx'
import styles from './LessonActivityCard.module.css'
import { type LessonActivitiesNotifier, lessonActivities } from './lesson_activities.ts'

interface LessonActivityCardProps {
  readonly level: LevelKey
  readonly activity: LessonActivity
}

/** Where an activity is answered, and what has become of the answer. */
export function LessonActivityCard({ level, activity }: LessonActivityCardProps) {
  const study = lessonActivities(level)
  const state = useAtomValue(study.activityProvider(activity.id))
  const { draft, grade, isSubmitting, review } = state
  const edit = (change: Partial<ActivityDraft>) => study.edit(activity.id, change)
  const sendInterrupted = useEffectEvent(() => {
    if (draft.submission && !grade && !isSubmitting) void study.submit(activity)
  })
  useEffect(() => sendInterrupted(), [])
  const card = useRef<HTMLDivElement>(null)
  const followFocus = useLostFocus(() => card.current)
  const props = { study, activity, state, edit }
  return (
    <div
      {...followFocus}
      ref={card}
      tabIndex={-1}
      className={styles.card}
      data-testid={`activity-${activity.content.tag}`}
    >
      <ActivityContentView
        content={activity.content}
        draft={draft}
        edit={edit}
        isLocked={draft.submission !== undefined}
        rightParts={review?.rightParts ?? []}
      />
      {draft.submission ? <Result {...props} /> : <Actions {...props} />}
    </div>
  )
}

interface PartProps {
  readonly study: LessonActivitiesNotifier
  readonly activity: LessonActivity
  readonly state: LessonActivityState
  readonly edit: (change: Partial<ActivityDraft>) => void
}

const sureness = [
  ['unsure', 0.25],
  ['confident', 0.85],
] as const

function Actions({ study, activity, state: { draft }, edit }: PartProps) {
  const texts = useTexts().unitStudy
  const { content } = activity
  const { confidence, revealed, markedForReview } = draft
  const isRevealed = content.tag === 'recall' && revealed
  return (
    <>
      <div className={styles.confidence}>
        <p>{texts.confidence}</p>
        {sureness.map(([name, value]) => (
          <ToggleOptionChip
            key={name}
            label={texts[name]}
            isSelected={confidence === value}
            // Whoever has seen the answer can no longer say how sure they were.
            onChanged={isRevealed ? undefined : () => edit({ confidence: value })}
            data-testid={`activity-${name}`}
          />
        ))}
      </div>
      {isRevealed ? (
        <div className={styles.ratings}>
          {([texts.again, texts.hard, texts.good, texts.easy] as const).map((label, at) => (
            <GlassActionButton
              key={label}
              label={label}
              height={48}
              cornerRadius={24}
              onPressed={() => void study.submit(activity, at + 1)}
              data-testid={`activity-rating-${at + 1}`}
            />
          ))}
        </div>
      ) : content.tag === 'recall' ? (
        <FlowPrimaryButton
          label={texts.reveal}
          onPressed={confidence === undefined ? undefined : () => edit({ revealed: true })}
          data-testid="activity-reveal"
        />
      ) : (
        <FlowPrimaryButton
          label={texts.submit}
          onPressed={canSubmitActivity(draft, content) ? () => void study.submit(activity) : undefined}
          data-testid="activity-submit"
        />
      )}
      <SideButton
        label={markedForReview ? texts.review : texts.skip}
        onPressed={() => edit({ markedForReview: true })}
        data-testid="activity-later"
      />
    </>
  )
}

function Result({ study, activity, state }: PartProps) {
  const texts = useTexts().unitStudy
  const { error, grade, isSubmitting } = state
  const isSettled = grade?.status === 'completed' || grade?.status === 'failed'
  return (
    <>
      <AnswerVerdict state={state} content={activity.content} />
      {error !== undefined && <FlowErrorLine error={error} />}
      {!grade && !isSubmitting && (
        <FlowPrimaryButton
          label={texts.retry}
          onPressed={() => void study.submit(activity)}
          data-testid="activity-retry"
        />
      )}
      {isSettled && needsReview(state) && (
        <SideButton
          label={texts.tryAgain}
          onPressed={() => study.tryAgain(activity.id)}
          data-testid="activity-again"
        />
      )}
    </>
  )
}

interface SideButtonProps {
  readonly label: string
  readonly onPressed: () => void
  readonly 'data-testid': string
}

function SideButton(props: SideButtonProps) {
  return <GlassActionButton {...props} height={48} cornerRadius={24} background="transparent" />
}
