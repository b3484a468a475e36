import type { ReadableDb } from '../runtime/database.ts'
import type { ReadableRows } from './readable_rows.ts'

/** Whether a table has all its rows although some could not be read in their place, as far as anything proves it. */
export class WholeTables {
  readonly #readable: ReadableRows
  readonly #db: ReadableDb
  /** Those with an entry for each row of their table. */
  readonly #indexes: ReadonlyMap<string, readonly { readonly index: string }[]>

  /** To be made while the new database has its indexes. */
  constructor(readable: ReadableRows, db: ReadableDb) {
    this.#readable = readable
    this.#db = db
    const indexes = db.all<{ index: string; table: string }>(
      `SELECT own.name AS "index", tables.name AS "table"
        FROM sqlite_schema AS tables JOIN pragma_index_list(tables.name) AS own
        WHERE type = 'table' AND NOT partial`,
    )
    this.#indexes = Map.groupBy(indexes, ({ table }) => table)
  }

  hasAllOfIndex(table: string): boolean {
    const whole = this.#indexes.get(table)?.find(({ index }) => this.#readable.isWhole(index))
    return whole !== undefined && this.#count(table, 'true') >= this.#readable.rowsOf(whole.index).length
  }

  /** On pages. Numbers that are given in turn leave no gap where nobody has deleted anything. */
  hasAllNumbers(table: string): boolean {
    const last = this.#db.get<{ seq: number }>('SELECT seq FROM sqlite_sequence WHERE name = ?', table)
    if (!last) return false
    return this.#readable.missingNumbers(table).every(({ after, upTo }) => {
      const end = Math.min(upTo, last.seq)
      return this.#count(table, 'rowid > ? AND rowid <= ?', after, end) >= end - after
    })
  }

  #count(table: string, condition: string, ...values: readonly number[]): number {
    const sql = `SELECT count(*) AS rows FROM "${table}" WHERE ${condition}`
    return this.#db.get<{ rows: number }>(sql, ...values)?.rows ?? 0
  }
}
