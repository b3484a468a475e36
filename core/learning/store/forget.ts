import type { Database, ReadableDb, WritableDb } from '../../runtime/database.ts'
import {
  addMaterial,
  freeName,
  type MaterialRow,
  materialRows,
  type NewMaterial,
  passagesOf,
} from './materials.ts'
import { notebookRow } from './notebooks.ts'

/** Deletes rows only: their files go with `MaterialFiles`. Answers the ids of the materials that are gone. */
export function forgetNotebook(db: Database, notebookId: string): string[] {
  const ids = materialRows(db, notebookId).map(({ id }) => id)
  notebookRow(db, notebookId)
  db.run('DELETE FROM learning_notebook WHERE id = ?', notebookId)
  db.emptyLog()
  return ids
}

/** With the concepts that rest on nothing else, and the levels that teach nothing else. */
export function forgetMaterial(db: Database, material: MaterialRow): void {
  db.transaction(() => deleteMaterial(db, material))
  db.emptyLog()
}

/**
 * The new one takes the old one's place. What says the same as before keeps its levels, with all answers. A level begins
 * anew if any of its text has changed.
 */
export function replaceMaterial(db: Database, old: MaterialRow, material: NewMaterial): void {
  db.transaction(() => {
    const before = Map.groupBy(passagesOf(db, [old.id]), ({ text }) => text)
    const numbers = addMaterial(db, old.notebook_id, material)
    const kept = material.content.passages.flatMap(({ text }, at) => {
      const same = before.get(text)?.shift()
      return same ? [{ number: same.number, now: numbers[at] as number }] : []
    })
    const lost = [...before.values()].flat().map(({ number }) => number)
    const changed = unitsRestingOn(db, lost)
    for (const { number, now } of kept)
      db.run(
        `UPDATE learning_source SET passage_number = ? WHERE passage_number = ? AND concept_id IN
          (SELECT id FROM learning_concept WHERE unit_id NOT IN (SELECT value FROM json_each(?)))`,
        now,
        number,
        JSON.stringify(changed),
      )
    deleteMaterial(db, old)
    for (const unitId of changed) beginAnew(db, unitId)
    const name = freeName(db, old.notebook_id, material.name)
    db.run('UPDATE learning_material SET rowid = ?, name = ? WHERE id = ?', old.rowid, name, material.id)
  })
  db.emptyLog()
}

function unitsRestingOn(db: ReadableDb, passages: readonly number[]): readonly string[] {
  const sql = `SELECT DISTINCT unit_id FROM learning_concept JOIN learning_source ON concept_id = id
    WHERE passage_number IN (SELECT value FROM json_each(?))`
  return db.all<{ unit_id: string }>(sql, JSON.stringify(passages)).map(({ unit_id }) => unit_id)
}

const madeOfContent = [
  'learning_study',
  'learning_card_session',
  'learning_lesson_page',
  'learning_activity_draft',
  'learning_submission',
  'learning_task',
]

/** One that other material is left of is made again of that. */
function beginAnew(db: WritableDb, unitId: string): void {
  db.run('UPDATE learning_unit SET content = NULL WHERE id = ?', unitId)
  for (const table of madeOfContent) db.run(`DELETE FROM ${table} WHERE unit_id = ?`, unitId)
}

function deleteMaterial(db: WritableDb, { id, notebook_id }: MaterialRow): void {
  const concepts = restingOnlyOn(db, id)
  db.run('DELETE FROM learning_material WHERE id = ?', id)
  // Those were about several materials.
  db.run(
    `DELETE FROM learning_answer WHERE material_id IS NULL
      AND task_id IN (SELECT id FROM learning_task WHERE notebook_id = ?)`,
    notebook_id,
  )
  for (const concept of concepts) {
    db.run('DELETE FROM learning_concept WHERE id = ?', concept.id)
    const sql =
      'DELETE FROM learning_unit WHERE id = ? AND NOT EXISTS (SELECT 1 FROM learning_concept WHERE unit_id = ?)'
    db.run(sql, concept.unit_id, concept.unit_id)
  }
}

function restingOnlyOn(db: WritableDb, materialId: string): { id: string; unit_id: string }[] {
  return db.all(
    `SELECT id, unit_id FROM learning_concept JOIN learning_source ON concept_id = id
      JOIN learning_passage ON number = passage_number
      WHERE id IN (
        SELECT concept_id FROM learning_source JOIN learning_passage ON number = passage_number WHERE material_id = ?1)
      GROUP BY id HAVING min(material_id = ?1) = 1`,
    materialId,
  )
}
