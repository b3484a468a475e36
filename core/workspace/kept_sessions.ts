import type { SessionPlace, SessionQuestions } from '../../protocol/session_storage.ts'
import { rowId } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'

/** In bytes, for all sites that one tab has been to. The ones used last stay. */
const mostOfTab = 20_000_000

/** In bytes: each page of the tab reads over it until its site is there. */
const longestInList = 200_000

/** What pages keep for their tab alone. The engine forgets it with the page view. */
export class KeptSessions implements SessionQuestions {
  readonly #stores: WorkspaceStores

  constructor(stores: WorkspaceStores) {
    this.#stores = stores
  }

  list(tabId: string): { origin: string; items: string | null }[] {
    const id = rowId(tabId)
    const sql = `SELECT origin, iif(octet_length(items) <= ${longestInList}, items, NULL) AS items
      FROM tab_session WHERE tab_id = ?`
    return this.#stores.of(id).all(sql, id)
  }

  read({ tabId, origin }: SessionPlace): string | undefined {
    const id = rowId(tabId)
    const sql = 'SELECT items FROM tab_session WHERE tab_id = ? AND origin = ?'
    return this.#stores.of(id).get<{ items: string }>(sql, id, origin)?.items
  }

  store({ tabId, origin, items }: SessionPlace & { items: string | undefined }): void {
    const id = rowId(tabId)
    const db = this.#stores.of(id)
    if (items === undefined)
      return void db.run('DELETE FROM tab_session WHERE tab_id = ? AND origin = ?', id, origin)
    db.transaction(() => {
      // The tab may have been closed meanwhile.
      db.run(
        `INSERT INTO tab_session (tab_id, origin, items, stored_at_ms)
          SELECT id, ?2, ?3, ?4 FROM tab WHERE id = ?1
          ON CONFLICT DO UPDATE SET items = ?3, stored_at_ms = ?4 WHERE items <> ?3`,
        id,
        origin,
        items,
        Date.now(),
      )
      db.run(
        `DELETE FROM tab_session WHERE tab_id = ?1 AND origin IN (SELECT origin FROM (
          SELECT origin, sum(octet_length(items)) OVER (ORDER BY stored_at_ms DESC, origin) AS bytes
          FROM tab_session WHERE tab_id = ?1
        ) WHERE bytes > ?2)`,
        id,
        mostOfTab,
      )
    })
  }

  /** Of a site that the history doesn't know any more, only what a tab shows keeps its own. */
  forgetUnneeded(): void {
    const site = "substr(url, 1, 8 + instr(substr(url, 9), '/'))"
    this.#stores.ordinary.run(
      `DELETE FROM tab_session WHERE origin || '/' NOT IN (SELECT ${site} FROM visit) AND origin || '/' NOT IN (
        SELECT ${site} FROM navigation_entry AS shown JOIN tab USING (history_index)
        WHERE tab.id = shown.tab_id AND tab.id = tab_session.tab_id
      )`,
    )
  }

  forgetSince(timeMs: number): void {
    const db = this.#stores.ordinary
    db.run('DELETE FROM tab_session WHERE stored_at_ms >= ?', timeMs)
    db.emptyLog()
  }
}
