import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { allOpenTabs } from '../../browser/tabs/open_tabs.ts'
import { addTabPageScript, tabPageAnswers } from '../../browser/tabs/page_services.ts'
import { displayText, effectiveUrl } from '../../browser/tabs/tab_state.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { openExtensionsPage } from '../manager/open_manager.ts'
import { extensionStores, nameInTitle, parseExtensionStoreUrl } from '../stores/extension_stores.ts'
import { type InstalledNews, watchInstallButton } from '../stores/install_button.ts'
import { runStoreInstall } from './installs.ts'

const storeOrigins = [...new Set(Object.values(extensionStores).map(({ origin }) => origin))]

// By the engine itself: what is evaluated when a page has come may still meet the one before it.
addTabPageScript(
  {
    source: `(${watchInstallButton})(${JSON.stringify(storeOrigins)})`,
    groupName: 'extension_stores',
    injectionTime: 'AT_DOCUMENT_START',
    forMainFrameOnly: true,
    allowedOriginRules: ['*'],
    contentWorld: { name: 'page' },
  },
  { alsoInOpened: true },
)

/** Stores install extensions through us. */
tabPageAnswers.add('extensionStore', (tab: BrowserTabRuntime) => ({
  onWebViewCreated(page) {
    page.onPageMessage('extensionInstallPressed', (pageUrl, { isMainFrame }) => {
      if (isMainFrame) requestInstall(tab, String(pageUrl))
    })
    page.onPageMessage('installedExtensions', (_, { origin }) =>
      storeOrigins.includes(origin) ? installedNews() : undefined,
    )
  },
  shouldOverrideUrlLoading(_, { request, isForMainFrame, hasGesture }) {
    const address = effectiveUrl(tab.state)
    const isWanted = isForMainFrame && hasGesture && tab.isPageShown && isFirefoxPackage(request.url)
    if (!isWanted || parseExtensionStoreUrl(address)?.store !== 'firefox') return undefined
    requestInstall(tab, address)
    return 'CANCEL'
  },
}))

function installedNews(): InstalledNews {
  return {
    installed: (store.get(installedExtensionsProvider) ?? []).map(({ id }) => id),
    label: currentTranslations().browser.extensions.installedLabel,
  }
}

store.sub(installedExtensionsProvider, () => {
  for (const { page, state } of allOpenTabs())
    if (page && storeOrigins.includes(URL.parse(effectiveUrl(state))?.origin ?? ''))
      // A page that is still on its way asks by itself.
      page.askPage('installedExtensions', installedNews()).catch(() => {})
})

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
  if (store.get(installedExtensionsProvider)?.some(({ id }) => id === ref.item))
    return void openExtensionsPage()
  const displayName = nameInTitle(displayText(tab.state), ref)
  void runStoreInstall({ tabId: tab.id, extensionId: ref.item, pageUrl, displayName }, ref)
}
