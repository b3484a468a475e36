import { Database, type WritableDb } from '../runtime/database.ts'
import { workspaceTables } from './tables.ts'

/** The rows of private windows have ids from here on: an id alone tells where its row lies. */
const firstPrivateId = 2 ** 46

export const isPrivate = (id: number) => id >= firstPrivateId

/**
 * Where windows and tabs lie: ordinary ones in the core's database; private ones in memory, in a database that no
 * file belongs to and that ends with the process.
 */
export class WorkspaceStores {
  readonly #openDb: () => WritableDb
  #private: { readonly db: Database; readonly beside: WritableDb } | undefined

  constructor(openDb: () => WritableDb) {
    this.#openDb = openDb
  }

  get ordinary(): WritableDb {
    return this.#openDb()
  }

  get private(): WritableDb {
    const { ordinary } = this
    if (this.#private?.beside !== ordinary) {
      this.#private?.db.close()
      this.#private = { db: openPrivateStore(), beside: ordinary }
    }
    return this.#private.db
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
  db.execute(`PRAGMA temp_store = MEMORY; ${workspaceTables}`)
  // Beginning with the time, so that a core that had to start again does not reuse the ids of the one before.
  for (const table of ['browser_window', 'tab', 'navigation_entry']) {
    db.run('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)', table, firstPrivateId + Date.now())
  }
  return db
}
