import { findTab } from '../../../browser/tabs/open_tabs.ts'
import {
  type BrowserTabState,
  displayText,
  isAsleep,
  pageOf,
  shownUrl,
} from '../../../browser/tabs/tab_state.ts'
import { type WorkspaceGraph, workspaceGraphProvider } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { tellExtensions } from '../tell_extensions.ts'
import { tabNumbers, windowNumbers } from './numbers.ts'
import { type TabRecord, tabFor } from './tab_record.ts'

interface Place {
  readonly windowId: string
  readonly index: number
  readonly isPrivate: boolean
}

let places: ReadonlyMap<string, Place> = new Map()
let front: ReadonlyMap<string, string | undefined> = new Map()
const watched = new Map<string, () => void>()

/** Tells extensions what happens to the person's tabs, from now on. */
export function followTabs(): () => void {
  takeGraph(store.get(workspaceGraphProvider), { isQuiet: true })
  const stop = store.sub(workspaceGraphProvider, () => takeGraph(store.get(workspaceGraphProvider), {}))
  return () => {
    stop()
    for (const unwatch of watched.values()) unwatch()
    watched.clear()
  }
}

function takeGraph({ windows }: WorkspaceGraph, { isQuiet = false }: { readonly isQuiet?: boolean }): void {
  const before = places
  const frontBefore = front
  places = new Map(
    windows.flatMap(({ id: windowId, tabIds, type }) =>
      tabIds.map((id, index) => [id, { windowId, index, isPrivate: type === 'private' }] as const),
    ),
  )
  front = new Map(windows.map(({ id, activeTabId }) => [id, activeTabId]))
  for (const [id] of before) if (!places.has(id)) end(id, before.get(id) as Place, windows)
  for (const [id, place] of places) {
    if (!watched.has(id)) watch(id, { isNew: !isQuiet })
    const old = before.get(id)
    if (isQuiet) continue
    if (!old) tellExtensions('tabs.onCreated', (listener) => optionalList(tabFor(listener, id)))
    else if (old.windowId === place.windowId && old.index !== place.index && hasMoved(id, before)) {
      const moved = { windowId: windowNumbers.of(place.windowId), fromIndex: old.index, toIndex: place.index }
      tellExtensions('tabs.onMoved', (listener) =>
        place.isPrivate && !listener.isAllowedInPrivate ? undefined : [tabNumbers.of(id), moved],
      )
    }
  }
  if (isQuiet) return
  for (const [windowId, tabId] of front) {
    if (tabId === undefined || frontBefore.get(windowId) === tabId) continue
    const active = { tabId: tabNumbers.of(tabId), windowId: windowNumbers.of(windowId) }
    tellExtensions('tabs.onActivated', (listener) => (tabFor(listener, tabId)?.active ? [active] : undefined))
  }
}

const optionalList = (value: unknown) => (value === undefined ? undefined : [value])

/** One that only makes room for others has not moved. */
function hasMoved(id: string, before: ReadonlyMap<string, Place>): boolean {
  const { windowId } = places.get(id) as Place
  const orderIn = (some: ReadonlyMap<string, Place>, others: ReadonlyMap<string, Place>) =>
    [...some].filter(([each, place]) => place.windowId === windowId && others.has(each)).map(([each]) => each)
  return orderIn(before, places).indexOf(id) !== orderIn(places, before).indexOf(id)
}

function end(id: string, { windowId, isPrivate }: Place, windows: WorkspaceGraph['windows']): void {
  watched.get(id)?.()
  watched.delete(id)
  const isWindowClosing = !windows.some((window) => window.id === windowId)
  const removed = { windowId: windowNumbers.of(windowId), isWindowClosing }
  tellExtensions('tabs.onRemoved', (listener) =>
    isPrivate && !listener.isAllowedInPrivate ? undefined : [tabNumbers.of(id), removed],
  )
}

/**
 * As other browsers tell it: each new page begins with "loading" and its address and ends with "complete", also one that
 * a page has made of itself.
 */
function watch(id: string, { isNew }: { readonly isNew: boolean }): void {
  const tab = findTab(id)
  if (!tab) return
  let seen = seenOf(tab.state)
  let hadArrived = tab.navigation.hasArrived
  let wasLoading = false
  let isFirstPage = isNew
  let isLoadingTold = false
  let isDue = false

  const tell = (names: readonly string[], status?: TabRecord['status']) =>
    tellExtensions('tabs.onUpdated', (listener) => {
      const known = tabFor(listener, id)
      if (!known) return undefined
      const record = { ...known, ...(status && { status }) }
      const told = Object.entries(record).filter(([name]) => names.includes(name))
      return told.length > 0 ? [record.id, Object.fromEntries(told), record] : undefined
    })

  const follow = () => {
    isDue = false
    const { state, navigation } = tab
    const { hasArrived } = navigation
    const { url, title } = seen
    // Who hears of a page wants to work in it, and until it has come the one before is there.
    const now = { ...seenOf(state), ...(!hasArrived && { url, title }) }
    const changed = Object.entries(now).flatMap(([name, value]) =>
      value === seen[name as keyof typeof now] ? [] : [name],
    )
    // A page of an extension is there as soon as it is wanted, and then loads.
    const hasBegun = !hadArrived || (!wasLoading && pageOf(state) === 'extension')
    const isNewPage = now.url !== url || (hasArrived && hasBegun && state.isLoading)
    seen = now
    hadArrived = hasArrived
    wasLoading = state.isLoading
    if (isNewPage) tell(['status', ...(isFirstPage ? ['url'] : []), ...changed], 'loading')
    else if (changed.length > 0) tell(changed)
    isLoadingTold ||= isNewPage
    isFirstPage &&= !isNewPage
    if (!isLoadingTold || !hasArrived || state.isLoading) return
    isLoadingTold = false
    tell(['status'], 'complete')
  }

  const stop = store.sub(tab.stateProvider, () => {
    // What changes in one go is told in one.
    if (!isDue) queueMicrotask(follow)
    isDue = true
  })
  watched.set(id, stop)
}

/** What extensions see of a tab, under the names that they know. */
function seenOf(state: BrowserTabState) {
  return {
    url: shownUrl(state),
    title: displayText(state),
    favIconUrl: state.faviconUrl,
    pinned: state.pinned,
    audible: state.isAudible === true,
    mutedInfo: state.mutedBy,
    discarded: isAsleep(state),
    autoDiscardable: state.autoDiscardable,
  }
}
