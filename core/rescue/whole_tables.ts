import type { ReadableDb } from '../runtime/database.ts'
import { fullIndexesOf } from './full_indexes.ts'
import type { ReadableRows } from './readable_rows.ts'

/** Whether a table has all its rows although some could not be read in their place, as far as anything proves it. */
export class WholeTables {
  readonly #readable: ReadableRows
  readonly #db: ReadableDb
  readonly #indexes: ReadonlyMap<string, readonly string[]>

  /** To be made while the new database has its indexes. */
  constructor(readable: ReadableRows, db: ReadableDb) {
    this.#readable = readable
    this.#db = db
    this.#indexes = fullIndexesOf(db)
  }

  hasAllOfIndexes(table: string): boolean {
    const entries = this.#countEntries(table)
    return entries.length > 0 && this.#count(table, 'true') >= Math.max(...entries)
  }

  lacksRows(table: string, rows = this.#count(table, 'true')): boolean {
    // An index may itself be from an earlier time: all of them have to agree.
    const entries = this.#countEntries(table)
    if (entries.length > 0 && rows < Math.min(...entries)) return true
    const { emptyTables, roots } = this.#readable.places
    return rows === 0 && emptyTables?.includes(table) === false && table in roots
  }

  #countEntries(table: string): readonly number[] {
    const { missingPages, places } = this.#readable
    const whole = (this.#indexes.get(table) ?? []).filter(
      (index) => index in places.roots && !missingPages.has(index),
    )
    return whole.map((index) => this.#readable.countRows(index))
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
