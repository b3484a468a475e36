/** What the bars themselves put into the menus. */
import type { Getter } from 'jotai'
import { unwrap } from 'jotai/utils'
import { AArrowUp, Monitor, Plus, Scan, Share } from 'lucide-react'
import type { BrowserSiteSettings } from '../../../../protocol/preferences.ts'
import { GlassSwitch } from '../../../design/controls/GlassSwitch.tsx'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { presentActionError } from '../../../shell/action_errors.ts'
import { resolveUserAgent } from '../../../webview/user_agent/user_agent.ts'
import { openNewTab } from '../../scene/scene.ts'
import {
  browserSiteSettingsProvider,
  changeSiteSettings,
  desktopSiteChange,
  type SeenSite,
  siteOriginOf,
} from '../../site_settings/site_settings.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { type BrowserTabState, pageOf, shownUrl } from '../../tabs/tab_state.ts'
import { activeTabIdProvider, activeTabProvider, activeWindowProvider } from '../../workspace/workspace.ts'
import { enterImmersiveMode } from '../immersive/immersive_mode.ts'
import { canShare, shareActivePage } from '../sharing/share_page.tsx'
import styles from './chrome_entries.module.css'
import { mainMenu } from './main_menu.ts'
import { pageMenu, siteTools } from './page_menu.ts'
import { ZoomRow } from './ZoomRow.tsx'

const texts = () => currentTranslations().browser

mainMenu.add('share', (get) => ({
  title: texts().menu.share,
  icon: Share,
  enabled: canShare(get(activeTabProvider)),
  onSelected: shareActivePage,
}))

mainMenu.add('new_tab', (get) => {
  const window = get(activeWindowProvider)
  return (
    window && {
      title: texts().menu.newTab,
      icon: Plus,
      pinnedToFooter: true,
      rowHeight: 52,
      onSelected: () => openNewTab(window.id),
    }
  )
})

/** The tab in front while it shows a page of the web. */
function webTab(get: Getter): BrowserTabState | undefined {
  const state = get(activeTabProvider)
  return state && pageOf(state) === 'webView' && state.error === undefined ? state : undefined
}

pageMenu.add('browser-page-zoom-action', (get) => {
  const state = webTab(get)
  return (
    state && {
      title: texts().desktopChrome.controlCenter.pageView,
      icon: AArrowUp,
      tapOnly: true,
      closesMenu: false,
      trailing: <ZoomRow tabId={state.tab.id} />,
    }
  )
})

pageMenu.add('browser-page-menu-immersive-action', () => ({
  title: texts().pageMenu.actions.immersiveMode,
  icon: Scan,
  onSelected: () =>
    enterImmersiveMode().catch((error) => presentActionError(error, texts().pageMenu.actions.immersiveMode)),
}))

siteTools.add('browser-page-request-desktop-site-action', (get) => {
  const state = webTab(get)
  const url = state && shownUrl(state)
  const origin = url && siteOriginOf(url)
  if (!state || !origin) return undefined
  const site = { origin, isPrivate: findTab(state.tab.id)?.isPrivate ?? false }
  const settings = get(unwrap(browserSiteSettingsProvider(site)))
  if (!settings) return undefined
  const isDesktop = isDesktopSite(url, settings)
  const title = texts().pageMenu.popup.requestDesktopWebsite
  return {
    title,
    titleMaxLines: 2,
    icon: Monitor,
    tapOnly: true,
    closesMenu: false,
    onSelected: () => requestDesktopSite(state.tab.id, site, !isDesktop),
    // The whole row turns it.
    trailing: (
      <span className={styles.indicator} data-testid="browser-page-request-desktop-site-switch">
        <GlassSwitch value={isDesktop} label={title} onChanged={() => {}} />
      </span>
    ),
  }
})

function isDesktopSite(url: string, { desktop }: Pick<BrowserSiteSettings, 'desktop'>): boolean {
  return resolveUserAgent({ url, desktopSite: desktop }).mode === 'desktop'
}

async function requestDesktopSite(tabId: string, site: SeenSite, isWanted: boolean): Promise<void> {
  const isDefault = isDesktopSite(site.origin, { desktop: undefined })
  const result = await changeSiteSettings(site, desktopSiteChange(isWanted, isDefault))
  if (result.outcome === 'failure') {
    await presentActionError(result.error, texts().pageMenu.websiteSettings.title)
  } else if (result.outcome === 'success' && store.get(activeTabIdProvider) === tabId) {
    const tab = findTab(tabId)
    if (tab && siteOriginOf(shownUrl(tab.state)) === site.origin) await tab.navigation.reload()
  }
}
