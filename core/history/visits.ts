import type { WritableDb } from '../runtime/database.ts'
import { sharedTimeMs } from '../sync/clock.ts'

type VisitId = number | null

/** A page that has come. */
interface ComingPage {
  readonly url: string
  readonly title: string | null
  /** The window's number for the navigation that has led there. */
  readonly navigation: number
  /** A tab that was asleep shows again what it had shown. */
  readonly isWaking: boolean
  /** The visit that its entry in a tab's history has so far. */
  readonly known: VisitId
}

/** The browsing history: one visit for each page that a navigation has led to. */
export class Visits {
  /** By visit. What a core before this one has recorded belongs to no navigation any more. */
  readonly #navigations = new Map<VisitId, number>()

  /** Answers the visit that the page's entry has from now on. */
  record(db: WritableDb, { url, title, navigation, isWaking, known }: ComingPage): VisitId {
    if (!/^(https?|file):/i.test(url)) return known
    const visit = db.get<{ url: string }>('SELECT url FROM visit WHERE id = ?', known)
    // The way back, a reload or a tab that wakes brings a page again.
    if (visit?.url === url) return known
    const isSameNavigation = known !== null && this.#navigations.get(known) === navigation
    // It was deleted: that its tab is still open, or opens again with the next start, doesn't bring it back.
    if (!visit && known !== null && (isWaking || isSameNavigation)) return known
    const values = [url, title ?? '', sharedTimeMs(db)] as const
    // A redirect, or another address for the same page: the visit moves along.
    if (visit && isSameNavigation) {
      db.run('UPDATE visit SET url = ?, title = ?, visited_at_ms = ? WHERE id = ?', ...values, known)
      return known
    }
    const sql = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
    const { lastInsertRowid: id } = db.run(sql, ...values)
    this.#navigations.set(id, navigation)
    return id
  }

  /** An entry may show another page by now than the one that was visited. */
  retitle(db: WritableDb, visit: VisitId, { url, title }: { url: string; title: string }): void {
    db.run('UPDATE visit SET title = ? WHERE id = ? AND url = ?', title, visit, url)
  }
}
