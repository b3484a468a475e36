import { type Atom, atom } from 'jotai'
import { onCoreEnded, onCoreMended } from '../../core_bridge/runtime/core_link.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { tabServiceClient } from '../../core_bridge/workspace/tab_service_client.ts'
import { windowServiceClient } from '../../core_bridge/workspace/window_service_client.ts'
import type { WorkspaceGraphSnapshot } from '../../core_bridge/workspace/workspace_graph_client.ts'
import { drawSoon } from '../../platform/draw_soon.ts'
import { noteFirstPage } from '../../platform/first_page.ts'
import { startRecord } from '../../platform/start_record.ts'
import { store } from '../../platform/store.ts'
import { consentProvider } from '../../start/consent.ts'
import { ensureInjectionSnapshot } from '../../userscripts/runtime/refresh_scripts.ts'
import { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { addOpenTab, allOpenTabs, findTab } from '../tabs/open_tabs.ts'
import { type BrowserTabState, pageOf } from '../tabs/tab_state.ts'
import {
  type PreparationOptions,
  type WorkspaceLaunch,
  WorkspaceLaunchPreparer,
} from './launch_preparation.ts'
import {
  currentWindow,
  emptyGraph,
  keepAgentsBehind,
  keepSelection,
  type WorkspaceGraph,
  type WorkspaceWindow,
  windowById,
  withKnownWindows,
  withSelection,
} from './workspace_graph.ts'

/** How the next start begins. */
export const workspaceLaunchProvider = atom<WorkspaceLaunch>(
  store.get(consentProvider) ? 'restore' : 'onboarding',
)
store.sub(consentProvider, () => store.set(workspaceLaunchProvider, 'restore'))

const shownGraph = atom<WorkspaceGraph>(emptyGraph)
export const workspaceGraphProvider = atom((get) => get(shownGraph))

/** The window in front. */
export const activeWindowProvider = atom((get) => currentWindow(get(shownGraph)))
/** The tab in front, unless its window is empty. */
export const activeTabIdProvider = atom((get) => get(activeWindowProvider)?.activeTabId)
export const activeTabProvider = atom((get): BrowserTabState | undefined => {
  const tab = findTab(get(activeTabIdProvider) ?? '')
  return tab && get(tab.stateProvider)
})

const windowProviders = new Map<string, Atom<WorkspaceWindow | undefined>>()
/** None for a window that has closed. */
export function browserWindowProvider(windowId: string): Atom<WorkspaceWindow | undefined> {
  const provider = windowProviders.get(windowId) ?? atom((get) => windowById(get(shownGraph), windowId))
  windowProviders.set(windowId, provider)
  return provider
}

export function shownWorkspace(): WorkspaceGraph {
  return store.get(shownGraph)
}

let preparer = new WorkspaceLaunchPreparer()
let isLaunched = false
/** The browser was started for an address: what was in front before sleeps on, unless nothing comes of that. */
const isAddressAwaited = atom(startRecord.opensAddress === true)
export const isAddressAwaitedProvider = atom((get) => get(isAddressAwaited))
const longestWaitMs = 2000
/** Loads follow each other, so that the newest one stays. */
let lastLoad: Promise<unknown> = Promise.resolve()
/** Selections reach the core in their order. */
let lastFocus: Promise<unknown> = Promise.resolve()
let selectionCount = 0
let selectionsUnderWay = 0

/** Another number means that something was selected since. */
export function latestSelection(): number {
  return selectionCount
}

/**
 * The start of the workspace, also once more after a failure. What an earlier one has left is gone then. Pages need
 * the preferences. Only the window in front is sure to be there afterwards: `restoreWorkspace` brings the others.
 */
export async function launchWorkspace(preferences?: Promise<unknown>): Promise<WorkspaceGraph> {
  isLaunched = false
  await lastLoad
  for (const tab of allOpenTabs()) tab.end()
  store.set(shownGraph, emptyGraph)
  preparer = new WorkspaceLaunchPreparer()
  const launch = store.get(workspaceLaunchProvider)
  // What was in front may be what has ended the window again and again: then it sleeps.
  const isCalm = launch === 'restore' && startRecord.isCalm === true
  const [result] = await Promise.all([
    load(launch, { frontOnly: launch === 'restore' && !isCalm, isCalm }),
    ensureInjectionSnapshot(),
    preferences,
  ])
  isLaunched = result.outcome === 'success'
  wakeActiveTab()
  return shownWorkspace()
}

/** The other windows too, once the first page has had its time. */
export function completeWorkspace(): Promise<OperationResult<void>> {
  // A slow machine may still be about to make its tab.
  if (store.get(isAddressAwaited)) setTimeout(endWaiting, longestWaitMs)
  return restoreWorkspace()
}

/** Reads the workspace anew: after every change, the window shows what the core holds. */
export function restoreWorkspace(): Promise<OperationResult<void>> {
  return load('restore')
}

// Private windows have gone with the core, and so has whatever it was doing; with damaged data, any tab may have.
for (const hear of [onCoreEnded, onCoreMended])
  hear(() => {
    if (isLaunched) void restoreWorkspace()
  })

function load(launch: WorkspaceLaunch, options?: PreparationOptions): Promise<OperationResult<void>> {
  const loading = lastLoad.then(async (): Promise<OperationResult<void>> => {
    const result = await readAndShow(launch, options).catch(
      (error): OperationResult<never> => ({ outcome: 'failure', operation: 'workspace.restore', error }),
    )
    if (result.outcome === 'failure') {
      store.set(shownGraph, { ...shownWorkspace(), lastError: result.error })
    }
    return result
  })
  lastLoad = loading
  return loading
}

async function readAndShow(
  launch: WorkspaceLaunch,
  options?: PreparationOptions,
): Promise<OperationResult<void>> {
  const selectionsBefore = selectionCount
  const isSelecting = selectionsUnderWay > 0
  // What a tab has not stored yet, the answer may lack.
  const stored = allOpenTabs().filter((tab) => !tab.navigation.stored.hasPendingWrites)
  const histories = new Map(stored.map((tab) => [tab.id, tab.state.history]))
  const result = await preparer.prepare(launch, options)
  if (result.outcome !== 'success') return result
  const { currentWindowId, tabsById } = result.value
  const windows = result.value.windows.filter(({ tabIds }) => tabIds.every((id) => tabsById.has(id)))
  const isOvertaken = isSelecting || selectionCount !== selectionsBefore
  const loaded = { windows, currentWindowId: windowById({ windows }, currentWindowId)?.id }
  const graph = (isOvertaken ? keepSelection : keepAgentsBehind)(loaded, shownWorkspace())
  showGraph(graph, result.value, histories)
  return done
}

function showGraph(
  graph: WorkspaceGraph,
  { tabsById }: WorkspaceGraphSnapshot,
  histories: ReadonlyMap<string, BrowserTabState['history']>,
): void {
  const closed = new Set(allOpenTabs().map(({ id }) => id))
  for (const { id: windowId, tabIds, settings } of graph.windows) {
    for (const tabId of tabIds) {
      const record = tabsById.get(tabId)
      if (!record) continue
      closed.delete(tabId)
      const tab = findTab(tabId)
      if (tab) tab.takeRecord(record, windowId, histories.get(tabId))
      else addOpenTab(new BrowserTabRuntime(record, { windowId, isPrivate: settings.incognito }))
    }
  }
  const show = () => {
    store.set(shownGraph, withKnownWindows(graph, shownWorkspace()))
    for (const tabId of closed) findTab(tabId)?.end()
    for (const tab of allOpenTabs()) {
      if (closed.has(tab.state.openerTabId ?? '')) tab.update({ openerTabId: undefined })
    }
  }
  // A new tab is shown once it is in front.
  if (closed.size > 0) drawSoon(show)
  else show()
  if (isLaunched) wakeActiveTab()
}

/**
 * Brings a window to the front with one of its tabs, or with none while it is empty. It is shown at once; should the
 * core refuse, what was there before comes back, unless something else was selected meanwhile.
 */
export async function select(windowId: string, tabId: string | undefined): Promise<OperationResult<void>> {
  const before = shownWorkspace()
  const inFront = currentWindow(before)
  if (inFront?.id === windowId && inFront.activeTabId === tabId) return done
  const count = ++selectionCount
  const tab = findTab(tabId ?? '')
  drawSoon(() => {
    store.set(shownGraph, withSelection(before, windowId, tabId))
    store.set(isAddressAwaited, false)
    // The core notes it too, and tells nobody.
    tab?.update({ tab: { ...tab.state.tab, lastActiveAtMs: Date.now() } })
    wakeActiveTab()
  })
  selectionsUnderWay++
  const focusing = lastFocus.then(() =>
    tabId === undefined ? windowServiceClient.focusWindow(windowId) : tabServiceClient.focusTab(tabId),
  )
  lastFocus = focusing
  const result = await focusing
  selectionsUnderWay--
  if (result.outcome === 'failure') {
    const shown = shownWorkspace()
    const graph = count === selectionCount ? keepSelection(shown, before) : shown
    store.set(shownGraph, { ...graph, lastError: result.error })
    wakeActiveTab()
  }
  return result
}

const done = { outcome: 'success', value: undefined } as const

/** The tab in front has a live page; those of an earlier start get theirs when they are wanted. */
function wakeActiveTab(): void {
  if (!store.get(isAddressAwaited)) wakeTab(store.get(activeTabIdProvider))
}

function endWaiting(): void {
  if (!store.get(isAddressAwaited)) return
  store.set(isAddressAwaited, false)
  wakeActiveTab()
}

export function wakeTab(tabId = ''): void {
  const tab = findTab(tabId)
  if (!tab || pageOf(tab.state) !== 'webView') {
    noteFirstPage()
    return
  }
  // A page that has crashed may do so again: it waits for a reload. What can't be opened at all has none.
  if (tab.state.executionPhase !== 'crashed' && !tab.state.error) tab.openPage()
}
