import type { WritableDb } from '../../runtime/database.ts'
import { materialRows } from './materials.ts'
import { storeMadePath } from './tasks.ts'

const isLost = 'notebook_id NOT IN (SELECT id FROM learning_notebook)'

interface LostNotebook {
  readonly id: string
  readonly name: string
  readonly pathId: string | null
}

/**
 * What stood in a notebook that is lost gets one to stand in, named after its book or its first material. Answers how
 * many rows it has changed or made.
 */
export function mendNotebooks(db: WritableDb): number {
  const lost = db.all<LostNotebook>(
    `SELECT notebook_id AS id,
        coalesce(
          (SELECT about ->> 'title' FROM learning_book WHERE learning_book.notebook_id = content.notebook_id),
          (SELECT name FROM learning_material WHERE learning_material.notebook_id = content.notebook_id
            ORDER BY rowid LIMIT 1),
          '…'
        ) AS name,
        (SELECT path_id FROM learning_unit WHERE learning_unit.notebook_id = content.notebook_id
          ORDER BY rowid DESC LIMIT 1) AS pathId
      FROM (SELECT notebook_id FROM learning_material UNION SELECT notebook_id FROM learning_unit) AS content
      WHERE ${isLost}`,
  )
  for (const { id, name, pathId } of lost)
    db.run(
      'INSERT INTO learning_notebook (id, name, language, path_id, created_at_ms) VALUES (?, ?, ?, ?, ?)',
      id,
      name,
      /\p{Script=Han}/u.test(name) ? 'zh-CN' : 'en',
      pathId,
      Date.now(),
    )
  // A book of which nothing else is left can be added again.
  const lostBooks = db.run(`DELETE FROM learning_book WHERE ${isLost}`).changes
  return lost.length + lostBooks + forgetEmptyPaths(db) + recordMadePaths(db)
}

const levels =
  'SELECT 1 FROM learning_unit AS unit WHERE notebook_id = notebook.id AND unit.path_id = notebook.path_id'
const record = `SELECT 1 FROM learning_task AS task WHERE notebook_id = notebook.id AND task.path_id = notebook.path_id
  AND unit_id IS NULL AND status = 'completed'`

/** A notebook that has lost all its levels offers to make them, like a new one. */
function forgetEmptyPaths(db: WritableDb): number {
  const sql = `DELETE FROM learning_task WHERE status = 'completed' AND notebook_id IN
    (SELECT id FROM learning_notebook AS notebook WHERE path_id IS NOT NULL AND NOT EXISTS (${levels}))`
  db.run(sql)
  return db.run(
    `UPDATE learning_notebook AS notebook SET path_id = NULL WHERE path_id IS NOT NULL AND NOT EXISTS (${levels})`,
  ).changes
}

/** Without its record, a path that is there would wait to be made. */
function recordMadePaths(db: WritableDb): number {
  const made = db.all<{ notebookId: string; pathId: string }>(
    `SELECT id AS notebookId, path_id AS pathId FROM learning_notebook AS notebook
      WHERE EXISTS (${levels}) AND NOT EXISTS (${record})`,
  )
  for (const path of made) storeMadePath(db, path, materialRows(db, path.notebookId))
  return made.length
}
