import { recordVisit, titleVisit } from '../history/visits.ts'
import { entryRow, tabRow } from './rows.ts'
import { isPrivate, type WorkspaceStores } from './stores.ts'

/** Adds an entry behind the one that the tab shows, and shows it. What lay ahead is gone. Answers its index. */
export function commitNavigation(stores: WorkspaceStores, tabId: number, url: string): number {
  const db = stores.of(tabId)
  const index = (tabRow(stores, tabId).history_index ?? -1) + 1
  const atMs = Date.now()
  const visit = isPrivate(tabId) ? null : recordVisit(db, { url, atMs })
  db.run('DELETE FROM navigation_entry WHERE tab_id = ? AND history_index >= ?', tabId, index)
  db.run(
    'INSERT INTO navigation_entry (tab_id, history_index, url, visited_at_ms, visit_id) VALUES (?, ?, ?, ?, ?)',
    tabId,
    index,
    url,
    atMs,
    visit,
  )
  showEntry(stores, tabId, index)
  return index
}

/** The entry's page turned out to lie elsewhere. Its title was that of the other address. */
export function changeEntryUrl(stores: WorkspaceStores, tabId: number, index: number, url: string): void {
  const db = stores.of(tabId)
  const { visit_id: earlier } = entryRow(stores, tabId, index)
  const atMs = Date.now()
  const visit = isPrivate(tabId) ? null : recordVisit(db, { url, atMs, earlier })
  db.run(
    `UPDATE navigation_entry SET url = ?, title = NULL, visited_at_ms = ?, visit_id = ?
     WHERE tab_id = ? AND history_index = ?`,
    url,
    atMs,
    visit,
    tabId,
    index,
  )
}

export function changeEntryTitle(stores: WorkspaceStores, tabId: number, index: number, title: string): void {
  const db = stores.of(tabId)
  titleVisit(db, entryRow(stores, tabId, index).visit_id, title)
  db.run('UPDATE navigation_entry SET title = ? WHERE tab_id = ? AND history_index = ?', title, tabId, index)
}

export function moveToEntry(stores: WorkspaceStores, tabId: number, index: number): void {
  entryRow(stores, tabId, index)
  showEntry(stores, tabId, index)
}

function showEntry(stores: WorkspaceStores, tabId: number, index: number): void {
  stores.of(tabId).run('UPDATE tab SET history_index = ? WHERE id = ?', index, tabId)
}
