import { rowId, tabRow, tabsOf, windowRow } from './rows.ts'
import { nameOfPage, readShownPage } from './shown_page.ts'
import { isPrivate, type WorkspaceStores } from './stores.ts'
import { closeTab, createTab, moveTabs as place } from './tabs.ts'
import {
  closeWindow,
  createWindow,
  currentWindowId,
  focusTab,
  removeEmptyWindows,
  renameWindow,
} from './windows.ts'

/** `window`: a number, or the name of a window that an earlier change has made. */
export type TabChange =
  | {
      readonly do: 'open'
      readonly url: string
      readonly window?: string | undefined
      readonly isShown: boolean
    }
  | { readonly do: 'close' | 'focus'; readonly tab: string }
  | { readonly do: 'move'; readonly tab: string; readonly window: string }
  | { readonly do: 'createWindow'; readonly name: string }
  | { readonly do: 'renameWindow'; readonly window: string; readonly name: string }
  | { readonly do: 'closeWindow'; readonly window: string }

export interface AppliedTabChange {
  readonly change: TabChange
  /** Of the tab or the window. */
  readonly name: string
  readonly tabId?: string
  /** Names of windows. */
  readonly from?: string
  readonly to?: string
  /** The answer for the assistant, with the numbers of new tabs and windows. */
  readonly told: string
}

/** The tabs that these changes would close. */
export function tabsThatGo(stores: WorkspaceStores, changes: readonly TabChange[]): string[] {
  const going = changes.flatMap((change) => {
    if (change.do === 'close') return [ordinaryTab(stores, change.tab)]
    if (change.do !== 'closeWindow' || !/^\d+$/.test(change.window)) return []
    return tabsOf(stores, ordinaryWindow(stores, change.window)).map(({ id }) => id)
  })
  return [...new Set(going)].map(String)
}

/** All of them or, when one can't be done, none. */
export function applyTabChanges(
  stores: WorkspaceStores,
  changes: readonly TabChange[],
  { bringsToFront }: { readonly bringsToFront: boolean },
): AppliedTabChange[] {
  const made = new Map<string, number>()
  const left: number[] = []
  const windowOf = (name: string) => made.get(name) ?? ordinaryWindow(stores, name)
  const nameOfWindow = (id: number) => windowRow(stores, id).name
  const nameOfTab = (id: number) => nameOfPage(readShownPage(stores, String(id)))
  const apply = (change: TabChange): AppliedTabChange => {
    switch (change.do) {
      case 'open': {
        const window = change.window === undefined ? frontWindow(stores) : windowOf(change.window)
        const id = createTab(stores, window, { url: change.url })
        if (change.isShown && bringsToFront) focusTab(stores, id)
        return { change, name: change.url, tabId: String(id), told: `Opened tab ${id}` }
      }
      case 'close': {
        const id = ordinaryTab(stores, change.tab)
        const name = nameOfTab(id)
        left.push(tabRow(stores, id).window_id)
        closeTab(stores, id)
        return { change, name, told: `Closed tab ${id}` }
      }
      case 'focus': {
        const id = ordinaryTab(stores, change.tab)
        if (bringsToFront) focusTab(stores, id)
        const told = bringsToFront ? `Tab ${id} is in front` : `The person is asked whether to see tab ${id}`
        return { change, name: nameOfTab(id), tabId: String(id), told }
      }
      case 'move': {
        const id = ordinaryTab(stores, change.tab)
        const { window_id: oldWindowId } = tabRow(stores, id)
        const from = nameOfWindow(oldWindowId)
        left.push(oldWindowId)
        const windowId = windowOf(change.window)
        const isInFront =
          currentWindowId(stores) === oldWindowId && windowRow(stores, oldWindowId).active_tab_id === id
        place(stores, [id], { windowId })
        // Else another page would come forward, and get what the person is typing.
        if (isInFront) focusTab(stores, id)
        return { change, name: nameOfTab(id), from, to: nameOfWindow(windowId), told: `Moved tab ${id}` }
      }
      case 'createWindow': {
        const id = createWindow(stores, { name: change.name })
        made.set(change.name, id)
        return { change, name: change.name, told: `Made window ${id}` }
      }
      case 'renameWindow': {
        const id = windowOf(change.window)
        const from = nameOfWindow(id)
        renameWindow(stores, id, change.name)
        return { change, name: change.name, from, to: change.name, told: `Renamed window ${id}` }
      }
      case 'closeWindow': {
        const id = windowOf(change.window)
        const name = nameOfWindow(id)
        closeWindow(stores, id)
        return { change, name, told: `Closed window ${id}` }
      }
    }
  }
  return stores.transaction(() => {
    const applied = changes.map(apply)
    removeEmptyWindows(stores, left)
    return applied
  })
}

/** The private ones are not there for anybody but the person. */
function ordinaryTab(stores: WorkspaceStores, tab: string): number {
  const id = rowId(tab)
  if (isPrivate(id)) throw new Error(`there is no tab ${tab}`)
  return tabRow(stores, id).id
}

function ordinaryWindow(stores: WorkspaceStores, window: string): number {
  const id = /^\d{1,15}$/.test(window) ? Number(window) : Number.NaN
  if (Number.isNaN(id) || isPrivate(id)) throw new Error(`there is no window ${window}`)
  return windowRow(stores, id).id
}

function frontWindow(stores: WorkspaceStores): number {
  const front = currentWindowId(stores)
  if (front !== undefined && !isPrivate(front) && windowRow(stores, front).type === 'normal') return front
  const sql = "SELECT id FROM browser_window WHERE type = 'normal' ORDER BY focus_order DESC, id LIMIT 1"
  return stores.ordinary.get<{ id: number }>(sql)?.id ?? createWindow(stores, {})
}
