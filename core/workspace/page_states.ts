import type {
  BrowserWebViewStateSnapshot,
  PersistentWebViewStateMeta,
} from '../../protocol/workspace/tabs.ts'
import { type TabRow, tabRow } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'

export function pageStateMeta({ page_state_meta }: TabRow): PersistentWebViewStateMeta | undefined {
  return page_state_meta === null ? undefined : JSON.parse(page_state_meta)
}

export function readPageState(
  stores: WorkspaceStores,
  tabId: number,
): BrowserWebViewStateSnapshot | undefined {
  const meta = pageStateMeta(tabRow(stores, tabId))
  const sql = 'SELECT state FROM tab_page_state WHERE tab_id = ?'
  const stored = stores.of(tabId).get<{ state: Uint8Array }>(sql, tabId)
  if (!meta || !stored) return undefined
  const { updatedAtMs: capturedAtMs, ...capture } = meta
  return { ...capture, tabId: String(tabId), stateBytes: stored.state, capturedAtMs }
}

/** A state that may not be kept still removes the older one: that one belongs to another page. */
export function storePageState(
  stores: WorkspaceStores,
  tabId: number,
  { stateBytes, ...capture }: Omit<BrowserWebViewStateSnapshot, 'tabId' | 'capturedAtMs'>,
): void {
  clearPageState(stores, tabId)
  if (!capture.persistAllowed) return
  const meta: PersistentWebViewStateMeta = { ...capture, updatedAtMs: Date.now() }
  const db = stores.of(tabId)
  db.run('INSERT INTO tab_page_state (tab_id, state) VALUES (?, ?)', tabId, stateBytes)
  db.run('UPDATE tab SET page_state_meta = ? WHERE id = ?', JSON.stringify(meta), tabId)
}

export function clearPageState(stores: WorkspaceStores, tabId: number): void {
  tabRow(stores, tabId)
  const db = stores.of(tabId)
  db.run('DELETE FROM tab_page_state WHERE tab_id = ?', tabId)
  db.run('UPDATE tab SET page_state_meta = NULL WHERE id = ?', tabId)
}
