import { BrowserError } from '../../protocol/errors.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { fail } from '../runtime/answers.ts'
import type { WorkspaceStores } from './stores.ts'

export interface WindowRow {
  readonly id: number
  readonly type: string
  readonly name: string
  readonly focus_order: number
  readonly active_tab_id: number | null
}

export interface TabRow {
  readonly id: number
  readonly window_id: number
  readonly position: number
  readonly opener_id: number | null
  readonly created_at_ms: number
  readonly last_active_at_ms: number
  readonly history_index: number | null
  readonly thumbnail_at_ms: number | null
  readonly page_state_meta: string | null
}

export interface EntryRow {
  readonly id: number
  readonly tab_id: number
  readonly history_index: number
  readonly url: string
  readonly title: string | null
  readonly visited_at_ms: number
  readonly visit_id: number | null
}

/** It was there when the window learned of it: a tab that was closed meanwhile, mostly. */
export class MissingRowError extends Error {
  readonly entity: string
  readonly id: string

  constructor(entity: string, id: number | string) {
    super(`there is no ${entity} ${id}`)
    this.name = 'MissingRowError'
    this.entity = entity
    this.id = String(id)
  }
}

export function windowRow(stores: WorkspaceStores, id: number): WindowRow {
  const row = stores.of(id).get<WindowRow>('SELECT * FROM browser_window WHERE id = ?', id)
  if (!row) throw new MissingRowError('BrowserWindow', id)
  return row
}

export function tabRow(stores: WorkspaceStores, id: number): TabRow {
  const row = stores.of(id).get<TabRow>('SELECT * FROM tab WHERE id = ?', id)
  if (!row) throw new MissingRowError('BrowserTab', id)
  return row
}

export function entryRow(stores: WorkspaceStores, tabId: number, index: number): EntryRow {
  const sql = 'SELECT * FROM navigation_entry WHERE tab_id = ? AND history_index = ?'
  const row = stores.of(tabId).get<EntryRow>(sql, tabId, index)
  if (row) return row
  // Whoever closed the tab has closed its entries with it.
  tabRow(stores, tabId)
  throw new MissingRowError('BrowserTabNavigationEntry', `${index} of tab ${tabId}`)
}

export function entriesOf(stores: WorkspaceStores, tabId: number): EntryRow[] {
  const sql = 'SELECT * FROM navigation_entry WHERE tab_id = ? ORDER BY history_index'
  return stores.of(tabId).all<EntryRow>(sql, tabId)
}

/** In the order in which the window shows them. */
export function tabsOf(stores: WorkspaceStores, windowId: number): TabRow[] {
  return stores.of(windowId).all<TabRow>('SELECT * FROM tab WHERE window_id = ? ORDER BY position', windowId)
}

/** The row that the window means by an id. */
export function rowId(id: string): number {
  if (!/^\d{1,15}$/.test(id)) fail(BrowserError, BrowserError.of.invalidId({ field0: id }))
  return Number(id)
}

/** A handle is its row's number: nothing is held for it. */
export function handleOf<const N extends string>(type: N, id: number | string): Handle<N> {
  return new Handle(type, BigInt(id))
}

export const rowOf = ({ pointer }: Handle) => Number(pointer)
