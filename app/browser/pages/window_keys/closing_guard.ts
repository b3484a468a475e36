import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { tabInFront } from './tab_in_front.ts'

/** They may keep the key that closes a tab from us, and the engine takes it for our whole window then. */
const pagesThatMayKeepKeys = new WeakSet<VexlanWebViewController>()

addTabPageService(() => ({
  onWebViewCreated(view) {
    view.onPageMessage('listenersErased', () => void pagesThatMayKeepKeys.add(view))
  },
  onPageCommitVisible: (view) => void pagesThatMayKeepKeys.delete(view),
}))

// The engine does not say whether a key closes the window or its own button. Where it may be a key, the host closes only
// the tab, and the button needs a second press.
addEventListener('beforeunload', (event) => {
  const page = tabInFront()?.page
  if (page?.hasKeyboard && pagesThatMayKeepKeys.has(page)) event.preventDefault()
})
