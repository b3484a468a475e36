import { isWebScheme } from '../../../platform/link_checks.ts'
import { askForProgram } from '../../pages/external_programs/external_programs.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { shownUrl } from '../../tabs/tab_state.ts'
import { openTab } from '../../workspace/workspace.ts'

/** A link in a document leads as far as one in a web page, and no further. */
export function openPdfLink(
  tab: BrowserTabRuntime,
  { link, inNewTab }: { readonly link: string; readonly inNewTab: boolean },
): void {
  const referrer = shownUrl(tab.state)
  const url = URL.parse(link, referrer)
  if (!url) return
  if (!isWebScheme(url.protocol.slice(0, -1))) {
    if (url.protocol !== 'vexlan:') void askForProgram(tab, url.href)
  } else if (inNewTab) {
    void openTab({ windowId: tab.state.windowId, url: url.href, focus: false, openerTabId: tab.id })
  } else {
    tab.navigation.load({ url: url.href, referrer })
  }
}
