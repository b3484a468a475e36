import { Database, type WritableDb } from '../runtime/database.ts'
import { TabChanges } from './tab_changes.ts'
import { keptAnswerTable, keptSessionTable, workspaceTables } from './tables.ts'

/** The rows of private windows have ids from here on: an id alone tells where its row lies. */
const firstPrivateId = 2 ** 46

export const isPrivate = (id: number) => id >= firstPrivateId

/**
 * Where windows and tabs lie: ordinary ones in the core's database; private ones in memory, in a database that no
 * file belongs to and that ends with the process.
 */
export class WorkspaceStores {
  readonly changes = new TabChanges()
  readonly #openDb: () => Database
  #ordinary: Database | undefined
  #private: Database | undefined

  constructor(openDb: () => Database) {
    this.#openDb = openDb
  }

  get ordinary(): Database {
    const db = this.#openDb()
    if (db !== this.#ordinary) {
      this.#ordinary = db
      this.changes.startAnew()
      this.changes.watch(db)
    }
    return db
  }

  get private(): WritableDb {
    if (!this.#private) {
      this.#private = openPrivateStore()
      this.changes.watch(this.#private)
    }
    return this.#private
  }

  /** Private windows end with the core. */
  close(): void {
    this.#private?.close()
    this.#private = undefined
  }

  get all(): readonly [WritableDb, WritableDb] {
    return [this.ordinary, this.private]
  }

  of(id: number): WritableDb {
    return isPrivate(id) ? this.private : this.ordinary
  }

  transaction<T>(work: () => T): T {
    return this.ordinary.transaction(() => this.private.transaction(work))
  }
}

function openPrivateStore(): Database {
  const db = new Database(':memory:')
  // Without this SQLite may sort and undo by way of temporary files.
  db.execute(`PRAGMA temp_store = MEMORY; ${workspaceTables} ${keptSessionTable} ${keptAnswerTable}`)
  // Beginning with the time, so that a core that had to start again does not reuse the ids of the one before.
  for (const table of ['browser_window', 'tab', 'navigation_entry']) {
    db.run('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)', table, firstPrivateId + Date.now())
  }
  return db
}
