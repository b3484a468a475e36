import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { closeTabAtOnce } from './tab_commands.ts'

/** A tab that was opened for a file has no page to show. Answers where the person is then. */
export function leaveEmptyTab(tab: BrowserTabRuntime, page: VexlanWebViewController): BrowserTabRuntime {
  const hasPage = /^(?!about:blank$)./.test(page.getUrl() ?? '')
  const opener = hasPage ? undefined : findTab(tab.state.openerTabId ?? '')
  if (opener) void closeTabAtOnce(tab.id)
  return opener ?? tab
}
