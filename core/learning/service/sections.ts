import type {
  QualityFeedback,
  SectionFollowup,
  SignalResult,
  SignalSubmission,
} from '../../../protocol/learning/blocks.ts'
import type { CardSession, SectionWindow } from '../../../protocol/learning/service.ts'
import type { Database, ReadableDb, WritableDb } from '../../runtime/database.ts'
import { type SectionContent, windowWith } from '../judging/blocks_of_card.ts'
import { dismissFollowups, prepareFollowup } from '../judging/followups.ts'
import { gradeByModel, probeTask } from '../judging/grade_answer.ts'
import {
  type ConceptStudyState,
  isWritten,
  leaveSection,
  submitPlacement,
  submitSignal,
  withQualityFeedback,
} from '../judging/study_state.ts'
import { isSettled, sectionWindow, windowToGoOn } from '../judging/study_windows.ts'
import type { ModelJudge } from '../making/model_judge.ts'
import { readStudy, storeStudy } from './study_store.ts'

/** Whoever comes back later begins anew, even if nobody has closed the section. */
const longestSittingMs = 6 * 3_600_000

export function openWindow(db: Database, section: SectionContent, index: number | undefined): SectionWindow {
  const sql = 'SELECT studied_at_ms FROM learning_study WHERE unit_id = ?'
  const studied = db.get<{ studied_at_ms: number }>(sql, section.id)
  if (studied && Math.abs(Date.now() - studied.studied_at_ms) > longestSittingMs) leave(db, section)
  const study = readStudy(db, section)
  const { items, pendingFollowups, ...place } = sectionWindow(
    section,
    study,
    index ?? windowToOpen(db, section, study),
  )
  const blockIds = new Set([...items, ...study.followupBlocks].map(({ id }) => id))
  const sessions = cardSessions(db, section.id).filter(({ blockId }) => blockIds.has(blockId))
  const submissionIds = new Set(sessions.map(({ submission }) => submission?.submissionId))
  return {
    ...place,
    items,
    completedBlocks: study.completedBlocks.filter((id) => isSettled(study, id)),
    paceMode: study.paceMode,
    activeFollowups: study.followups,
    pendingFollowups,
    qualityFeedback: study.qualityFeedback,
    sessions,
    results: study.answers
      .filter(({ submission }) => submissionIds.has(submission.submissionId))
      .map(({ result }) => result),
  }
}

/** Whoever has left in the middle of a card comes back to it. */
export function windowToOpen(db: ReadableDb, section: SectionContent, study: ConceptStudyState): number {
  const begun = cardSessions(db, section.id).filter((card) => !isJudged(study, card))
  const windows = begun.flatMap(({ blockId }) => windowWith(section, blockId) ?? [])
  return windows.at(-1) ?? windowToGoOn(section, study)
}

function isJudged({ answers }: ConceptStudyState, { submission }: CardSession): boolean {
  return answers.some((answer) => answer.submission.submissionId === submission?.submissionId)
}

/** What was chosen can be asked again the next time. What was written or only begun stays, while it can still be reached. */
export function leave(db: Database, section: SectionContent): void {
  db.transaction(() => {
    const study = readStudy(db, section)
    const asked = new Set(study.followups.flatMap(({ items }) => items.map(({ id }) => id)))
    const isGone = ({ blockId }: CardSession) =>
      windowWith(section, blockId) === undefined && !asked.has(blockId)
    for (const card of cardSessions(db, section.id))
      if ((isJudged(study, card) && !isWritten(card)) || isGone(card))
        db.run(
          'DELETE FROM learning_card_session WHERE unit_id = ? AND block_id = ?',
          section.id,
          card.blockId,
        )
    if (study.answers.length > 0) storeStudy(db, section, leaveSection(study))
  })
}

/** The latest comes last. */
function cardSessions(db: ReadableDb, sectionId: string): CardSession[] {
  const sql = 'SELECT session FROM learning_card_session WHERE unit_id = ? ORDER BY rowid'
  return db.all<{ session: string }>(sql, sectionId).map(({ session }) => sessionFrom(JSON.parse(session)))
}

/** JSON knows no gaps in a list. */
function sessionFrom(stored: CardSession): CardSession {
  const { submission } = stored
  if (submission?.answer.tag !== 'tokenBankCloze') return stored
  const filledSlots = submission.answer.filledSlots.map((token) => token ?? undefined)
  return { ...stored, submission: { ...submission, answer: { ...submission.answer, filledSlots } } }
}

export function saveCardSession(db: WritableDb, { id }: SectionContent, card: CardSession): void {
  const sql = 'INSERT OR REPLACE INTO learning_card_session (unit_id, block_id, session) VALUES (?, ?, ?)'
  db.run(sql, id, card.blockId, JSON.stringify(card))
}

interface Signal {
  readonly blockId: string
  readonly submission: SignalSubmission
  readonly isPlacement?: boolean | undefined
}

/** A free answer is judged by the person's model, if there is one. */
export async function answerCard(
  db: () => Database,
  section: SectionContent,
  { signal, model }: { readonly signal: Signal; readonly model: ModelJudge },
): Promise<SignalResult> {
  const { submissionId, answer } = signal.submission
  const submit = signal.isPlacement ? submitPlacement : submitSignal
  const isFree = answer.tag === 'microOpenProbe'
  const isKnown = readStudy(db(), section).answers.some(
    (each) => each.submission.submissionId === submissionId,
  )
  const judge = isFree && !isKnown ? await model.find() : undefined
  const { card, language } = section
  const judged =
    judge && isFree ? gradeByModel(await judge(probeTask(card), answer.text, language), card) : undefined
  return study(db(), section, (before) => {
    const { state, result } = submit(section, before, { ...signal, judged, nowMs: Date.now() })
    return [state, result]
  })
}

export function startFollowup(
  db: WritableDb,
  section: SectionContent,
  trigger: { readonly blockId: string; readonly submissionId: string },
): SectionFollowup {
  return study(db, section, (before) => {
    const { state, followup } = prepareFollowup(section, before, trigger)
    return [state, followup]
  })
}

export function dismissFollowup(db: WritableDb, section: SectionContent, blockId: string): void {
  study(db, section, (before) => [dismissFollowups(before, blockId), undefined])
}

export function rateCard(db: WritableDb, section: SectionContent, feedback: QualityFeedback): void {
  study(db, section, (before) => [withQualityFeedback(section, before, feedback), undefined])
}

/** All or nothing: a core that is killed has stored the answer and its receipt, or neither. */
export function study<T>(
  db: WritableDb,
  section: SectionContent,
  change: (state: ConceptStudyState) => readonly [state: ConceptStudyState, answer: T],
): T {
  return db.transaction(() => {
    const before = readStudy(db, section)
    const [state, answer] = change(before)
    if (state !== before) storeStudy(db, section, state)
    return answer
  })
}
