import { atom } from 'jotai'
import type { PreferredContentMode } from '../../../protocol/web_view/web_view.ts'
import { store } from '../../platform/store.ts'
import { preferenceStore } from '../../settings/preferences/preference_store.ts'
import { buildUserAgent, type UserAgentMode } from './build_user_agent.ts'
import { pagePluginRequestsDesktopUserAgent } from './page_plugins.ts'

export type { UserAgentMode }

/** Whether the browser shows its desktop layout. The layout decides it, not the preference. */
export const desktopLayoutProvider = atom(false)

/** What pages are asked for when nothing about the site says otherwise. */
export function effectiveUserAgentMode(): UserAgentMode {
  return store.get(desktopLayoutProvider) ? 'desktop' : mobileFlavour()
}

function mobileFlavour(): UserAgentMode {
  return preferenceStore.read('userAgent') === 'compatible' ? 'compatible' : 'mobile'
}

export function userAgentForMode(mode: UserAgentMode): string {
  return buildUserAgent(navigator.userAgent, mode)
}

/**
 * On a phone's screen a desktop site gets the width that it was made for, and is drawn smaller. Beside other things in
 * a desktop window it fits itself to its place, as in every browser.
 */
export function needsWideViewPort(): boolean {
  return !store.get(desktopLayoutProvider)
}

interface PageOfSite {
  readonly url: string
  /** The site's own setting; absent when it has none. */
  readonly desktopSite: boolean | undefined
}

interface ResolvedUserAgent {
  readonly mode: UserAgentMode
  readonly contentMode: PreferredContentMode
}

/** A plugin that wants the desktop site changes what the site is told, not the width it is given. */
export function resolveUserAgent({ url, desktopSite }: PageOfSite): ResolvedUserAgent {
  const wanted = effectiveUserAgentMode()
  if (desktopSite !== undefined) {
    return desktopSite
      ? { mode: 'desktop', contentMode: 'DESKTOP' }
      : { mode: mobileFlavour(), contentMode: 'MOBILE' }
  }
  return {
    mode: pagePluginRequestsDesktopUserAgent(url) ? 'desktop' : wanted,
    contentMode: wanted === 'desktop' ? 'DESKTOP' : 'MOBILE',
  }
}
