/*
 * Carries what is kept of a tab's page to and from the core as named workspace actions, each
 * addressed by a handle made from the tab's id.
 */
import {
  clearTabWebViewState,
  getTabWebViewState,
  persistTabWebViewState,
  tabHandle,
} from '../../../../protocol/workspace/operations.ts'
import type { BrowserWebViewStateSnapshot } from '../../../../protocol/workspace/tabs.ts'
import { runWorkspaceAction } from '../../../core_bridge/workspace/workspace_action.ts'
import { requireNonBlank } from '../../../platform/misuse.ts'

const tabOf = (tabId: string) => tabHandle(requireNonBlank(tabId, 'tabId'))

/**
 * The tab is passed as an argument of its own, so the state carries no second id that could
 * disagree with it.
 */
export type PageState = Omit<BrowserWebViewStateSnapshot, 'tabId' | 'capturedAtMs'>

/** What the core keeps of a tab's page, in memory alone for a private one. */
export const pageStateClient = {
  get: (tabId: string) =>
    runWorkspaceAction('webview_state.get', getTabWebViewState, () => ({ tab: tabOf(tabId) })),

  persist: (tabId: string, state: PageState) =>
    runWorkspaceAction('webview_state.persist', persistTabWebViewState, () => ({
      tab: tabOf(tabId),
      ...state,
    })),

  clear: (tabId: string) =>
    runWorkspaceAction('webview_state.clear', clearTabWebViewState, () => ({ tab: tabOf(tabId) })),
}
