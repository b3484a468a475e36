import type { ReadableDb, WritableDb } from './database.ts'

/** What comes with the browser, once in the life of a profile: whoever deletes it wants it no more. */
export const firstTimes = ['hasDefaultBookmarks', 'learningShelf'] as const
type FirstTime = (typeof firstTimes)[number]

export function isFirstTime(db: ReadableDb, name: FirstTime): boolean {
  return db.get('SELECT 1 FROM installation WHERE name = ?', name) === undefined
}

export function endFirstTime(db: WritableDb, name: FirstTime): void {
  db.run("INSERT OR IGNORE INTO installation (name, value) VALUES (?, 'true')", name)
}
