import type { Database, ReadableDb } from '../../runtime/database.ts'

const isPrivate = "target ->> 'tag' = 'privateWindows'"

export function privateThreads(db: ReadableDb): { readonly number: number }[] {
  return db.all(`SELECT number FROM agent_thread WHERE ${isPrivate}`)
}

/** Also from the log, where every word of them stands once more. */
export function forgetPrivateThreads(db: Database): void {
  const { changes } = db.run(`DELETE FROM agent_thread WHERE ${isPrivate}`)
  if (changes > 0) db.emptyLog()
}
