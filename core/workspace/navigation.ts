import { addressToRead } from '../../protocol/pdf_address.ts'
import type { Visits } from '../history/visits.ts'
import { entryRow, tabRow } from './rows.ts'
import { isPrivate, type WorkspaceStores } from './stores.ts'

/** Adds an entry behind the one that the tab shows, and shows it. What lay ahead is gone. Answers its index. */
export function commitNavigation(stores: WorkspaceStores, tabId: number, url: string): number {
  const db = stores.of(tabId)
  const index = (tabRow(stores, tabId).history_index ?? -1) + 1
  db.run('DELETE FROM navigation_entry WHERE tab_id = ? AND history_index >= ?', tabId, index)
  db.run(
    'INSERT INTO navigation_entry (tab_id, history_index, url, visited_at_ms) VALUES (?, ?, ?, ?)',
    tabId,
    index,
    url,
    Date.now(),
  )
  showEntry(stores, tabId, index)
  return index
}

/** The entry's page turned out to lie elsewhere. Its title was that of the other address. */
export function changeEntryUrl(stores: WorkspaceStores, tabId: number, index: number, url: string): void {
  const { id } = entryRow(stores, tabId, index)
  const sql = 'UPDATE navigation_entry SET url = ?, title = NULL, visited_at_ms = ? WHERE id = ?'
  stores.of(tabId).run(sql, url, Date.now(), id)
  // A visit that was deleted was one to the other address.
  const forget =
    'UPDATE navigation_entry SET visit_id = NULL WHERE id = ? AND visit_id NOT IN (SELECT id FROM visit)'
  if (!isPrivate(tabId)) stores.of(tabId).run(forget, id)
}

export function changeEntryTitle(
  stores: WorkspaceStores,
  visits: Visits,
  tabId: number,
  { index, title }: { index: number; title: string },
): void {
  const db = stores.of(tabId)
  const { id, url, visit_id } = entryRow(stores, tabId, index)
  if (!isPrivate(tabId)) visits.retitle(db, visit_id, { url: addressToRead(url), title })
  db.run('UPDATE navigation_entry SET title = ? WHERE id = ?', title, id)
}

/** The page of the entry has come, and so it is a visit: one that never comes is none. */
export function visitEntry(
  stores: WorkspaceStores,
  visits: Visits,
  tabId: number,
  { index, navigation, isWaking }: { index: number; navigation: number; isWaking: boolean },
): void {
  const { id, url, title, visit_id: known } = entryRow(stores, tabId, index)
  if (isPrivate(tabId)) return
  const db = stores.of(tabId)
  const visit = visits.record(db, { url: addressToRead(url), title, navigation, isWaking, known })
  if (visit !== known) db.run('UPDATE navigation_entry SET visit_id = ? WHERE id = ?', visit, id)
}

export function moveToEntry(stores: WorkspaceStores, tabId: number, index: number): void {
  entryRow(stores, tabId, index)
  showEntry(stores, tabId, index)
}

/** The entries that stay are counted anew. */
export function forgetOldestEntries(stores: WorkspaceStores, tabId: number, count: number): void {
  const { history_index: shown } = tabRow(stores, tabId)
  const db = stores.of(tabId)
  db.run('DELETE FROM navigation_entry WHERE tab_id = ? AND history_index < ?', tabId, count)
  // By way of negative numbers: none may be there twice, not even for a moment.
  db.run('UPDATE navigation_entry SET history_index = ? - 1 - history_index WHERE tab_id = ?', count, tabId)
  db.run('UPDATE navigation_entry SET history_index = -1 - history_index WHERE tab_id = ?', tabId)
  if (shown !== null) showEntry(stores, tabId, Math.max(shown - count, 0))
}

function showEntry(stores: WorkspaceStores, tabId: number, index: number): void {
  stores.of(tabId).run('UPDATE tab SET history_index = ? WHERE id = ?', index, tabId)
}
