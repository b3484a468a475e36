import type { LearningSubmission } from '../../../protocol/learning/activities.ts'
import type { ActivityDraft, LessonPosition, LevelProgress } from '../../../protocol/learning/service.ts'
import type { ReadableDb, WritableDb } from '../../runtime/database.ts'
import { hasReviewed } from '../judging/study_state.ts'
import { solvedActivities } from './level_activities.ts'
import { submissionReview, submissionState } from './level_answers.ts'
import { contentOfSection, readStudy, studiedUnitsOf } from './study_store.ts'

export function lessonPosition(db: ReadableDb, notebookId: string, unitId: string): LessonPosition {
  const page = db.get<{ page: number }>('SELECT page FROM learning_lesson_page WHERE unit_id = ?', unitId)
  const drafts = db
    .all<{ draft: string }>('SELECT draft FROM learning_activity_draft WHERE unit_id = ?', unitId)
    .map(({ draft }) => draftFrom(JSON.parse(draft)))
  const submissions = drafts.flatMap(({ submission }) => submission ?? [])
  return { page: page?.page ?? 0, drafts, grades: gradesOf(db, { notebookId, unitId }, submissions) }
}

export function levelProgress(db: ReadableDb, notebookId: string): LevelProgress[] {
  const answered = db.all<{ unit_id: string; activity_id: string }>(
    `SELECT unit_id, activity_id FROM learning_activity_draft JOIN learning_unit ON learning_unit.id = unit_id
      WHERE notebook_id = ? AND draft ->> '$.submission.submissionId' IS NOT NULL`,
    notebookId,
  )
  const byUnit = Map.groupBy(answered, ({ unit_id }) => unit_id)
  return studiedUnitsOf(db, notebookId).flatMap(({ id: unitId, progress }) => {
    const rows = byUnit.get(unitId)
    const isMastered = progress === 'mastered'
    if (!rows) return isMastered ? { unitId, isMastered, answeredCount: 0, activityCount: 0 } : []
    const ids = new Set(rows.map(({ activity_id }) => activity_id))
    const activities = solvedActivities(db, notebookId, unitId)
    const answeredCount = activities.filter(({ activity }) => ids.has(activity.id)).length
    return { unitId, isMastered, answeredCount, activityCount: activities.length }
  })
}

/** Somebody has turned from its text to the activities, and not answered all of them. */
export function isLevelUnderWay(db: ReadableDb, notebookId: string, unitId: string): boolean {
  if (!hasPage(db, unitId)) return false
  const answered = db
    .all<{ activity_id: string }>(
      `SELECT activity_id FROM learning_activity_draft
        WHERE unit_id = ? AND draft ->> '$.submission.submissionId' IS NOT NULL`,
      unitId,
    )
    .map(({ activity_id }) => activity_id)
  return solvedActivities(db, notebookId, unitId).some(({ activity }) => !answered.includes(activity.id))
}

const hasPage = (db: ReadableDb, unitId: string) =>
  db.get('SELECT 1 FROM learning_lesson_page WHERE unit_id = ?', unitId) !== undefined

function gradesOf(
  db: ReadableDb,
  { notebookId, unitId }: Pick<LearningSubmission, 'notebookId' | 'unitId'>,
  submissions: readonly LearningSubmission[],
): LessonPosition['grades'] {
  if (submissions.length === 0) return []
  const activities = solvedActivities(db, notebookId, unitId)
  const section = contentOfSection(db, notebookId, unitId)
  const study = readStudy(db, section)
  return submissions.flatMap((submission) => {
    const { activityId, submissionId } = submission
    const state = submissionState(db, submissionId)
    if (!state) return []
    const solved = activities.find(({ activity }) => activity.id === activityId)
    const wasMissed = state.outcome === 'incorrect' || state.outcome === 'partial'
    const isReviewed = wasMissed && solved !== undefined && hasReviewed(section, study, solved.blockId)
    return [{ activityId, state, isReviewed, review: submissionReview(db, submission, solved) }]
  })
}

/** JSON knows no gaps in a list. */
function draftFrom(stored: ActivityDraft): ActivityDraft {
  return { ...stored, stepScores: stored.stepScores.map((score) => score ?? undefined) }
}

/** Answers whether the level has only begun with it. */
export function saveLessonPage(db: WritableDb, unitId: string, page: number): boolean {
  const isFirst = !hasPage(db, unitId)
  db.run('INSERT OR REPLACE INTO learning_lesson_page (unit_id, page) VALUES (?, ?)', unitId, page)
  return isFirst
}

export function saveActivityDraft(db: WritableDb, unitId: string, draft: ActivityDraft): void {
  const sql = 'INSERT OR REPLACE INTO learning_activity_draft (unit_id, activity_id, draft) VALUES (?, ?, ?)'
  db.run(sql, unitId, draft.activityId, JSON.stringify(draft))
}
