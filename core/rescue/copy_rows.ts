import type { Database, ReadableDb } from '../runtime/database.ts'
import type { ReadableRows } from './readable_rows.ts'
import type { StoredRow } from './tree_page.ts'

interface Column {
  readonly name: string
  readonly type: string
  /** Its place in the primary key, from 1. */
  readonly pk: number
}

/** What SQLite says of values that a column does not take. */
const refusals = [19, 20]

/** A table of the new database. It refuses what does not fit its columns. */
class NewTable {
  readonly #db: Database
  readonly #name: string
  readonly hasNoRowIds: boolean
  /** In the order in which a row stores them. */
  readonly #columns: readonly Column[]
  /** The column that is the row's own number, and is not stored again. */
  readonly #rowIdAt: number

  constructor(db: Database, name: string, hasNoRowIds: boolean) {
    this.#db = db
    this.#name = name
    this.hasNoRowIds = hasNoRowIds
    const columns = db.all<Column>('SELECT name, type, pk FROM pragma_table_info(?) ORDER BY cid', name)
    const key = columns.filter(({ pk }) => pk > 0).sort((one, other) => one.pk - other.pk)
    this.#columns = hasNoRowIds ? [...key, ...columns.filter(({ pk }) => pk === 0)] : columns
    this.#rowIdAt =
      !hasNoRowIds && key.length === 1 && key[0]?.type === 'INTEGER' ? columns.indexOf(key[0]) : -1
  }

  take({ rowId, values }: StoredRow): boolean {
    if (values.length > this.#columns.length) return false
    const given = values.map((value, at) => (at === this.#rowIdAt ? (rowId ?? null) : value))
    // A row from before a column was added lacks it.
    const names = this.#columns.slice(0, given.length).map(({ name }) => `"${name}"`)
    const places = names.map(() => '?')
    try {
      const sql = `INSERT OR IGNORE INTO "${this.#name}" (${names}) VALUES (${places})`
      return this.#db.run(sql, ...given).changes > 0
    } catch (error) {
      if (refusals.includes(((error as { errcode?: number }).errcode ?? 0) & 0xff)) return false
      throw error
    }
  }
}

/** Virtual tables and what belongs to them are made anew by whoever fills them. */
export function tablesOf(db: ReadableDb): readonly { readonly name: string; readonly wr: number }[] {
  const sql = "SELECT name, wr FROM pragma_table_list WHERE schema = 'main' AND type = 'table'"
  return db.all<{ name: string; wr: number }>(sql).filter(({ name }) => !name.startsWith('sqlite_'))
}

/** Answers the tables that have lost something. */
export function copyRows(
  readable: ReadableRows,
  db: Database,
  derivedTables: ReadonlySet<string>,
): ReadonlySet<string> {
  const tables = new Map(
    tablesOf(db)
      .filter(({ name }) => !derivedTables.has(name))
      .map(({ name, wr }) => [name, new NewTable(db, name, wr === 1)]),
  )
  const lost = new Set<string>()
  const found = new Set<string>()
  const lastNumbers: StoredRow[] = []
  db.transaction(() => {
    readable.forEach((row, name) => {
      if (row && name === 'sqlite_sequence') lastNumbers.push(row)
      // What nothing leads to any more belongs to a table with a missing page, most likely an inner one.
      const possible = (name === undefined ? [...readable.missingPages.keys()] : [name]).filter((each) =>
        tables.has(each),
      )
      const taker = row && possible.find((each) => tables.get(each)?.take(row))
      if (taker === undefined && name !== undefined) for (const each of possible) lost.add(each)
      if (taker !== undefined && name === undefined) found.add(taker)
    })
    for (const { values } of lastNumbers) keepLastNumber(db, values)
  })
  for (const [name, pages] of readable.missingPages) {
    const table = tables.get(name)
    // An inner page holds no rows itself, unless the rows have no numbers.
    const empty = found.has(name) && !table?.hasNoRowIds ? 1 : 0
    if (table && pages > empty) lost.add(name)
  }
  return lost
}

/** A number that was given once is never given again, even if its row is lost. */
function keepLastNumber(db: Database, [table = null, number = null]: StoredRow['values']): void {
  db.run('DELETE FROM sqlite_sequence WHERE name = ? AND seq < ?', table, number)
  db.run(
    'INSERT INTO sqlite_sequence SELECT ?1, ?2 WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?1)',
    table,
    number,
  )
}
