import type { Database, ReadableDb } from '../runtime/database.ts'
import type { ReadableRows } from './readable_rows.ts'
import { RowShape } from './row_shape.ts'
import type { StoredRow } from './tree_page.ts'

/** What SQLite says when the disk or the memory is to blame. Whatever else it says costs the row. */
const outerFaults = [7, 8, 10, 13, 14]

/** A table of the new database. It refuses what does not fit its columns. */
class NewTable {
  readonly #db: Database
  readonly #name: string
  readonly #shape: RowShape

  constructor(db: Database, name: string, shape: RowShape) {
    this.#db = db
    this.#name = name
    this.#shape = shape
  }

  take(row: StoredRow): boolean {
    const { columns, rowIdAt } = this.#shape
    if (!this.#shape.fits(row)) return false
    const given = row.values.map((value, at) => (at === rowIdAt ? (row.rowId ?? null) : value))
    const names = columns.slice(0, given.length).map(({ name }) => `"${name}"`)
    const places = names.map(() => '?')
    try {
      const sql = `INSERT OR IGNORE INTO "${this.#name}" (${names}) VALUES (${places})`
      return this.#db.run(sql, ...given).changes > 0
    } catch (error) {
      if (outerFaults.includes(((error as { errcode?: number }).errcode ?? 0) & 0xff)) throw error
      return false
    }
  }
}

/** Virtual tables and what belongs to them are made anew by whoever fills them. */
export function tablesOf(db: ReadableDb): readonly { readonly name: string; readonly wr: number }[] {
  const sql = "SELECT name, wr FROM pragma_table_list WHERE schema = 'main' AND type = 'table'"
  return db.all<{ name: string; wr: number }>(sql).filter(({ name }) => !name.startsWith('sqlite_'))
}

export interface CopiedTables {
  /** They have lost something. */
  readonly lost: ReadonlySet<string>
  /** Some of their rows stood on pages that nothing led to any more. */
  readonly pieced: ReadonlySet<string>
}

/** Rows of a table that an index holds too, as far as they matter. */
export interface KnownElsewhere {
  readonly table: string
  readonly index: string
  rowsFrom(index: readonly StoredRow[], rowsOf: (table: string) => readonly StoredRow[]): readonly StoredRow[]
}

export interface CopyOptions {
  /** Triggers fill them from others. */
  readonly derivedTables: ReadonlySet<string>
  readonly knownElsewhere: readonly KnownElsewhere[]
}

export function copyRows(
  readable: ReadableRows,
  db: Database,
  { derivedTables, knownElsewhere }: CopyOptions,
): CopiedTables {
  const shapes = shapesOf(db)
  const tables = new Map(
    tablesOf(db)
      .filter(({ name }) => !derivedTables.has(name))
      .map(({ name }) => [name, new NewTable(db, name, shapes.get(name) as RowShape)]),
  )
  const { placed, unplaced } = readable.placeLoosePages((name, row) => {
    const shape = shapes.get(name)
    // Nobody knows what a table looked like that no version has.
    return !shape || (shape.fits(row) && row.values.length === shape.columns.length)
  })
  const lost = new Set([...unplaced].filter((name) => tables.has(name)))
  const lastNumbers: StoredRow[] = []
  db.transaction(() => {
    readable.forEach((row, name) => {
      if (row && name === 'sqlite_sequence') lastNumbers.push(row)
      const table = tables.get(name)
      if (table && !(row && table.take(row))) lost.add(name)
    })
    for (const { values } of lastNumbers) keepLastNumber(db, values)
  })
  for (const [name, pages] of readable.missingPages) {
    if (!tables.has(name)) continue
    // An inner page holds no rows itself, unless the rows have no numbers. But it alone led to those below it.
    const wasInner = pages === 1 && placed.has(name) && !shapes.get(name)?.isIndex
    if (!wasInner || readable.hasStrayPages()) lost.add(name)
  }
  const rowsOf = (name: string) =>
    readable.rowsOf(name).flatMap((row) => (row && shapes.get(name)?.fits(row) ? row : []))
  for (const { table, index, rowsFrom } of knownElsewhere) {
    if (!lost.has(table) || !(index in readable.places.roots)) continue
    const known = rowsOf(index)
    db.transaction(() => {
      for (const row of rowsFrom(known, rowsOf)) tables.get(table)?.take(row)
    })
    const isWhole = !readable.missingPages.has(index) && known.length === readable.rowsOf(index).length
    if (isWhole) lost.delete(table)
  }
  return { lost, pieced: placed }
}

function shapesOf(db: ReadableDb): ReadonlyMap<string, RowShape> {
  const tables = db.all<{ name: string; wr: number }>(
    "SELECT name, wr FROM pragma_table_list WHERE schema = 'main' AND type <> 'virtual'",
  )
  const indexes = db.all<{ name: string }>("SELECT name FROM sqlite_schema WHERE type = 'index'")
  return new Map([
    ...indexes.map(({ name }) => [name, RowShape.ofIndex(db, name)] as const),
    ...tables.map(({ name, wr }) => [name, RowShape.ofTable(db, name, wr === 1)] as const),
  ])
}

/** A number that was given once is never given again, even if its row is lost. */
function keepLastNumber(db: Database, [table = null, number = null]: StoredRow['values']): void {
  if (typeof table !== 'string' || !Number.isInteger(number)) return
  db.run('DELETE FROM sqlite_sequence WHERE name = ? AND seq < ?', table, number)
  db.run(
    'INSERT INTO sqlite_sequence SELECT ?1, ?2 WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?1)',
    table,
    number,
  )
}
