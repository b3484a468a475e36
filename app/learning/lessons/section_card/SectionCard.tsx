import { useAtomValue } from 'jotai'
import { FastForward, type LucideIcon } from 'lucide-react'
import { Component, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type {
  ActivityBlock,
  BlockAnswer,
  ReadingPaceMode,
  SignalResult,
} from '../../../../protocol/learning/blocks.ts'
import type { SectionSource, SectionWindow } from '../../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import { useDoubleClickGuard } from '../../../design/overlays/double_clicks.ts'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { FlowErrorLine } from '../../kit/failures.tsx'
import { FlowPrimaryButton } from '../../kit/flow_buttons.tsx'
import { useLostFocus } from '../../kit/use_lost_focus.ts'
import type { SectionKey } from '../../learning_repository.ts'
import { kindOf } from '../blocks/block_kinds.ts'
import { BridgeLine } from '../blocks/block_parts.tsx'
import { CardVotes } from './CardVotes.tsx'
import { answerTo, type CardCalls, type CardState, type CardStudy, cardStudy } from './card_study.ts'
import { FeedbackPanel } from './FeedbackPanel.tsx'
import styles from './SectionCard.module.css'
import { SourceChips } from './SourceChips.tsx'
import { scrollIntoSight } from './scroll_into_sight.ts'

export interface SectionCardProps {
  readonly section: SectionKey
  /** Give the card its id as `key`. */
  readonly block: ActivityBlock
  /** The one that holds the card. What was done before a restart comes from there. */
  readonly window: SectionWindow
  readonly sources: readonly SectionSource[] | undefined
  /** The person goes on to what comes next. */
  readonly onDone: () => void
  readonly onOpenSource: (sourceId: string) => void
  readonly onPaceModeChanged?: ((mode: ReadingPaceMode) => void) | undefined
  /** Within the card whose answer has asked for it. */
  readonly isFollowup?: boolean
  /** In place of the core. */
  readonly calls?: CardCalls | undefined
}

/** A card of a section: read or answered, judged at once, and followed by a short way round where that helps. */
export function SectionCard(props: SectionCardProps) {
  return (
    <Guard onDone={props.onDone}>
      <Card {...props} />
    </Guard>
  )
}

function Card(props: SectionCardProps) {
  const { block, sources, onDone, onOpenSource, onPaceModeChanged, isFollowup = false } = props
  const texts = useTexts().sectionStudy
  const [study] = useState(() => cardStudy(props))
  const state = useAtomValue(study.provider)
  const { draft, error, isSubmitting, result } = state
  const { answer: answerOf, View } = kindOf(block.content.tag)
  const answer = answerTo(block, draft)
  const isShown = useRef(true)
  const card = useRef<HTMLElement>(null)
  const followupItem = state.followup?.items[state.followupAt]
  // What comes after an answer stands where it was sent, and is yet to be read.
  const guardClicks = useDoubleClickGuard(followupItem?.id ?? result?.submissionId)
  const followFocus = useLostFocus(() => card.current?.querySelector<HTMLElement>('article') ?? card.current)

  const submit = async (whole: BlockAnswer) => {
    const judged = await study.submit(whole)
    if (!judged || !isShown.current) return
    onPaceModeChanged?.(judged.paceMode)
    if (!answerOf && isPlain(judged)) onDone()
  }
  const comeUp = useEffectEvent(() => {
    if (study.wasInterrupted && answer) void submit(answer)
    return study.show()
  })
  useEffect(() => {
    isShown.current = true
    const leave = comeUp()
    // It opens below what the person has just read.
    if (isFollowup) scrollIntoSight(card.current)
    return () => {
      isShown.current = false
      leave()
    }
  }, [isFollowup])

  return (
    <article
      {...followFocus}
      ref={card}
      tabIndex={-1}
      aria-label={texts[block.content.tag]}
      className={styles.card}
      onClickCapture={guardClicks}
      data-followup={isFollowup || undefined}
      data-testid={`card-${block.id}`}
    >
      <View
        content={block.content}
        draft={draft}
        change={study.changeDraft}
        record={study.record}
        elapsedMs={study.elapsedMs}
        isLocked={answerOf !== undefined && (isSubmitting || result !== undefined)}
        outcome={answerOf && result?.feedback.outcome}
        matchedPoints={result?.feedback.matchedPoints ?? []}
      />
      <SourceChips
        sources={sources}
        onOpen={(source) => {
          study.record('sourcePage', { source })
          onOpenSource(source)
        }}
      />
      {!result && answerOf && <ConfidenceChoice study={study} state={state} />}
      {!result && error !== undefined && <FlowErrorLine error={error} />}
      {!result && (
        <FlowPrimaryButton
          label={submitLabel(state, answerOf !== undefined)}
          onPressed={answer && !isSubmitting ? () => void submit(answer) : undefined}
          data-testid="card-submit"
        />
      )}
      {isSubmitting && <GoOnMeanwhile onPressed={onDone} />}
      {result && (
        <>
          {(answerOf || !isPlain(result)) && (
            <FeedbackPanel
              feedback={result.feedback}
              tag={block.content.tag}
              isAnswer={answerOf !== undefined}
            />
          )}
          <AfterResult {...props} study={study} state={state} />
          {!state.followup && <CardVotes study={study} state={state} recordedCount={result.recordedSeq} />}
        </>
      )}
    </article>
  )
}

const patienceMs = 2000

/** A model may take its time, and what it says will stand here later too. */
function GoOnMeanwhile({ onPressed }: { readonly onPressed: () => void }) {
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), patienceMs)
    return () => clearTimeout(timer)
  }, [])
  return isLong && <SideButton label={nextCard()} onPressed={onPressed} data-testid="card-next" />
}

/** Nothing has to be said about it. */
const isPlain = ({ feedback }: SignalResult) => feedback.nextAction === 'advance'

function submitLabel({ error, isSubmitting }: CardState, isAnswer: boolean): string {
  const texts = currentTranslations().sectionStudy
  if (error !== undefined) return texts.retry
  if (isSubmitting) return texts.submitting
  return isAnswer ? texts.submit : texts.readOn
}

interface StudyProps {
  readonly study: CardStudy
  readonly state: CardState
}

function ConfidenceChoice({ study, state }: StudyProps) {
  const texts = useTexts().sectionStudy
  return (
    <SegmentedTabStrip
      label={texts.confidence}
      segments={[
        { label: texts.certain, key: 'card-certain' },
        { label: texts.uncertain, key: 'card-uncertain' },
      ]}
      selectedIndex={state.confidence === 'uncertain' ? 1 : 0}
      onChanged={
        state.isSubmitting
          ? undefined
          : (index) => study.chooseConfidence(index === 1 ? 'uncertain' : 'certain')
      }
    />
  )
}

/** On to the next card, to try again, or the short way round, which then comes first. */
function AfterResult({ study, state, ...props }: SectionCardProps & StudyProps) {
  const texts = useTexts().sectionStudy
  const { followup, followupAt, isBusy, offersFollowup, result } = state
  const item = followup?.items[followupAt]
  const isLast = followupAt + 1 === followup?.items.length
  const [isJudged, setJudged] = useState(false)
  // Its last answer was right, and the core has closed it: nothing is left to skip.
  const isSettled =
    isJudged && !props.window.activeFollowups.some((each) => each.triggerBlockId === props.block.id)
  const Next = offersFollowup ? SideButton : FlowPrimaryButton
  const skip = async () => {
    if (await study.skipFollowup()) props.onDone()
  }
  return (
    <>
      {result?.feedback.canRetry && !item && (
        <SideButton
          label={texts.answerAgain}
          isBare
          onPressed={() => study.answerAgain()}
          data-testid="card-again"
        />
      )}
      {offersFollowup && (
        <FlowPrimaryButton
          label={texts.startFollowup}
          onPressed={isBusy ? undefined : () => void study.startFollowup()}
          data-testid="card-followup"
        />
      )}
      {item && (
        <>
          <SectionCard
            {...props}
            key={item.id}
            block={item}
            isFollowup
            onPaceModeChanged={(mode) => {
              setJudged(isLast)
              props.onPaceModeChanged?.(mode)
            }}
            onDone={() => {
              study.advanceFollowup()
              if (isLast) props.onDone()
            }}
          />
          {!isSettled && (
            <SideButton
              icon={FastForward}
              label={texts.skipFollowup}
              isBare
              onPressed={isBusy ? undefined : () => void skip()}
              data-testid="card-skip"
            />
          )}
        </>
      )}
      {!item && <Next label={nextCard()} onPressed={props.onDone} data-testid="card-next" />}
    </>
  )
}

interface SideButtonProps {
  readonly label: string
  readonly icon?: LucideIcon
  readonly isBare?: boolean
  readonly onPressed: (() => void) | undefined
  readonly 'data-testid': string
}

/** Beside the one that leads on. */
function SideButton({ isBare = false, ...rest }: SideButtonProps) {
  return (
    <GlassActionButton
      {...rest}
      width="100%"
      height={48}
      cornerRadius={24}
      background={isBare ? 'transparent' : undefined}
    />
  )
}

type GuardProps = Pick<SectionCardProps, 'onDone'> & { readonly children: ReactNode }

/** What a card holds may come from a model. One that can't be drawn costs a line, and the person can go on. */
class Guard extends Component<GuardProps, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <article className={styles.card}>
        <BridgeLine text={currentTranslations().sectionStudy.cardBroken} />
        <FlowPrimaryButton label={nextCard()} onPressed={this.props.onDone} data-testid="card-next" />
      </article>
    )
  }
}

const nextCard = () => currentTranslations().sectionStudy.nextCard
