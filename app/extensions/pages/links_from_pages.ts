import { Puzzle } from 'lucide-react'
import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { tabPageAnswers } from '../../browser/tabs/page_services.ts'
import { openTab } from '../../browser/workspace/workspace.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { pair } from '../../l10n/l10n.ts'
import { callHost } from '../../platform/host_channels.ts'

const isOfExtension = (url: string | undefined) => /^chrome-extension:/i.test(url ?? '')
/** There is one notice for however many a page tries. */
let removeNotice = () => {}

/** A web page leads to a page of an extension by the address that this has in the store's browsers. */
tabPageAnswers.add('extensionPages', (tab) => ({
  shouldOverrideUrlLoading(view, { request: { url = '' }, isForMainFrame }) {
    if (!isOfExtension(url)) return undefined
    if (isForMainFrame) void lead(tab, view.getUrl(), url, () => tab.navigation.showOwnPage(url))
    return 'CANCEL'
  },
  onCreateWindow(view, { request: { url = '' }, hasGesture }) {
    if (!isOfExtension(url) || !hasGesture) return undefined
    const { windowId } = tab.state
    void lead(tab, view.getUrl(), url, () => openTab({ windowId, url, focus: true, openerTabId: tab.id }))
    return false
  },
}))

/** Only to what the extension opens to that page, whose name nobody can take: it is the engine's. */
async function lead(
  tab: BrowserTabRuntime,
  page: string | undefined,
  url: string,
  go: () => unknown,
): Promise<void> {
  const isWanted = tab.navigation.sameWish()
  const isOpened = await callHost(extensionRuntime.isOpened, {
    url,
    page: page ?? '',
    isPrivate: tab.isPrivate,
  })
  if (!isWanted()) return
  if (isOpened) go()
  else if (tab.isPageShown) {
    removeNotice()
    removeNotice = showBrowserToast(
      Puzzle,
      pair('已阻止此页面打开扩展的页面', 'This page was blocked from opening a page of an extension'),
    )
  }
}
