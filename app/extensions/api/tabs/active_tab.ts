import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../../browser/tabs/tab_state.ts'
import type { WorkspaceWindow } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { installedExtensionsProvider } from '../../installed/installed_extensions.ts'
import { sidePanelForProvider } from '../action/action_state.ts'

/**
 * The tab in front of a window, as the extension sees it. Its side panel fills a tab here, and still asks for the page
 * that it was opened for: the one that the person has had in front last.
 */
export function activeTabFor(extensionId: string, window: WorkspaceWindow): string | undefined {
  const { activeTabId, tabIds } = window
  const front = findTab(activeTabId ?? '')
  if (!front || !isSidePanel(extensionId, front)) return activeTabId
  const others = tabIds.flatMap((id) => findTab(id) ?? []).filter((tab) => !isSidePanel(extensionId, tab))
  const lastActive = ({ state }: BrowserTabRuntime) => state.tab.lastActiveAtMs
  return others.toSorted((one, other) => lastActive(other) - lastActive(one))[0]?.id ?? activeTabId
}

function isSidePanel(extensionId: string, tab: BrowserTabRuntime): boolean {
  const url = URL.parse(shownUrl(tab.state))
  if (url?.protocol !== 'chrome-extension:' || url.host !== extensionId) return false
  const extension = store.get(installedExtensionsProvider)?.find(({ id }) => id === extensionId)
  const path = extension && store.get(sidePanelForProvider)(extension, tab.id).path
  return !!path && new URL(path, `chrome-extension://${extensionId}/`).pathname === url.pathname
}
