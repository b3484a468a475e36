import { CircleAlert } from 'lucide-react'
import type { CreateWindowAction } from '../../../protocol/web_view/web_view.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { isExtensionLink, isSupportedLinkUrl } from '../../platform/link_checks.ts'
import { store } from '../../platform/store.ts'
import type { WindowManner } from '../../webview/new_windows.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { resolveInternalPage } from '../tabs/internal_pages.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { tabPageAnswers } from '../tabs/page_services.ts'
import { newTabFailureText } from './new_tab_failure.ts'
import { sayWindowRefused } from './refused_windows.ts'
import { activateTab, closeTabAtOnce, createTab } from './tab_commands.ts'
import { activeTabIdProvider } from './workspace_state.ts'

/** Windows that pages open and close are tabs. */
tabPageAnswers.add('pageWindows', (tab) => ({
  onCreateWindow: (_, action, manner) => openWindowOfPage(tab, action, manner),
  // A page that closes itself knows what it holds.
  onCloseWindow: () => void closeTabAtOnce(tab.id),
}))

/** Answers whether there is a tab for the window. */
async function openWindowOfPage(
  opener: BrowserTabRuntime,
  action: CreateWindowAction,
  manner: WindowManner,
): Promise<boolean> {
  const address = action.request.url ?? 'about:blank'
  if (!action.hasGesture || isExtensionLink(address)) {
    sayWindowRefused(opener, address)
    return false
  }
  const tab = await openBehindPage(opener, action, manner)
  if (tab && manner.disposition !== 'new_background_tab' && isStillAt(opener)) void activateTab(tab.id)
  return tab !== undefined
}

/** A page may take its time. Whoever has gone on to something else, and types there, is not called away from it. */
function isStillAt(opener: BrowserTabRuntime): boolean {
  const front = findTab(store.get(activeTabIdProvider) ?? '')
  return front === opener || front?.state.openerTabId === opener.id
}

/** The tab for the window that a page has opened, behind it. None when there can't be one. */
export async function openBehindPage(
  opener: BrowserTabRuntime,
  { request, windowId }: CreateWindowAction,
  { hasOpener }: WindowManner,
): Promise<BrowserTabRuntime | undefined> {
  const address = request.url ?? 'about:blank'
  // The engine loads it, whatever it is. Only the address of a web page is one to come back to, and none that the
  // opener could put over something of its own.
  const isWebPage = isSupportedLinkUrl(address) && resolveInternalPage(address) === 'webView'
  const url = isWebPage && !hasOpener ? address : undefined
  const created = await createTab({ windowId: opener.state.windowId, url, openerTabId: opener.id })
  const tab = created.outcome === 'success' ? findTab(created.value) : undefined
  if (created.outcome === 'failure') showBrowserToast(CircleAlert, newTabFailureText())
  tab?.openWindowOfPage(windowId, url ?? 'about:blank')
  return tab
}
