import { holdPage } from '../../../browser/pages/lifecycle/page_lifecycle.ts'
import { letTabsKeepTheirPages } from '../../../browser/tabs/browser_tab.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { workspaceGraphProvider } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { agentWorkspaceControllerProvider, isTabUnderAgentControl } from './agent_workspace.ts'

const held = new Map<string, () => void>()

/** A page in which an assistant works runs on behind others. */
function follow(): void {
  const { claims } = store.get(agentWorkspaceControllerProvider)
  for (const [tabId, letGo] of held) {
    if (claims.has(tabId) && findTab(tabId)) continue
    held.delete(tabId)
    letGo()
  }
  for (const tabId of claims.keys()) {
    const tab = findTab(tabId)
    if (tab && !held.has(tabId)) held.set(tabId, holdPage(tab, 'page-operation'))
  }
}
store.sub(agentWorkspaceControllerProvider, follow)
// Its claim may come before the window knows a tab.
store.sub(workspaceGraphProvider, follow)
letTabsKeepTheirPages(isTabUnderAgentControl)
