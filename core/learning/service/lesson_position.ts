import type { ActivityDraft, LessonPosition } from '../../../protocol/learning/service.ts'
import type { ReadableDb, WritableDb } from '../../runtime/database.ts'
import { submissionState } from './level_answers.ts'

export function lessonPosition(db: ReadableDb, unitId: string): LessonPosition {
  const page = db.get<{ page: number }>('SELECT page FROM learning_lesson_page WHERE unit_id = ?', unitId)
  const drafts = db
    .all<{ draft: string }>('SELECT draft FROM learning_activity_draft WHERE unit_id = ?', unitId)
    .map(({ draft }) => draftFrom(JSON.parse(draft)))
  return {
    page: page?.page ?? 0,
    drafts,
    grades: drafts.flatMap(({ activityId, submission }) => {
      const state = submission && submissionState(db, submission.submissionId)
      return state ? [{ activityId, state }] : []
    }),
  }
}

/** JSON knows no gaps in a list. */
function draftFrom(stored: ActivityDraft): ActivityDraft {
  return { ...stored, stepScores: stored.stepScores.map((score) => score ?? undefined) }
}

export function saveLessonPage(db: WritableDb, unitId: string, page: number): void {
  db.run('INSERT OR REPLACE INTO learning_lesson_page VALUES (?, ?)', unitId, page)
}

export function saveActivityDraft(db: WritableDb, unitId: string, draft: ActivityDraft): void {
  const sql = 'INSERT OR REPLACE INTO learning_activity_draft VALUES (?, ?, ?)'
  db.run(sql, unitId, draft.activityId, JSON.stringify(draft))
}
