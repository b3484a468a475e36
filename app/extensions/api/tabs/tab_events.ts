import type { Atom } from 'jotai'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { type BrowserTabState, displayText, shownUrl } from '../../../browser/tabs/tab_state.ts'
import { type WorkspaceGraph, workspaceGraphProvider } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { tellExtensions } from '../tell_extensions.ts'
import { tabNumbers, windowNumbers } from './numbers.ts'
import { mayKnow, mayReadAddress, tabFor } from './tab_record.ts'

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
    if (!watched.has(id)) watch(id)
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
    tellExtensions('tabs.onActivated', (listener) => (tabFor(listener, tabId) ? [active] : undefined))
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

function watch(id: string): void {
  const tab = findTab(id)
  if (!tab) return
  const provider: Atom<BrowserTabState> = tab.stateProvider
  let shown = seenOf(store.get(provider))
  const stop = store.sub(provider, () => {
    const now = seenOf(store.get(provider))
    const changed = Object.entries(now).filter(([key, value]) => shown[key as keyof typeof now] !== value)
    shown = now
    if (changed.length === 0) return
    tellExtensions('tabs.onUpdated', (listener) => {
      if (!mayKnow(listener, tab)) return undefined
      const mayRead = mayReadAddress(listener, now.url)
      const told = changed.filter(([key]) => mayRead || (key !== 'url' && key !== 'title'))
      const record = tabFor(listener, id)
      return record && told.length > 0 ? [record.id, Object.fromEntries(told), record] : undefined
    })
  })
  watched.set(id, stop)
}

function seenOf(state: BrowserTabState) {
  return {
    status: state.isLoading ? 'loading' : 'complete',
    url: shownUrl(state),
    title: displayText(state),
    pinned: state.pinned,
    discarded: state.executionPhase === 'sleeping',
    autoDiscardable: state.autoDiscardable,
  }
}
