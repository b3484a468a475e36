import { Database } from '../../runtime/database.ts'
import { migrate } from '../../runtime/migrations.ts'

/** No stored conversation comes so far. */
const firstNumber = 2 ** 40

export function isPrivateThread(thread: number): boolean {
  return thread > firstNumber
}

/** The conversations of private windows: in tables like those of all others, but in memory alone. */
export class PrivateThreads {
  #db: Database | undefined

  readonly db = (): Database => {
    this.#db ??= openInMemory()
    return this.#db
  }

  /** Nothing before the first of them is begun. */
  get opened(): readonly Database[] {
    return this.#db ? [this.#db] : []
  }

  numbers(): number[] {
    const rows = this.#db?.all<{ number: number }>('SELECT number FROM agent_thread') ?? []
    return rows.map(({ number }) => number)
  }

  has(threadId: string): boolean {
    return this.#db?.get('SELECT 1 FROM agent_thread WHERE id = ?', threadId) !== undefined
  }

  forget(): void {
    this.#db?.run('DELETE FROM agent_thread')
  }
}

function openInMemory(): Database {
  const db = new Database(':memory:')
  db.execute('PRAGMA temp_store = MEMORY')
  migrate(db)
  // A window may still know one from before the core has started anew: by the time, no number comes back.
  db.run("INSERT INTO sqlite_sequence (name, seq) VALUES ('agent_thread', ?)", Date.now())
  return db
}

/** Older versions stored them, also in the log. */
export function forgetStoredPrivateThreads(db: Database): void {
  const { changes } = db.run("DELETE FROM agent_thread WHERE target ->> 'tag' = 'privateWindows'")
  if (changes > 0) db.emptyLog()
}
