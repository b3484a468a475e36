import { DatabaseSync, type SQLInputValue, type SQLOutputValue, type StatementSync } from 'node:sqlite'

export interface ReadableDb {
  get<Row>(sql: string, ...values: SQLInputValue[]): Row | undefined
  all<Row>(sql: string, ...values: SQLInputValue[]): Row[]
}

export interface WritableDb extends ReadableDb {
  run(sql: string, ...values: SQLInputValue[]): { changes: number; lastInsertRowid: number }
  /** All or nothing. Inside another transaction it is a part of that one. */
  transaction<T>(work: () => T): T
}

/** SQLite with its statements kept, so that no call pays for parsing twice. */
export class Database implements WritableDb {
  readonly #sqlite: DatabaseSync
  readonly #statements = new Map<string, StatementSync>()
  #depth = 0
  #afterChanges: { readonly delayMs: number; readonly work: () => void } | undefined
  #timer: NodeJS.Timeout | undefined
  #beforeClose: (() => void) | undefined

  constructor(path: string) {
    this.#sqlite = new DatabaseSync(path, { timeout: 5000 })
    try {
      this.#sqlite.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON')
      // Each time that the log goes into the file, everybody waits: four times as much takes but twice as long.
      this.#sqlite.exec('PRAGMA wal_autocheckpoint = 4000')
      // Otherwise what was deleted can be read in the file for months.
      this.#sqlite.exec('PRAGMA secure_delete = ON')
    } catch (error) {
      this.#sqlite.close()
      throw error
    }
  }

  get<Row>(sql: string, ...values: SQLInputValue[]): Row | undefined {
    return this.#prepare(sql).get(...values) as Row | undefined
  }

  all<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
    return this.#prepare(sql).all(...values) as Row[]
  }

  run(sql: string, ...values: SQLInputValue[]): { changes: number; lastInsertRowid: number } {
    const { changes, lastInsertRowid } = this.#prepare(sql).run(...values)
    if (this.#afterChanges && changes) this.#timer ??= this.#startTimer(this.#afterChanges)
    return { changes: Number(changes), lastInsertRowid: Number(lastInsertRowid) }
  }

  transaction<T>(work: () => T): T {
    if (this.#depth > 0) return work()
    this.#sqlite.exec('BEGIN IMMEDIATE')
    this.#depth++
    try {
      const result = work()
      this.#sqlite.exec('COMMIT')
      return result
    } catch (error) {
      if (this.#sqlite.isTransaction) this.#sqlite.exec('ROLLBACK')
      throw error
    } finally {
      this.#depth--
    }
  }

  /** The log still holds what was just deleted. Whoever reads at this moment puts it off until the next change. */
  emptyLog(): void {
    this.#sqlite.exec('PRAGMA wal_checkpoint(TRUNCATE)')
  }

  /** Several statements at once, for migrations. */
  execute(sql: string): void {
    this.#sqlite.exec(sql)
  }

  /** A function of ours for statements and triggers. */
  define(name: string, run: (value: SQLOutputValue) => SQLInputValue | undefined): void {
    this.#sqlite.function(name, (value) => run(value) ?? null)
  }

  /** Once for all changes of that time. */
  afterChanges(delayMs: number, work: () => void): void {
    this.#afterChanges = { delayMs, work }
  }

  #startTimer({ delayMs, work }: { readonly delayMs: number; readonly work: () => void }): NodeJS.Timeout {
    return setTimeout(() => {
      this.#timer = undefined
      work()
    }, delayMs).unref()
  }

  beforeClose(work: () => void): void {
    this.#beforeClose = work
  }

  /** With what was read for them. The next call parses its own anew. */
  forgetStatements(): void {
    this.#statements.clear()
    this.#sqlite.exec('PRAGMA shrink_memory')
  }

  close(): void {
    clearTimeout(this.#timer)
    this.#beforeClose?.()
    this.#statements.clear()
    this.#sqlite.close()
  }

  #prepare(sql: string): StatementSync {
    const known = this.#statements.get(sql)
    if (known) return known
    const statement = this.#sqlite.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }
}
