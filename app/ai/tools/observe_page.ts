import type { PageText } from '../../../protocol/window_tools.ts'
import { extractActivePageText } from '../../browser/reader/active_page_text.ts'
import { findTab } from '../../browser/tabs/open_tabs.ts'
import { displayText, effectiveUrl, pageOf } from '../../browser/tabs/tab_state.ts'
import { activeTabProvider } from '../../browser/workspace/workspace.ts'
import { store } from '../../platform/store.ts'
import { cutText, readPageText } from './page_text.ts'

/** What the tab in front shows. Nothing of a private one ever leaves the window. */
export async function observePage(): Promise<PageText> {
  const state = store.get(activeTabProvider)
  const tab = state && findTab(state.tab.id)
  if (!state || !tab) throw new Error('there is no page in front')
  if (tab.isPrivate) throw new Error('the page in front is private: nothing of it may be read')
  if (pageOf(state) === 'webView' && tab.page && state.error === undefined) return readPageText(tab.page)
  const known = { url: effectiveUrl(state), title: displayText(state) }
  return cutText({ ...known, ...(await extractActivePageText()) })
}
