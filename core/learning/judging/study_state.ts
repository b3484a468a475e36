import type {
  ActivityBlock,
  AnswerFeedback,
  FeedbackNextAction,
  QualityFeedback,
  ReadingPaceMode,
  SectionFollowup,
  SectionProgress,
  SignalResult,
  SignalSubmission,
} from '../../../protocol/learning/blocks.ts'
import type { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import type { ValueOf } from '../../../protocol/wire/wire.ts'
import { missingContent, refuseContent } from '../store/notebooks.ts'
import {
  blocksOfSection,
  buildConceptLessonBlocks,
  type SectionContent,
  windowWith,
} from './blocks_of_card.ts'
import { type ActivityGrade, gradeAnswer, isGraded, isSaidOtherwise } from './grade_answer.ts'
import type { CardOutcome } from './judge_activity.ts'
import { dueSinceMs, newMemory, strengthened, type TagGroupMemory, weakened } from './memory.ts'

/** One point that a section teaches: a tag group of its card. */
interface KnowledgePoint {
  readonly title: string
  readonly memory: TagGroupMemory
  /** Ids of blocks whose right answers show that it is known. */
  readonly evidence: readonly string[]
}

export interface JudgedAnswer {
  readonly blockId: string
  readonly submission: SignalSubmission
  readonly grade: ActivityGrade
  readonly result: SignalResult
}

/** Where a person stands in a section. It is plain data, to be stored as it is; all that changes it answers with a new one. */
export interface ConceptStudyState {
  readonly points: readonly KnowledgePoint[]
  /** Where the person was last. */
  readonly windowCursor: number
  readonly consecutiveMisses: number
  readonly paceMode: ReadingPaceMode
  readonly completedBlocks: readonly string[]
  readonly blocksNeedingReview: readonly string[]
  readonly answers: readonly JudgedAnswer[]
  /** Follow-up questions that are still open. */
  readonly followups: readonly SectionFollowup[]
  /** Of all there ever were: a closed one can still be voted on. */
  readonly followupBlocks: readonly ActivityBlock[]
  /** Submissions that ask for no follow-up any more. */
  readonly closedTriggers: readonly string[]
  /** By its question alone. Whoever reads on in it, or is wrong later, studies it after all. */
  readonly isSkipped?: boolean
  /** The latest on each card. */
  readonly qualityFeedback: readonly QualityFeedback[]
}

const longestCalmAnswerMs = 90_000
const changesOfStruggle = 3
const blocksForEvidence = 2
const gradedBlocksForMastery = 3
const keptAnswers = 30

export function newStudyState(
  { tagGroups }: Pick<ConceptCard, 'tagGroups'>,
  nowMs: number,
): ConceptStudyState {
  const titles = new Set(tagGroups.map(({ title }) => title))
  return {
    points: [...titles].map((title) => ({ title, memory: newMemory(nowMs), evidence: [] })),
    windowCursor: 0,
    consecutiveMisses: 0,
    paceMode: 'standard',
    completedBlocks: [],
    blocksNeedingReview: [],
    answers: [],
    followups: [],
    followupBlocks: [],
    closedTriggers: [],
    qualityFeedback: [],
  }
}

/** Cards that a section has no more: nobody can put right what was wrong there. */
export function withoutLeftOut(section: SectionContent, state: ConceptStudyState): ConceptStudyState {
  const shown = new Set(blocksOfSection(section).map(({ id }) => id))
  const gone = buildConceptLessonBlocks(section).flatMap(({ id }) => (shown.has(id) ? [] : [id]))
  return withoutReview(state, gone)
}

interface Signal {
  readonly blockId: string
  readonly submission: SignalSubmission
  readonly nowMs: number
  /** By a model. Else the card alone decides. */
  readonly judged?: ActivityGrade | undefined
}

/** Judges an answer. One that is sent again gets the same result, and counts once. */
export function submitSignal(
  section: SectionContent,
  state: ConceptStudyState,
  { blockId, submission, nowMs, judged }: Signal,
): { readonly state: ConceptStudyState; readonly result: SignalResult } {
  const block = blockOf(section, state, blockId)
  const { submissionId } = submission
  const earlier = state.answers.find((each) => each.submission.submissionId === submissionId)
  if (earlier) {
    const isSame =
      earlier.blockId === blockId && JSON.stringify(earlier.submission) === JSON.stringify(submission)
    return isSame ? { state, result: earlier.result } : refuseContent('重复提交身份对应不同作答')
  }
  if (!isInOrder(submission)) refuseContent('交互记录须保持单调顺序')

  const byCard = gradeAnswer(block.content, submission.answer, section.card, section.language)
  // A model that still can't be asked would bring the card back every day.
  const isUnheardAgain =
    judged?.doubt === 'notAssessed' &&
    state.answers.some((each) => each.blockId === blockId && each.grade.doubt === 'notAssessed')
  const grade = judged && !isUnheardAgain ? judged : byCard
  const asks = isGraded(block.content)
  const isCertain = submission.confidence === 'certain'
  const struggles = isStruggle(submission)
  const followup = followupWith(state, blockId)
  const nextAction = actionAfter(grade, {
    isInFollowup: followup !== undefined && asks,
    isUncertain: !isCertain && asks,
    struggles,
  })
  const isDone = grade.correct || isSaidOtherwise(grade)
  const isMiss = !isDone && grade.doubt !== 'notAssessed'
  const consecutiveMisses = isMiss ? state.consecutiveMisses + 1 : 0
  const paceMode = struggles || consecutiveMisses > 1 ? 'calmFocus' : state.paceMode
  const result: SignalResult = {
    submissionId,
    feedback: feedbackOn(grade, nextAction, section.card),
    paceMode,
    recordedSeq: submission.telemetry.at(-1)?.seq ?? 0,
  }

  // Only the last answer to a card asks for something.
  const outdated = state.followups.filter(({ triggerBlockId }) => triggerBlockId === blockId)
  const answered = {
    ...outdated.reduce(closeFollowup, state),
    windowCursor: cursorAfter(section, state, { blockId, nowMs }),
    isSkipped: state.isSkipped === true && asks && !isMiss,
    consecutiveMisses,
    paceMode,
    answers: [...state.answers, { blockId, submission, grade, result }],
  }
  if (isMiss) return { state: withMiss(answered, blockId, nowMs), result }
  if (!isDone) return { state: withReview(answered, blockId), result }
  const completed = withCompleted(answered, blockId)
  if (!asks) return { state: completed, result }
  // A free answer shows only the points that it names.
  const isFree = block.content.tag === 'microOpenProbe'
  const shownPoints = isFree ? grade.matchedPoints : state.points.map(({ title }) => title)
  const known =
    grade.doubt === 'otherWords'
      ? completed
      : withEvidence(completed, { id: blockId, shownPoints, isCertain, nowMs })
  return { state: followup ? withSettled(known, followup) : known, result }
}

/**
 * What has asked for it is done as well, also after another question than its own: nobody would ever ask for the card
 * again, and the section never end. That may be part of a follow-up too.
 */
function withSettled(state: ConceptStudyState, followup: SectionFollowup): ConceptStudyState {
  const { triggerBlockId } = followup
  const settled = withCompleted(closeFollowup(state, followup), triggerBlockId)
  const around = followupWith(settled, triggerBlockId)
  return around ? withSettled(settled, around) : settled
}

export const followupWith = ({ followups }: Pick<ConceptStudyState, 'followups'>, blockId: string) =>
  followups.find(({ items }) => items.some(({ id }) => id === blockId))

/**
 * To the question of a placement, which is asked once. Whoever was right, and sure of it, needn't study the section.
 * Everybody else begins at its start: what they have never learnt is no miss.
 */
export function submitPlacement(
  section: SectionContent,
  before: ConceptStudyState,
  signal: Signal,
): { readonly state: ConceptStudyState; readonly result: SignalResult } {
  const { state, result: judged } = submitSignal(section, before, signal)
  const answer = state.answers.at(-1)
  if (state === before || !answer) return { state, result: judged }
  const isSkipped = answer.grade.correct && signal.submission.confidence === 'certain'
  const feedback: AnswerFeedback = { ...judged.feedback, nextAction: 'advance', canRetry: false }
  const result: SignalResult = { ...judged, feedback, paceMode: before.paceMode }
  const answers = [...before.answers, { ...answer, result }]
  return {
    state: {
      ...(isSkipped ? state : before),
      isSkipped,
      paceMode: before.paceMode,
      windowCursor: 0,
      answers,
    },
    result,
  }
}

/** Of a level's activity, which counts as the block that it was made from. */
export function countOutcome(
  section: SectionContent,
  state: ConceptStudyState,
  { blockId, outcome, isCertain, nowMs }: CountedOutcome,
): ConceptStudyState {
  if (outcome === 'unscorable' || outcome === 'skipped') return state
  const toReview = reviewedBlock(section, state, blockId)
  if (outcome === 'recorded') return withoutReview(withCompleted(state, blockId), [toReview])
  if (outcome !== 'correct') return withMiss(state, toReview, nowMs)
  const all = state.points.map(({ title }) => title)
  const known = withEvidence(state, { id: blockId, shownPoints: all, isCertain, nowMs })
  return withoutReview(withCompleted(known, blockId), [toReview])
}

/** What was answered wrong in a level can be put right there or in the section. */
export function hasReviewed(section: SectionContent, state: ConceptStudyState, blockId: string): boolean {
  return !state.blocksNeedingReview.includes(reviewedBlock(section, state, blockId))
}

function reviewedBlock(section: SectionContent, state: ConceptStudyState, blockId: string): string {
  const { id, content } = blockOf(section, state, blockId)
  const question = questionAbout[content.tag]
  return question ? idOf(section, question) : id
}

type BlockTag = ActivityBlock['content']['tag']

/** In a section these cards only tell. Whoever got them wrong in a level would have reviewed them by turning the page. */
const questionAbout: Partial<Record<BlockTag, BlockTag>> = {
  fadedWorkedExample: 'stepBugSpotter',
  minimalPairGallery: 'diagnosticMcq',
}

interface CountedOutcome {
  readonly blockId: string
  readonly outcome: CardOutcome
  readonly isCertain: boolean
  readonly nowMs: number
}

function blockOf(section: SectionContent, state: ConceptStudyState, id: string): ActivityBlock {
  return allBlocks(section, state).find((block) => block.id === id) ?? missingContent(id)
}

function idOf(section: SectionContent, tag: BlockTag): string {
  const block = buildConceptLessonBlocks(section).find(({ content }) => content.tag === tag)
  return block?.id ?? missingContent(tag)
}

function allBlocks(section: SectionContent, { followupBlocks }: ConceptStudyState): readonly ActivityBlock[] {
  return [...buildConceptLessonBlocks(section), ...followupBlocks]
}

function isInOrder({ telemetry, activeMs, backgroundMs }: SignalSubmission): boolean {
  const latestMs = activeMs + backgroundMs
  return telemetry.every(({ seq, monotonicMs }, at) => {
    const before = telemetry[at - 1]
    const isLater = !before || (seq > before.seq && monotonicMs >= before.monotonicMs)
    return isLater && monotonicMs >= 0 && monotonicMs <= latestMs
  })
}

/** It took long, the person was mostly elsewhere, or took back one choice after the other. */
function isStruggle({ activeMs, backgroundMs, telemetry }: SignalSubmission): boolean {
  if (activeMs > longestCalmAnswerMs || activeMs < backgroundMs) return true
  const changes = telemetry.filter(({ kind }) => kind === 'clearSlot' || kind === 'rollback')
  return changes.length >= changesOfStruggle
}

interface Circumstances {
  readonly isInFollowup: boolean
  readonly isUncertain: boolean
  readonly struggles: boolean
}

function actionAfter(
  grade: ActivityGrade,
  { isInFollowup, isUncertain, struggles }: Circumstances,
): FeedbackNextAction {
  if (grade.doubt === 'notAssessed' || (!grade.correct && isSaidOtherwise(grade))) return 'advance'
  if (!grade.correct) return 'inlineTargetedReview'
  if (isInFollowup) return 'continueAfterFollowup'
  if (isUncertain) return 'inlineConsolidation'
  return struggles ? 'reinforceAndAdvance' : 'advance'
}

function feedbackOn(
  { correct, doubt, failure, explanation, matchedPoints, missingPoints }: ActivityGrade,
  nextAction: FeedbackNextAction,
  { contrastPairs }: ConceptCard,
): AnswerFeedback {
  return {
    outcome: correct ? 'correct' : 'needsReview',
    doubt,
    failure,
    nextAction,
    canRetry: !correct,
    explanation: correct ? undefined : explanation,
    reinforcementNote: nextAction === 'reinforceAndAdvance' ? contrastPairs[0]?.takeaway : undefined,
    matchedPoints,
    missingPoints,
  }
}

function withMiss(state: ConceptStudyState, blockId: string, nowMs: number): ConceptStudyState {
  const points = state.points.map((point) => ({ ...point, memory: weakened(point.memory, nowMs) }))
  return { ...withReview(state, blockId), points }
}

function withReview(state: ConceptStudyState, blockId: string): ConceptStudyState {
  return { ...state, blocksNeedingReview: [...new Set([...state.blocksNeedingReview, blockId])] }
}

interface Knowledge {
  readonly id: string
  readonly shownPoints: readonly string[]
  readonly isCertain: boolean
  readonly nowMs: number
}

function withEvidence(
  state: ConceptStudyState,
  { id, shownPoints, isCertain, nowMs }: Knowledge,
): ConceptStudyState {
  const points = state.points.map(({ title, memory, evidence }) => ({
    title,
    memory: strengthened(memory, isCertain, nowMs),
    evidence: shownPoints.includes(title) ? [...new Set([...evidence, id])] : evidence,
  }))
  return { ...state, points }
}

function withCompleted(state: ConceptStudyState, blockId: string): ConceptStudyState {
  const completedBlocks = [...new Set([...state.completedBlocks, blockId])]
  return withoutReview({ ...state, completedBlocks }, [blockId])
}

function withoutReview(state: ConceptStudyState, blockIds: readonly string[]): ConceptStudyState {
  return {
    ...state,
    blocksNeedingReview: state.blocksNeedingReview.filter((id) => !blockIds.includes(id)),
  }
}

/** What it asked counts no more, and neither do follow-ups of its own answers: nobody sees their questions again. */
export function closeFollowup(state: ConceptStudyState, followup: SectionFollowup): ConceptStudyState {
  const gone = followup.items.map(({ id }) => id)
  const nested = state.followups.filter(({ triggerBlockId }) => gone.includes(triggerBlockId))
  const triggers = state.answers.filter(({ blockId }) => gone.includes(blockId))
  const closed = withClosedTriggers(withoutReview(state, gone), [
    followup.triggerSubmissionId,
    ...triggers.map(({ submission }) => submission.submissionId),
  ])
  return nested.reduce(closeFollowup, closed)
}

/** Their answers ask for no follow-up any more, and those that are open close. */
export function withClosedTriggers(
  state: ConceptStudyState,
  submissionIds: readonly string[],
): ConceptStudyState {
  return {
    ...state,
    followups: state.followups.filter(
      ({ triggerSubmissionId }) => !submissionIds.includes(triggerSubmissionId),
    ),
    closedTriggers: [...new Set([...state.closedTriggers, ...submissionIds])],
  }
}

/**
 * Whoever answers a card of another window goes on there, whatever was left out before. One that only came up to be
 * reviewed leads nowhere else.
 */
function cursorAfter(
  section: SectionContent,
  state: ConceptStudyState,
  { blockId, nowMs }: Pick<Signal, 'blockId' | 'nowMs'>,
): number {
  const missed = state.blocksNeedingReview
  const isFading = missed.length === 0 && (reviewDueMs(state) ?? nowMs + 1) <= nowMs
  const isReview = isFading || missed.includes(blockId)
  return (isReview ? undefined : windowWith(section, blockId)) ?? state.windowCursor
}

export function withQualityFeedback(
  section: SectionContent,
  state: ConceptStudyState,
  feedback: QualityFeedback,
): ConceptStudyState {
  const { id } = blockOf(section, state, feedback.blockId)
  const others = state.qualityFeedback.filter(({ blockId }) => blockId !== id)
  return { ...state, qualityFeedback: [...others, feedback] }
}

/** In somebody's own words, which are theirs to read again. A section asks for them once. */
export function isWritten({ submission }: { readonly submission?: SignalSubmission | undefined }): boolean {
  return submission?.answer.tag === 'microOpenProbe'
}

/** Who comes back to an answer that was right finds it there, and may want to try without it. */
function withAnotherTry(answer: JudgedAnswer): JudgedAnswer {
  const { result } = answer
  return { ...answer, result: { ...result, feedback: { ...result.feedback, canRetry: true } } }
}

/** A calm pace is for one sitting. Old answers go, unless they still ask for a follow-up: they would pile up for years. */
export function leaveSection(state: ConceptStudyState): ConceptStudyState {
  const needed = new Set([
    state.answers.findLast(isWritten),
    ...state.answers.slice(-keptAnswers),
    ...openTriggers(state),
    ...state.answers.filter(({ submission }) => isFollowupBegun(state, submission.submissionId)),
  ])
  const answers = state.answers
    .filter((answer) => needed.has(answer))
    .map((answer) => (isWritten(answer) ? withAnotherTry(answer) : answer))
  const known = new Set(answers.map(({ result }) => result.submissionId))
  const closedTriggers = state.closedTriggers.filter((id) => known.has(id))
  return { ...state, paceMode: 'standard', answers, closedTriggers }
}

/** Since when, or from when on, it is due for review. */
export function reviewDueMs({ blocksNeedingReview, points }: ConceptStudyState): number | undefined {
  if (blocksNeedingReview.length > 0) return 0
  const times = points.flatMap(({ memory }) => dueSinceMs(memory) ?? [])
  return times.length === 0 ? undefined : Math.min(...times)
}

export function progressOf(
  section: SectionContent,
  state: ConceptStudyState,
): ValueOf<typeof SectionProgress> {
  const { blocksNeedingReview, completedBlocks, isSkipped, points } = state
  if (blocksNeedingReview.length > 0) return 'needsReview'
  const graded = blocksOfSection(section).filter(({ content }) => isGraded(content))
  const right = graded.filter(({ id }) => completedBlocks.includes(id))
  // In levels some cards don't come up. Whoever works on the section itself has them all in front of them.
  const wanted = state.answers.length > 0 ? graded.length : Math.min(gradedBlocksForMastery, graded.length)
  const isKnown = points.every(
    ({ evidence }) => evidence.length >= Math.min(blocksForEvidence, graded.length),
  )
  if (isKnown && right.length >= wanted) return 'mastered'
  if (isSkipped) return 'skipped'
  return completedBlocks.length === 0 ? 'unstarted' : 'inProgress'
}

/** Only the last answer to a card counts: whoever has tried it again has one question about it, or none. */
export function openTriggers({ answers, closedTriggers }: ConceptStudyState): readonly JudgedAnswer[] {
  const last = new Map(answers.map((answer) => [answer.blockId, answer]))
  return [...last.values()].filter(
    ({ result }) => asksForFollowup(result) && !closedTriggers.includes(result.submissionId),
  )
}

export const isFollowupBegun = ({ followups }: ConceptStudyState, submissionId: string) =>
  followups.some(({ triggerSubmissionId }) => triggerSubmissionId === submissionId)

export function asksForFollowup({ feedback: { nextAction } }: SignalResult): boolean {
  return nextAction === 'inlineConsolidation' || nextAction === 'inlineTargetedReview'
}
