import type { ReadableDb } from '../runtime/database.ts'
import { tablesOf } from './copy_rows.ts'
import { fullIndexesOf } from './full_indexes.ts'
import { RowShape } from './row_shape.ts'

/** They grow with every page that is visited, and are looked through behind the start. */
const longTables = new Set(['visit', 'visited_address', 'visit_unsent'])
/** Of these, only the types are looked at. */
const manyRows = new Set(['agent_item', 'agent_run', 'learning_passage'])

/**
 * Damage that SQLite reads without a word. A value of another type than its column spoils every answer that it is a part
 * of. A page from an earlier time, whose last change the disk has lost, lacks rows that an index still knows.
 */
export function hasSilentDamage(db: ReadableDb): boolean {
  const indexes = fullIndexesOf(db)
  return tablesOf(db).some(({ name, wr }) => {
    if (longTables.has(name)) return false
    const { hasWrongType } = RowShape.ofTable(db, name, wr === 1)
    // An index may hold what once stood there.
    const isWrong = db.get(`SELECT 1 FROM "${name}" NOT INDEXED WHERE ${hasWrongType} LIMIT 1`) !== undefined
    const index = wr || manyRows.has(name) ? undefined : indexes.get(name)?.[0]
    return isWrong || (index !== undefined && hasOtherCount(db, name, index))
  })
}

function hasOtherCount(db: ReadableDb, table: string, index: string): boolean {
  const count = (how: string) => `(SELECT count(*) FROM "${table}" ${how})`
  return db.get(`SELECT 1 WHERE ${count('NOT INDEXED')} <> ${count(`INDEXED BY "${index}"`)}`) !== undefined
}
