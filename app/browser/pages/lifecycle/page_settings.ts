import { changedEffects } from '../../../../protocol/web_view/web_view.ts'
import { store } from '../../../platform/store.ts'
import { themeModeProvider } from '../../../platform/theme_mode.ts'
import { preferenceStore } from '../../../settings/preferences/preference_store.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { settingsChosenByPerson, webViewPreferences } from '../../../webview/settings/web_view_settings.ts'
import {
  needsWideViewPort,
  resolveUserAgent,
  userAgentForMode,
} from '../../../webview/user_agent/user_agent.ts'
import type { WebViewEvents } from '../../../webview/web_view_events.ts'
import { browserSiteSettingsRepository, siteOriginOf } from '../../site_settings/site_settings.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'

const zoomStep = 10

/** What the person changes reaches the pages that are open. None is loaded anew for it. */
export function followWebViewPreferences(): void {
  for (const preference of webViewPreferences) preferenceStore.watch(preference, applyToOpenPages)
  store.sub(themeModeProvider, applyToOpenPages)
}

function applyToOpenPages(): void {
  for (const { page } of allOpenTabs()) {
    // One that ends meanwhile is none of the others' business.
    page?.setSettings({ ...page.getSettings(), ...settingsChosenByPerson() }).catch(() => {})
  }
}

/** Each site is asked for the page that the person wants of it: the one for phones or the one for desktops. */
export const siteUserAgents: Partial<WebViewEvents> = {
  async shouldOverrideUrlLoading(view, { isForMainFrame, request }) {
    if (isForMainFrame && request.url) await askAsWanted(view, request.url)
    return undefined
  },
  /** Nobody asks about a page that a service worker gives. */
  onPageCommitVisible(view, url = '') {
    askAsWanted(view, url).catch(view.ignoreIfClosed)
  },
}

async function askAsWanted(view: VexlanWebViewController, url: string): Promise<void> {
  const origin = siteOriginOf(url)
  if (origin === undefined) return
  const isPrivate = view.getSettings().incognito === true
  const loaded = await browserSiteSettingsRepository.load({ origin, isPrivate })
  const desktopSite = loaded.outcome === 'success' ? loaded.value.desktop : undefined
  const { mode, contentMode: preferredContentMode } = resolveUserAgent({ url, desktopSite })
  const before = view.getSettings()
  const settings = {
    ...before,
    userAgent: userAgentForMode(mode),
    preferredContentMode,
    useWideViewPort: needsWideViewPort(),
  }
  if (changedEffects(before, settings).size > 0) await view.setSettings(settings)
}

/** Between half and twice the page's own size. */
export async function changePageZoom(
  view: VexlanWebViewController,
  change: 'larger' | 'smaller' | 'reset',
): Promise<void> {
  const settings = view.getSettings()
  const percent = Math.round((settings.pageZoom ?? 1) * 100)
  const wanted =
    change === 'reset'
      ? 100
      : Math.min(200, Math.max(50, percent + (change === 'larger' ? zoomStep : -zoomStep)))
  await view.setSettings({ ...settings, pageZoom: wanted / 100 })
}
