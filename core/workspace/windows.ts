import type { BrowserWindowType } from '../../protocol/workspace/windows.ts'
import { tabRow, windowRow } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'

/** The window in front: the one that was focused last. */
export function currentWindowId(stores: WorkspaceStores): number | undefined {
  return lastFocused(stores)?.id
}

function lastFocused(stores: WorkspaceStores): { id: number; focus_order: number } | undefined {
  const candidates = stores.all.flatMap((db) =>
    db.all<{ id: number; focus_order: number }>(
      'SELECT id, focus_order FROM browser_window WHERE focus_order > 0 ORDER BY focus_order DESC LIMIT 1',
    ),
  )
  return candidates.sort((a, b) => b.focus_order - a.focus_order)[0]
}

interface NewWindow {
  readonly type?: BrowserWindowType
  readonly name?: string | undefined
  readonly focus?: boolean
}

export function createWindow(
  stores: WorkspaceStores,
  { type = 'normal', name = '', focus = false }: NewWindow,
): number {
  const db = type === 'private' ? stores.private : stores.ordinary
  const { lastInsertRowid: id } = db.run('INSERT INTO browser_window (type, name) VALUES (?, ?)', type, name)
  if (focus) focusWindow(stores, id)
  return id
}

export function privateWindowId(stores: WorkspaceStores): number {
  const known = stores.private.get<{ id: number }>('SELECT id FROM browser_window')
  return known?.id ?? createWindow(stores, { type: 'private' })
}

export function renameWindow(stores: WorkspaceStores, id: number, name: string): void {
  windowRow(stores, id)
  stores.of(id).run('UPDATE browser_window SET name = ? WHERE id = ?', name, id)
}

export function focusWindow(stores: WorkspaceStores, id: number): void {
  const { active_tab_id } = windowRow(stores, id)
  const front = lastFocused(stores)?.focus_order ?? 0
  const db = stores.of(id)
  db.run('UPDATE browser_window SET focus_order = ? WHERE id = ?', front + 1, id)
  db.run('UPDATE tab SET last_active_at_ms = ? WHERE id = ?', Date.now(), active_tab_id)
}

export function focusTab(stores: WorkspaceStores, id: number): void {
  const { window_id } = tabRow(stores, id)
  stores.of(id).run('UPDATE browser_window SET active_tab_id = ? WHERE id = ?', id, window_id)
  focusWindow(stores, window_id)
}

/** The ordinary window that was last in front takes over: never an agent's, never the private one. */
export function closeWindow(stores: WorkspaceStores, id: number): void {
  windowRow(stores, id)
  const wasInFront = currentWindowId(stores) === id
  stores.of(id).run('DELETE FROM browser_window WHERE id = ?', id)
  const next = nextInFront(stores)
  if (wasInFront && next !== undefined) focusWindow(stores, next)
}

/** One with tabs, if there is any. */
function nextInFront(stores: WorkspaceStores): number | undefined {
  return stores.ordinary.get<{ id: number }>(
    `SELECT id FROM browser_window WHERE type = 'normal'
      ORDER BY active_tab_id IS NULL, name <> '', focus_order DESC, id LIMIT 1`,
  )?.id
}

/**
 * Those of the given windows, or else of all, that nobody misses: ordinary ones without tabs. Somebody may want to fill
 * one with a name again, and one window stays in any case.
 */
export function removeEmptyWindows(stores: WorkspaceStores, ids?: readonly number[]): void {
  const kept = nextInFront(stores)
  const empty = stores.ordinary.all<{ id: number }>(
    `SELECT id FROM browser_window WHERE type = 'normal' AND name = ''
      AND NOT EXISTS (SELECT 1 FROM tab WHERE window_id = browser_window.id)`,
  )
  for (const { id } of empty) if (id !== kept && (ids?.includes(id) ?? true)) closeWindow(stores, id)
}
