import type { CurriculumUnit } from '../../../protocol/learning/service.ts'
import type { ReadableDb, WritableDb } from '../../runtime/database.ts'
import type { SectionContent } from '../judging/blocks_of_card.ts'
import { wasClockAhead } from '../judging/memory.ts'
import {
  type ConceptStudyState,
  newStudyState,
  progressOf,
  reviewDueMs,
  withoutLeftOut,
} from '../judging/study_state.ts'
import { missingContent, notebookRow } from '../store/notebooks.ts'
import { contentOf, isMadeByRule, type UnitRow, unitRow } from '../store/paths.ts'

/** A section with what a person has done in it so far. */
export interface StudiedUnit {
  readonly id: string
  readonly notebook_id: string
  readonly title: string
  readonly progress: CurriculumUnit['progress']
  readonly due_at_ms: number | null
  readonly studied_at_ms: number
}

/**
 * Whoever has left in the middle of a first card, or in the activities of its level, comes back to it. A card that was
 * judged is still there while its section is open.
 */
const studiedUnits = `SELECT learning_unit.id, notebook_id, title,
    CASE WHEN coalesce(progress, 'unstarted') = 'unstarted' AND (EXISTS
      (SELECT 1 FROM learning_card_session AS card WHERE card.unit_id = learning_unit.id
        AND NOT EXISTS (SELECT 1 FROM json_each(state, '$.answers') AS answer
          WHERE answer.value ->> '$.submission.submissionId' = session ->> '$.submission.submissionId'))
      OR EXISTS (SELECT 1 FROM learning_lesson_page AS page WHERE page.unit_id = learning_unit.id))
    THEN 'inProgress' ELSE coalesce(progress, 'unstarted') END AS progress,
    due_at_ms, coalesce(studied_at_ms, 0) AS studied_at_ms
  FROM learning_notebook JOIN learning_unit ON notebook_id = learning_notebook.id
    AND learning_unit.path_id = learning_notebook.path_id
  LEFT JOIN learning_study ON unit_id = learning_unit.id`

/** Of all open paths, each in its order. */
export function allStudiedUnits(db: ReadableDb): StudiedUnit[] {
  return db.all(`${studiedUnits} ORDER BY position`)
}

export function studiedUnitsOf(db: ReadableDb, notebookId: string): StudiedUnit[] {
  return db.all(`${studiedUnits} WHERE notebook_id = ? ORDER BY position`, notebookId)
}

export function isDue({ due_at_ms, studied_at_ms }: StudiedUnit, nowMs: number): boolean {
  return due_at_ms !== null && (due_at_ms <= nowMs || wasClockAhead(studied_at_ms, nowMs))
}

/** When the next one falls due. */
export function nextDueMs(units: readonly StudiedUnit[], nowMs: number): number | undefined {
  const later = units.flatMap(({ due_at_ms }) => (due_at_ms !== null && due_at_ms > nowMs ? [due_at_ms] : []))
  return later.length > 0 ? Math.min(...later) : undefined
}

/** The next section can be begun. */
export function isPassed({ progress }: StudiedUnit): boolean {
  return progress === 'mastered' || progress === 'skipped'
}

export interface Section {
  readonly row: UnitRow
  /** None before it is made. */
  readonly content: SectionContent | undefined
}

export function sectionOf(db: ReadableDb, notebookId: string, sectionId: string): Section {
  const row = unitRow(db, notebookId, sectionId)
  const content = contentOf(row)
  const { language } = notebookRow(db, notebookId)
  const passageTitle = content && isMadeByRule(row, content) ? row.title : undefined
  return { row, content: content && { id: sectionId, card: content.card, language, passageTitle } }
}

export function contentOfSection(db: ReadableDb, notebookId: string, sectionId: string): SectionContent {
  return sectionOf(db, notebookId, sectionId).content ?? missingContent(sectionId)
}

export function readStudy(db: ReadableDb, section: SectionContent): ConceptStudyState {
  const row = db.get<{ state: string }>('SELECT state FROM learning_study WHERE unit_id = ?', section.id)
  if (!row) return newStudyState(section.card, Date.now())
  return withoutLeftOut(section, JSON.parse(row.state) as ConceptStudyState)
}

export function storeStudy(db: WritableDb, section: SectionContent, state: ConceptStudyState): void {
  db.run(
    `INSERT OR REPLACE INTO learning_study (unit_id, progress, due_at_ms, studied_at_ms, state)
      VALUES (?, ?, ?, ?, ?)`,
    section.id,
    progressOf(section, state),
    reviewDueMs(state) ?? null,
    Date.now(),
    JSON.stringify(state),
  )
}
