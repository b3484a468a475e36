import type { ReadableDb } from '../runtime/database.ts'
import type { StoredRow, StoredValue } from './tree_page.ts'

interface Column {
  readonly name: string
  readonly type: string
  readonly notnull: number
  /** Its place in the primary key, from 1. */
  readonly pk: number
}

/** The year 2100: a flipped bit leads far beyond it. */
const latestTimeMs = 4_102_444_800_000

/** What damage leaves in a text. Titles of pages may hold it too, but no address does. */
const brokenText = /[\0\uFFFD]/
const isAddress = (column: string) => /(^|_)(url|address)$/.test(column)

/** How a table or an index stores its rows. */
export class RowShape {
  /** In the order in which a row stores them. */
  readonly columns: readonly Column[]
  /** Tables without row numbers are trees of the same kind. */
  readonly isIndex: boolean
  /** The column that is the row's own number, and is not stored again. */
  readonly rowIdAt: number

  private constructor(columns: readonly Column[], isIndex: boolean, rowIdAt = -1) {
    this.columns = columns
    this.isIndex = isIndex
    this.rowIdAt = rowIdAt
  }

  static ofTable(db: ReadableDb, name: string, hasNoRowIds: boolean): RowShape {
    const columns = db.all<Column>('SELECT * FROM pragma_table_info(?) ORDER BY cid', name)
    const key = columns.filter(({ pk }) => pk > 0).sort((one, other) => one.pk - other.pk)
    if (hasNoRowIds) return new RowShape([...key, ...columns.filter(({ pk }) => pk === 0)], true)
    const [only] = key
    const hasOwnNumber = key.length === 1 && only?.type === 'INTEGER'
    return new RowShape(columns, false, hasOwnNumber ? columns.indexOf(only) : -1)
  }

  static ofIndex(db: ReadableDb, name: string): RowShape {
    // It ends with what leads to the row: its number, or its key.
    const sql = `SELECT '' AS name, CASE part.cid WHEN -1 THEN 'INTEGER' ELSE coalesce(type, '') END AS type,
        0 AS "notnull", 0 AS pk
      FROM pragma_index_xinfo(?1) AS part LEFT JOIN
        pragma_table_info((SELECT tbl_name FROM sqlite_schema WHERE name = ?1)) AS whole ON whole.cid = part.cid
      ORDER BY seqno`
    return new RowShape(db.all<Column>(sql, name), true)
  }

  /** A row from before a column was added lacks it. */
  fits({ rowId, values }: StoredRow): boolean {
    if ((rowId === undefined) !== this.isIndex || typeof rowId === 'bigint') return false
    if (values.length === 0 || values.length > this.columns.length) return false
    return values.every((value, at) =>
      at === this.rowIdAt ? value === null : isPossible(value, this.columns[at] as Column),
    )
  }

  /** A condition for rows that do not fit. It reads no long value. */
  get isImpossible(): string {
    const conditions = this.columns.flatMap(({ name, type, notnull }, at) => {
      const stored = storedAs[type]
      if (at === this.rowIdAt || !stored) return []
      const isOtherType = `typeof("${name}") NOT IN ('${stored}'${notnull ? '' : ", 'null'"})`
      if (isAddress(name)) return `${isOtherType} OR instr("${name}", char(0))`
      return stored === 'integer'
        ? `${isOtherType} OR abs("${name}") > ${Number.MAX_SAFE_INTEGER}`
        : isOtherType
    })
    return conditions.join(' OR ') || 'false'
  }
}

/** What SQLite calls the values that a column of each type takes. */
const storedAs: Readonly<Record<string, string | undefined>> = {
  TEXT: 'text',
  INT: 'integer',
  INTEGER: 'integer',
  REAL: 'real',
  BLOB: 'blob',
}

/** No number of ours is so large that only a `bigint` holds it. */
function isPossible(value: StoredValue, { name, type, notnull }: Column): boolean {
  if (value === null) return notnull === 0
  if (name.endsWith('_at_ms') && !(Number(value) >= 0 && Number(value) < latestTimeMs)) return false
  switch (type) {
    case 'TEXT':
      return typeof value === 'string' && !(isAddress(name) && brokenText.test(value))
    case 'INT':
    case 'INTEGER':
      return Number.isInteger(value)
    case 'REAL':
      return typeof value === 'number'
    case 'BLOB':
      return value instanceof Uint8Array
    default:
      return true
  }
}
