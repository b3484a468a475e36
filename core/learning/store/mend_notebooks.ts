import type { WritableDb } from '../../runtime/database.ts'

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
  return lost.length + db.run(`DELETE FROM learning_book WHERE ${isLost}`).changes
}
