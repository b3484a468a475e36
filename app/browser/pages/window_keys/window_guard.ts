import { windowKeys } from '../../../../protocol/host_channels.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { store } from '../../../platform/store.ts'
import { logError } from '../../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { runWindowCommand } from './window_keys.ts'

/** What is left to do when a page has kept a key from us, and the engine has taken it for our whole window. */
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
  const page = findTab(store.get(activeTabIdProvider) ?? '')?.page
  if (page?.hasKeyboard && pagesThatMayKeepKeys.has(page)) event.preventDefault()
})

/** Also when the window comes to another display; the host knows which it was. */
function watchScale(): void {
  const resolution = matchMedia(`(resolution: ${devicePixelRatio}dppx)`)
  resolution.addEventListener('change', () => void takeBackScale().finally(watchScale), { once: true })
}

async function takeBackScale(): Promise<void> {
  try {
    const scale = await callHost(windowKeys.unscale)
    if (scale !== 1) runWindowCommand(scale > 1 ? 'zoomIn' : 'zoomOut')
  } catch (error) {
    logError('window_scale_failed', error, 'WindowKeys')
  }
}

watchScale()
