import './page_tools_window.tsx'
import { actOnAgentPage } from '../app/ai/agent/pages/act_on_page.ts'
import { viewAgentPage } from '../app/ai/agent/pages/look_at_page.ts'
import { pictureOfAgentPage } from '../app/ai/agent/pages/picture_of_page.ts'
import { evaluateInAgentPage } from '../app/ai/agent/pages/read_page_by_script.ts'
import { findTab } from '../app/browser/tabs/open_tabs.ts'
import { effectiveUrl } from '../app/browser/tabs/tab_state.ts'
import * as workspace from '../app/browser/workspace/workspace.ts'
import { store } from '../app/platform/store.ts'
import { hasOwnFormEdits } from '../app/userscripts/runtime/form_edits.ts'
import type {
  AgentPageActResult,
  AgentPageStep,
  AgentPageView,
  AgentPageViewWish,
} from '../protocol/agent_pages.ts'

/** What an assistant does with pages, without the assistant. */
const testAgent = {
  /** Behind the tab in front. */
  async open(url: string, sites: readonly string[]): Promise<{ tabId: string; view: AgentPageView }> {
    const { windows } = store.get(workspace.workspaceGraphProvider)
    const created = await workspace.createTab({ windowId: windows[0]?.id ?? '' })
    if (created.outcome !== 'success') throw new Error('no tab')
    const tabId = created.value
    const { view } = await this.act(tabId, [{ kind: 'open', url }], sites)
    return { tabId, view }
  },
  evaluate: (tabId: string, code: string) => evaluateInAgentPage({ tabId, code }),
  picture: (tabId: string) => pictureOfAgentPage({ tabId }),
  holdsTextOfPerson: (tabId: string) => {
    const page = findTab(tabId)?.page
    return page !== undefined && hasOwnFormEdits(page)
  },
  addressInFront: () => {
    const state = store.get(workspace.activeTabProvider)
    return state && effectiveUrl(state)
  },
  leaveFront: (url: string) => {
    findTab(store.get(workspace.activeTabIdProvider) ?? '')?.navigation.load({ url })
  },
  async bringForward(tabId: string): Promise<void> {
    await workspace.activateTab(tabId)
    while (!findTab(tabId)?.isPageShown) await new Promise((resolve) => setTimeout(resolve, 10))
  },
  view: (wish: AgentPageViewWish) => viewAgentPage(wish),
  act: (
    tabId: string,
    steps: readonly AgentPageStep[],
    sites: readonly string[],
  ): Promise<AgentPageActResult> => actOnAgentPage({ tabId, steps, sites }, new AbortController().signal),
}
export type TestAgent = typeof testAgent
Object.assign(globalThis, { testAgent })
