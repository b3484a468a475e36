import type { Getter } from 'jotai'
import { selectAtom } from 'jotai/utils'
import type { SslCertificate } from '../../../protocol/web_view/web_view.ts'
import { within } from '../../platform/time_limit.ts'
import { browserTabProvider, findTab } from './open_tabs.ts'
import { type BrowserTabState, shownUrl } from './tab_state.ts'

const pageAnswersWithinMs = 5000

/** What is known of a tab's connection. One question may fail and the other not. */
export interface TabConnectionSecurity {
  readonly uri: URL | undefined
  readonly secureContext: PromiseSettledResult<boolean | undefined>
  readonly certificate: PromiseSettledResult<SslCertificate | undefined>
}

const unknown = { status: 'fulfilled', value: undefined } as const

/** Read inside a provider, which then answers anew for every page that the tab shows. */
export async function readTabSecurityState(get: Getter, tabId: string): Promise<TabConnectionSecurity> {
  get(selectAtom(browserTabProvider(tabId), loadOf))
  const tab = findTab(tabId)
  const uri = (tab && URL.parse(shownUrl(tab.state))) ?? undefined
  if (!tab?.page || uri?.protocol !== 'https:') return { uri, secureContext: unknown, certificate: unknown }
  const [secureContext, certificate] = await Promise.allSettled([
    within(pageAnswersWithinMs, tab.page.isSecureContext()),
    within(pageAnswersWithinMs, tab.page.getCertificate()),
  ])
  return { uri, secureContext, certificate }
}

/** Whether the tab shows a page that the person wanted although nobody vouches for its server. */
export function isUnverified(get: Getter, tabId: string): boolean {
  get(selectAtom(browserTabProvider(tabId), loadOf))
  const tab = findTab(tabId)
  // What has failed leaves the page before it behind.
  return !tab?.state.error && (tab?.page?.isUnverified ?? false)
}

function loadOf(state: BrowserTabState): string {
  return `${shownUrl(state)} ${state.isLoading} ${!state.error}`
}
