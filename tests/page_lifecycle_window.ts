import { holdPage, startPageLifecycle } from '../app/browser/pages/lifecycle/page_lifecycle.ts'
import { changePageZoom } from '../app/browser/pages/lifecycle/page_settings.ts'
import { pageStateClient } from '../app/browser/pages/lifecycle/page_state_client.ts'
import { findTabPicture } from '../app/browser/pages/pictures/tab_picture.ts'
import { changeSiteSettings } from '../app/browser/site_settings/site_settings.ts'
import { findTab } from '../app/browser/tabs/open_tabs.ts'
import { showThemeMode } from '../app/platform/theme_mode.ts'
import { savePreference } from '../app/settings/preferences/preference_store.ts'
import { isWorkedIn } from '../app/userscripts/runtime/form_edits.ts'
import { clearSiteData } from '../app/webview/site_data.ts'
import { BrowserSiteSettingsChange } from '../protocol/preferences.ts'
import { TestClock } from './test_clock.ts'

/** The program of a window that has the workspace, and in which time passes as a test wants it. */
const testLifecycle = {
  clock: new TestClock(),
  holdPage,
  isWorkedIn,
  changePageZoom,
  savePreference,
  showThemeMode,
  clearSiteData,
  wantDesktopSite: (origin: string) =>
    changeSiteSettings({ origin, isPrivate: false }, BrowserSiteSettingsChange.of.desktop({ enabled: true })),
  /** In the middle of what stands for the tab's page. */
  async colorOfPicture(tabId: string): Promise<string> {
    const tab = findTab(tabId)
    if (!tab) throw new Error('the tab has closed')
    const address = await findTabPicture(tab)
    if (!address) return 'none'
    const image = await createImageBitmap(await (await fetch(address)).blob())
    const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')
    canvas?.drawImage(image, 0, 0)
    const pixel = canvas?.getImageData(image.width / 2, image.height / 2, 1, 1).data
    return String(pixel?.slice(0, 3))
  },
  async storedState(tabId: string): Promise<string> {
    const stored = await pageStateClient.get(tabId)
    const state = stored.outcome === 'success' ? stored.value : undefined
    return new TextDecoder().decode(state?.stateBytes)
  },
}
export type TestLifecycle = typeof testLifecycle
Object.assign(globalThis, { testLifecycle })
startPageLifecycle(testLifecycle.clock)
// The workspace opens its first page at once.
await import('./tabs_window.ts')
