import { BrowserWindow } from '../../../protocol/workspace/windows.ts'

/** One window as screens see it. */
export type WorkspaceWindow = BrowserWindow

/** All windows in their order, and the one in front. */
export interface WorkspaceGraph {
  readonly windows: readonly WorkspaceWindow[]
  readonly currentWindowId?: string | undefined
  /** Why the last load or selection failed. */
  readonly lastError?: unknown
}

export const emptyGraph: WorkspaceGraph = { windows: [] }

export function windowById(graph: WorkspaceGraph, windowId: string | undefined): WorkspaceWindow | undefined {
  return graph.windows.find(({ id }) => id === windowId)
}

export function windowOfTab({ windows }: WorkspaceGraph, tabId: string): WorkspaceWindow | undefined {
  return windows.find(({ tabIds }) => tabIds.includes(tabId))
}

export function currentWindow(graph: WorkspaceGraph): WorkspaceWindow | undefined {
  return windowById(graph, graph.currentWindowId)
}

/** Brings a window to the front, with a tab of its own or, while it is empty, with none. */
export function withSelection(
  graph: WorkspaceGraph,
  windowId: string,
  activeTabId: string | undefined,
): WorkspaceGraph {
  const select = (window: WorkspaceWindow) =>
    window.id === windowId && window.activeTabId !== activeTabId ? { ...window, activeTabId } : window
  return { windows: graph.windows.map(select), currentWindowId: windowId }
}

/**
 * What the person has selected while `loaded` was being read stays selected, where it still exists: a tab also in the
 * window to which it has moved, and an empty window also with a tab that was opened in it.
 */
export function keepSelection(loaded: WorkspaceGraph, shown: WorkspaceGraph): WorkspaceGraph {
  const windows = loaded.windows.map((window) => {
    const known = windowById(shown, window.id)
    return known && accepts(window, known.activeTabId)
      ? { ...window, activeTabId: known.activeTabId }
      : window
  })
  const kept: WorkspaceGraph = { ...loaded, windows }
  const { id, activeTabId } = currentWindow(shown) ?? {}
  const window = activeTabId === undefined ? windowById(kept, id) : windowOfTab(kept, activeTabId)
  return window ? withSelection(kept, window.id, activeTabId ?? window.activeTabId) : kept
}

function accepts({ tabIds }: WorkspaceWindow, activeTabId: string | undefined): boolean {
  return activeTabId === undefined ? tabIds.length === 0 : tabIds.includes(activeTabId)
}

/** An agent works in its own window beside the person, and never comes to the front by itself. */
export function keepAgentsBehind(loaded: WorkspaceGraph, shown: WorkspaceGraph): WorkspaceGraph {
  const wasInFront = currentWindow(shown)
  const isTaken = currentWindow(loaded)?.type === 'agent' && wasInFront && wasInFront.type !== 'agent'
  return isTaken && windowById(loaded, wasInFront.id) ? keepSelection(loaded, shown) : loaded
}

/** Windows that have not changed stay the same objects, so that only screens of the others render anew. */
export function withKnownWindows(graph: WorkspaceGraph, shown: WorkspaceGraph): WorkspaceGraph {
  const windows = graph.windows.map((window) => {
    const known = windowById(shown, window.id)
    return known && BrowserWindow.equal(known, window) ? known : window
  })
  return { ...graph, windows }
}
