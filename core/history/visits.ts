import type { WritableDb } from '../runtime/database.ts'

type VisitId = number | null

/**
 * One navigation is one visit. When its page turns out to lie elsewhere (a redirect, a replaced address), the
 * visit moves along; `earlier` is the one that the navigation already has.
 */
export function recordVisit(
  db: WritableDb,
  { url, atMs, earlier = null }: { url: string; atMs: number; earlier?: VisitId },
): VisitId {
  if (!/^https?:/i.test(url)) return earlier
  if (earlier === null) {
    return db.run('INSERT INTO visit (url, visited_at_ms) VALUES (?, ?)', url, atMs).lastInsertRowid
  }
  db.run("UPDATE visit SET url = ?, title = '', visited_at_ms = ? WHERE id = ?", url, atMs, earlier)
  return earlier
}

export function titleVisit(db: WritableDb, visit: VisitId, title: string): void {
  if (visit !== null) db.run('UPDATE visit SET title = ? WHERE id = ?', title, visit)
}
