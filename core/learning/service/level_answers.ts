import type {
  LearningOutcome,
  LearningSubmission,
  LearningSubmissionState,
} from '../../../protocol/learning/activities.ts'
import { submitActivity } from '../../../protocol/learning/notebooks.ts'
import { isAiEnabled, type ModelChoice } from '../../ai/providers/providers.ts'
import type { Core } from '../../runtime/core.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import type { LearningChanges } from '../changes.ts'
import { outcomeOf, type SolvedActivity } from '../judging/activities_of_level.ts'
import { countOutcome } from '../judging/study_state.ts'
import { learningAgentId } from '../making/learning_assistant.ts'
import { missingContent, notebookRow, refuseContent } from '../store/notebooks.ts'
import { solvedActivities } from './level_activities.ts'
import { study } from './sections.ts'
import { contentOfSection } from './study_store.ts'

interface SubmissionRow {
  readonly submission: string
  readonly status: LearningSubmissionState['status']
  readonly outcome: LearningOutcome | null
}

/** From here on somebody is sure. */
const confident = 0.5

/** Grades what people answer in levels. A written answer waits for the person's model, also over a restart. */
export class LevelAnswers {
  readonly #core: Core
  readonly #tell: LearningChanges['tell']
  readonly #choiceOf: (agentId: string) => Promise<ModelChoice | undefined>
  readonly #abort = new AbortController()

  constructor(
    core: Core,
    { tell }: LearningChanges,
    choiceOf: (agentId: string) => Promise<ModelChoice | undefined>,
  ) {
    this.#core = core
    this.#tell = tell
    this.#choiceOf = choiceOf
  }

  /** One that is sent again counts once. */
  async submit(submission: LearningSubmission): Promise<void> {
    const db = this.#core.db()
    const { submissionId, unitId, answer } = submission
    const activity = this.#activityOf(submission)
    const known = submissionRow(db, submissionId)
    if (known) {
      if (known.submission !== JSON.stringify(submission)) refuseContent('重复提交身份对应不同作答')
      return
    }
    const outcome = outcomeOf(activity, answer)
    db.transaction(() => {
      const sql = "INSERT INTO learning_submission VALUES (?, ?, ?, 'processing', NULL)"
      db.run(sql, submissionId, unitId, JSON.stringify(submission))
      if (outcome) this.#grade(submission, activity, outcome)
    })
    if (outcome) return
    const choice = await this.#judge()
    if (choice) void this.#judgeWritten(submission, activity, choice)
    else this.#grade(submission, activity, 'unscorable')
  }

  /** Takes up what the last core has left without a grade. */
  async resume(): Promise<void> {
    const sql = "SELECT submission FROM learning_submission WHERE status = 'processing'"
    const left = this.#core.db().all<SubmissionRow>(sql)
    if (left.length === 0) return
    const choice = await this.#judge()
    for (const row of left) {
      const submission = JSON.parse(row.submission) as LearningSubmission
      const activity = this.#activityOf(submission)
      if (choice) void this.#judgeWritten(submission, activity, choice)
      else this.#grade(submission, activity, 'unscorable')
    }
  }

  close(): void {
    this.#abort.abort()
  }

  async #judge(): Promise<ModelChoice | undefined> {
    return isAiEnabled(this.#core.options.supportFolder) ? this.#choiceOf(learningAgentId) : undefined
  }

  #activityOf({ notebookId, unitId, activityId }: LearningSubmission): SolvedActivity {
    const activities = solvedActivities(this.#core.db(), notebookId, unitId)
    return activities.find(({ activity }) => activity.id === activityId) ?? missingContent(activityId)
  }

  async #judgeWritten(
    submission: LearningSubmission,
    solved: SolvedActivity,
    choice: ModelChoice,
  ): Promise<void> {
    const { signal } = this.#abort
    try {
      const { prompt, content } = solved.activity
      const { language } = notebookRow(this.#core.db(), submission.notebookId)
      const { judgeWritten } = await import('../making/judge_written.ts')
      const { askFor } = await import('../making/ask_for.ts')
      const outcome = await judgeWritten(
        { prompt, criteria: content.tag === 'written' ? [...content.criteria] : [] },
        submission.answer.tag === 'written' ? submission.answer.answer : '',
        (question) => askFor(question, { choice, language, signal }),
      )
      // The level may be gone by now.
      if (submissionRow(this.#core.db(), submission.submissionId)) this.#grade(submission, solved, outcome)
    } catch (error) {
      // The next core goes on with it.
      if (signal.aborted) return
      this.#core.faults.record(error, { kind: 'error', operation: submitActivity.name })
    }
  }

  #grade(
    { submissionId, notebookId, unitId, confidence }: LearningSubmission,
    { blockId }: SolvedActivity,
    outcome: LearningOutcome,
  ): void {
    const db = this.#core.db()
    const section = contentOfSection(db, notebookId, unitId)
    const counted = { blockId, outcome, isCertain: confidence >= confident, nowMs: Date.now() }
    db.transaction(() => {
      const sql = "UPDATE learning_submission SET status = 'completed', outcome = ? WHERE id = ?"
      db.run(sql, outcome, submissionId)
      study(db, section, (state) => [countOutcome(section, state, counted), undefined])
    })
    this.#tell(notebookId, 'study', unitId)
  }
}

function submissionRow(db: ReadableDb, id: string): SubmissionRow | undefined {
  return db.get<SubmissionRow>('SELECT submission, status, outcome FROM learning_submission WHERE id = ?', id)
}

/** None where the core has never got it. */
export function submissionState(db: ReadableDb, id: string): LearningSubmissionState | undefined {
  const row = submissionRow(db, id)
  return row && { status: row.status, outcome: row.outcome ?? undefined }
}
