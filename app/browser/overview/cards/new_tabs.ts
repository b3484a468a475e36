import { store } from '../../../platform/store.ts'
import { workspaceDestinationProvider } from '../../scene/scene.ts'
import { workspaceGraphProvider } from '../../workspace/workspace.ts'

/** Tabs that have come while the overview was shown, and whose cards have yet to arrive. */
const newTabs = new Set<string>()
let known: ReadonlySet<string> = new Set()

store.sub(workspaceGraphProvider, () => {
  const tabIds = new Set(store.get(workspaceGraphProvider).windows.flatMap((window) => window.tabIds))
  const isWatched = known.size > 0 && store.get(workspaceDestinationProvider) === 'overview'
  if (isWatched) for (const tabId of tabIds) if (!known.has(tabId)) newTabs.add(tabId)
  for (const tabId of newTabs) if (!tabIds.has(tabId)) newTabs.delete(tabId)
  known = tabIds
})

export function isNewTab(tabId: string): boolean {
  return newTabs.has(tabId)
}

/** Its card has arrived, and does so only once. */
export function forgetNewTab(tabId: string): void {
  newTabs.delete(tabId)
}
