import type { ReadableDb } from '../runtime/database.ts'
import { lengthOf, type TableLength } from '../runtime/long_tables.ts'
import { tablesOf } from './copy_rows.ts'
import { fullIndexesOf } from './full_indexes.ts'
import { RowShape } from './row_shape.ts'

/**
 * Damage that SQLite reads without a word. A value that its column can't hold spoils every answer that it is a part of.
 * A page from an earlier time, whose last change the disk has lost, lacks rows that an index still knows.
 */
export function hasSilentDamage(db: ReadableDb, which: TableLength): boolean {
  const indexes = fullIndexesOf(db)
  return tablesOf(db).some(({ name, wr }) => {
    const index = wr ? undefined : indexes.get(name)?.[0]
    if (lengthOf(name) !== which) return index !== undefined && isEmptied(db, name, index)
    const { isImpossible } = RowShape.ofTable(db, name, wr === 1)
    // An index may hold what once stood there.
    const hasImpossible =
      db.get(`SELECT 1 FROM "${name}" NOT INDEXED WHERE ${isImpossible} LIMIT 1`) !== undefined
    return hasImpossible || (index !== undefined && hasOtherCount(db, name, index))
  })
}

/** What takes no time, however long the table is. */
function isEmptied(db: ReadableDb, table: string, index: string): boolean {
  const isAny = (how: string) => db.get(`SELECT 1 FROM "${table}" ${how} LIMIT 1`) !== undefined
  return !isAny('NOT INDEXED') && isAny(`INDEXED BY "${index}"`)
}

function hasOtherCount(db: ReadableDb, table: string, index: string): boolean {
  const count = (how: string) => `(SELECT count(*) FROM "${table}" ${how})`
  return db.get(`SELECT 1 WHERE ${count('NOT INDEXED')} <> ${count(`INDEXED BY "${index}"`)}`) !== undefined
}
