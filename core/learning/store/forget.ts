import type { Database, WritableDb } from '../../runtime/database.ts'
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

/** What says the same as before keeps its levels, with all answers. */
export function replaceMaterial(db: Database, old: MaterialRow, material: NewMaterial): void {
  db.transaction(() => {
    const before = Map.groupBy(passagesOf(db, [old.id]), ({ text }) => text)
    const numbers = addMaterial(db, old.notebook_id, material)
    for (const [at, { text }] of material.content.passages.entries()) {
      const same = before.get(text)?.shift()
      const sql = 'UPDATE learning_source SET passage_number = ? WHERE passage_number = ?'
      if (same) db.run(sql, numbers[at] as number, same.number)
    }
    deleteMaterial(db, old)
    const name = freeName(db, old.notebook_id, material.name)
    db.run('UPDATE learning_material SET name = ? WHERE id = ?', name, material.id)
  })
  db.emptyLog()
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
