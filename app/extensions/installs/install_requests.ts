import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { tabPageAnswers } from '../../browser/tabs/page_services.ts'
import { displayText, effectiveUrl } from '../../browser/tabs/tab_state.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { store } from '../../platform/store.ts'
import { extensionStores, nameInTitle, parseExtensionStoreUrl } from '../stores/extension_stores.ts'
import { watchInstallButton } from '../stores/install_button.ts'
import { runStoreInstall } from './installs.ts'

const pressed = 'extensionInstallPressed'
const storeOrigins = new Set(Object.values(extensionStores).map(({ origin }) => origin))

/** Stores install extensions through us. */
tabPageAnswers.add('extensionStore', (tab: BrowserTabRuntime) => ({
  onWebViewCreated(page) {
    page.onPageMessage(pressed, (pageUrl, { isMainFrame }) => {
      if (isMainFrame) requestInstall(tab, String(pageUrl))
    })
  },
  onPageCommitVisible(page, url) {
    const origin = URL.parse(url ?? '')?.origin
    if (origin !== undefined && storeOrigins.has(origin))
      page
        .evaluateJavascript(`(${watchInstallButton})(${JSON.stringify(pressed)})`)
        .catch(page.ignoreIfClosed)
  },
  shouldOverrideUrlLoading(_, { request, isForMainFrame, hasGesture }) {
    const address = effectiveUrl(tab.state)
    const isWanted = isForMainFrame && hasGesture && tab.isPageShown && isFirefoxPackage(request.url)
    if (!isWanted || parseExtensionStoreUrl(address)?.store !== 'firefox') return undefined
    requestInstall(tab, address)
    return 'CANCEL'
  },
}))

function isFirefoxPackage(address: string | undefined): boolean {
  const url = URL.parse(address ?? '')
  return (
    url?.origin === extensionStores.firefox.origin &&
    url.search === '' &&
    /^\/(?:[^/]+\/)?(?:firefox|android)\/downloads\/(?:file\/\d+\/|latest\/)/.test(url.pathname)
  )
}

/** The page that asks must be the one that the person sees. */
function requestInstall(tab: BrowserTabRuntime, pageUrl: string): void {
  const ref = parseExtensionStoreUrl(effectiveUrl(tab.state))
  const asked = parseExtensionStoreUrl(pageUrl)
  if (!ref || asked?.item !== ref.item || asked.store !== ref.store) return
  if (store.get(activeTabIdProvider) !== tab.id) return
  const displayName = nameInTitle(displayText(tab.state), ref)
  void runStoreInstall({ tabId: tab.id, extensionId: ref.item, pageUrl, displayName }, ref)
}
