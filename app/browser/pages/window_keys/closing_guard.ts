import { closingWindow } from '../../../../protocol/host_channels.ts'
import { callHost, serveHost } from '../../../platform/host_channels.ts'
import { logError } from '../../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { activateTab, tabsKept } from '../../workspace/workspace.ts'
import { tabInFront } from './tab_in_front.ts'
import { runWindowCommand } from './window_keys.ts'

/** They may keep the key that closes a tab from us, and the engine takes it for our whole window then. */
const pagesThatMayKeepKeys = new WeakSet<VexlanWebViewController>()
/** So does a list of a page while it is open. A press on the window's button closes it before. */
const pagesWithOpenList = new WeakSet<VexlanWebViewController>()
let mayBeKey = false

addTabPageService(() => ({
  onWebViewCreated(view) {
    view.onPageMessage('listenersErased', () => void pagesThatMayKeepKeys.add(view))
    view.onPageMessage('listOpen', (isOpen) => {
      if (isOpen) pagesWithOpenList.add(view)
      else pagesWithOpenList.delete(view)
    })
  },
  onPageCommitVisible(view) {
    pagesThatMayKeepKeys.delete(view)
    pagesWithOpenList.delete(view)
  },
}))

// Pages take a moment to say whether they hold something unsaved, our own changes to be stored, and the host to find out
// whether it was the person. This event waits for nobody.
addEventListener('beforeunload', (event) => {
  event.preventDefault()
  const page = tabInFront()?.page
  mayBeKey = !!page?.hasKeyboard && (pagesThatMayKeepKeys.has(page) || pagesWithOpenList.has(page))
})

serveHost(closingWindow.onKept, () => {
  closeWindow().catch((error) => logError('window_not_closed', error, 'WindowKeys'))
})

async function closeWindow(): Promise<void> {
  const front = tabInFront()
  // The engine does not say whether a key closes the window or its own button. Where it may be a key, only the tab
  // closes, and the button needs a second press.
  if (mayBeKey) return runWindowCommand('closeTab')
  const tabIds = allOpenTabs().map(({ id }) => id)
  const kept = await tabsKept(tabIds, { comeBack: true })
  if (kept[0] === undefined) return callHost(closingWindow.close)
  // Whoever stays for a page wants to go on there.
  if (!kept.includes(front?.id ?? '')) await activateTab(kept[0])
}
