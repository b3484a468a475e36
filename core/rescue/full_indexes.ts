import type { ReadableDb } from '../runtime/database.ts'

/** By table: the indexes that have an entry for each of its rows. */
export function fullIndexesOf(db: ReadableDb): ReadonlyMap<string, readonly string[]> {
  const indexes = db.all<{ table: string; index: string }>(
    `SELECT tables.name AS "table", own.name AS "index"
      FROM sqlite_schema AS tables JOIN pragma_index_list(tables.name) AS own
      WHERE type = 'table' AND NOT partial`,
  )
  return new Map(
    [...Map.groupBy(indexes, ({ table }) => table)].map(([table, own]) => [
      table,
      own.map(({ index }) => index),
    ]),
  )
}
