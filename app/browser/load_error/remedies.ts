import { store } from '../../platform/store.ts'
import { cookieManager } from '../../webview/cookies.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { PageLoadFailure } from '../tabs/load_failure.ts'
import { activeWindowProvider, openNewTabInWindow } from '../workspace/workspace.ts'
import { noteSignIn } from './load_again.ts'
import type { Remedies } from './load_error_content.ts'

/** Such networks put their own page in the place of one that is not encrypted, and this site is there for that alone. */
const unencryptedPage = 'http://neverssl.com/'

export function remediesFor(tab: BrowserTabRuntime | undefined): Remedies {
  return {
    signInToNetwork() {
      const window = store.get(activeWindowProvider)
      if (!window) return
      noteSignIn()
      void openNewTabInWindow(window.id, unencryptedPage)
    },
    forgetCookies: () => void forgetCookies(tab),
    backToForm: tab?.navigation.canGo(-1) ? () => tab.navigation.go(-1) : undefined,
  }
}

async function forgetCookies(tab: BrowserTabRuntime | undefined): Promise<void> {
  const { error } = tab?.state ?? {}
  if (!tab?.page || !(error instanceof PageLoadFailure)) return
  const { id: viewId } = tab.page
  const { url } = error.request
  for (const { name, domain, path } of await cookieManager.getCookies(viewId, url))
    await cookieManager.deleteCookie({ viewId, url, name, domain, path })
  await tab.navigation.reload()
}
