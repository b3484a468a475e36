import type { BrowserTab, BrowserTabNavigationEntry, TabHistoryPlace } from '../../protocol/workspace/tabs.ts'
import {
  type BrowserWindow,
  BrowserWindowType,
  type WorkspaceRecords,
} from '../../protocol/workspace/windows.ts'
import { pageStateMeta } from './page_states.ts'
import {
  type EntryRow,
  entriesOf,
  MissingRowError,
  type TabRow,
  tabRow,
  tabsOf,
  type WindowRow,
} from './rows.ts'
import type { WorkspaceStores } from './stores.ts'
import { thumbnailMeta } from './thumbnails.ts'
import { currentWindowId } from './windows.ts'

/** All windows, with the tabs that have changed since an earlier answer. */
export function readWorkspace(stores: WorkspaceStores, since: number): WorkspaceRecords {
  const windows = readWindows(stores)
  const known = new Set(windows.flatMap(({ tabIds }) => tabIds))
  const changed = stores.changes.since(since)?.filter((id) => known.has(String(id)))
  return {
    revision: stores.changes.latest,
    windows,
    tabs: changed ? changed.map((id) => readTab(stores, id)) : readAllTabs(stores),
    currentWindowId: idText(currentWindowId(stores)),
  }
}

/** All windows, with the tabs of the one in front. When no other has any, nothing more is to be read. */
export function readFront(stores: WorkspaceStores): WorkspaceRecords {
  const windows = readWindows(stores)
  const frontId = currentWindowId(stores)
  const isEverything = windows.every(({ id, tabIds }) => id === String(frontId) || tabIds.length === 0)
  return {
    revision: isEverything ? stores.changes.latest : 0,
    windows,
    tabs: frontId === undefined ? [] : readTabsOf(stores, frontId),
    currentWindowId: idText(frontId),
  }
}

function readTabsOf(stores: WorkspaceStores, windowId: number): BrowserTab[] {
  const sql = `SELECT navigation_entry.* FROM navigation_entry JOIN tab ON tab.id = tab_id
    WHERE window_id = ? ORDER BY navigation_entry.id`
  return tabRecords(tabsOf(stores, windowId), stores.of(windowId).all<EntryRow>(sql, windowId))
}

function readAllTabs(stores: WorkspaceStores): BrowserTab[] {
  return stores.all.flatMap((db) =>
    tabRecords(
      db.all<TabRow>('SELECT * FROM tab'),
      db.all<EntryRow>('SELECT * FROM navigation_entry ORDER BY id'),
    ),
  )
}

/** One query for each table, however many tabs there are. */
function tabRecords(tabs: readonly TabRow[], entries: readonly EntryRow[]): BrowserTab[] {
  const byTab = Map.groupBy(entries, (entry) => entry.tab_id)
  return tabs.map((row) => tabRecord(row, byTab.get(row.id) ?? []))
}

/** In the order in which they were made, the private one last. */
export function readWindows(stores: WorkspaceStores): BrowserWindow[] {
  const rows = stores.all.flatMap((db) => db.all<WindowRow>('SELECT * FROM browser_window ORDER BY id'))
  return rows.map((row, sortIndex) => ({
    id: String(row.id),
    name: row.name,
    type: BrowserWindowType.members.find((type) => type === row.type) ?? 'normal',
    sortIndex,
    settings: { settingText: '', incognito: row.type === 'private', settingFlag: false },
    activeTabId: idText(row.active_tab_id),
    tabIds: tabsOf(stores, row.id).map(({ id }) => String(id)),
  }))
}

export function readWindow(stores: WorkspaceStores, id: number): BrowserWindow {
  const window = readWindows(stores).find((each) => each.id === String(id))
  if (!window) throw new MissingRowError('BrowserWindow', id)
  return window
}

export function readTab(stores: WorkspaceStores, id: number): BrowserTab {
  return tabRecord(tabRow(stores, id), entriesOf(stores, id))
}

export function readHistoryPlace(stores: WorkspaceStores, id: number): TabHistoryPlace {
  const { history_index } = tabRow(stores, id)
  const sql = 'SELECT count(*) AS entryCount FROM navigation_entry WHERE tab_id = ?'
  const { entryCount = 0 } = stores.of(id).get<{ entryCount: number }>(sql, id) ?? {}
  return { entryCount, currentIndex: history_index ?? undefined }
}

function tabRecord(row: TabRow, entries: readonly EntryRow[]): BrowserTab {
  return {
    id: String(row.id),
    createdAtMs: row.created_at_ms,
    lastActiveAtMs: row.last_active_at_ms,
    currentHistoryIndex: row.history_index ?? undefined,
    navigationEntries: entries.map(entryRecord),
    persistentThumbnailMeta: thumbnailMeta(row),
    persistentWebViewStateMeta: pageStateMeta(row),
  }
}

export function entryRecord(row: EntryRow): BrowserTabNavigationEntry {
  return {
    index: row.history_index,
    url: row.url,
    title: row.title ?? undefined,
    visitedAtMs: row.visited_at_ms,
  }
}

function idText(id: number | null | undefined): string | undefined {
  return id === null || id === undefined ? undefined : String(id)
}
