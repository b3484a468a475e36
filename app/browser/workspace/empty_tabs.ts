import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { closeTabAtOnce } from './tab_commands.ts'

/** A tab that was opened for a file has no page to show. */
export function leaveEmptyTab({ id, state }: BrowserTabRuntime, page: VexlanWebViewController): void {
  const hasPage = /^(?!about:blank$)./.test(page.getUrl() ?? '')
  if (!hasPage && state.openerTabId !== undefined && findTab(state.openerTabId)) void closeTabAtOnce(id)
}
