import type { ReadableDb } from '../runtime/database.ts'
import { tablesOf } from './copy_rows.ts'
import { RowShape } from './row_shape.ts'

/** They grow with every page that is visited. */
const longTables = new Set(['visit', 'visited_address', 'visit_unsent'])

/**
 * Whether a table holds a value of another type than its column. SQLite stores none so: the file is damaged. Yet it
 * reads them without a word, and one spoils every answer that it is a part of.
 */
export function hasWrongTypes(db: ReadableDb, which: 'longTables' | 'otherTables'): boolean {
  const tables = tablesOf(db).filter(({ name }) => longTables.has(name) === (which === 'longTables'))
  return tables.some(({ name, wr }) => {
    const { hasWrongType } = RowShape.ofTable(db, name, wr === 1)
    // An index may hold what once stood there.
    return db.get(`SELECT 1 FROM "${name}" NOT INDEXED WHERE ${hasWrongType} LIMIT 1`) !== undefined
  })
}
