import { createElement } from 'react'
import { dismissGlassModal } from '../design/overlays/overlay_stack.ts'
import { pushFramedPage } from '../design/routes/framed_page.ts'
import { store } from '../platform/store.ts'
import { syncedScreens } from '../sync/synced_screens.ts'
import { desktopLayoutProvider } from '../webview/user_agent/user_agent.ts'
import './default_browser.ts'
import { BrowserSettingsPage } from './layouts/BrowserSettingsPage.tsx'
import { leaveSettings } from './leave_settings.ts'
import './panes/appearance_pane.tsx'
import './panes/general_pane.tsx'
import './panes/performance_pane.tsx'
import './panes/reset_settings.tsx'
import { loadSearchEngine } from './panes/search_engine_row.tsx'
import './panes/web_view_rows.tsx'
import { readSettingsAgain } from './read_settings_again.ts'
import './storage/StoragePage.tsx'

const panelId = 'browser-settings'

/**
 * Opens all settings, and resolves when they have been left. Features add their categories and rows to
 * `settings_door.ts`.
 */
export async function openBrowserSettings(): Promise<void> {
  // Else another engine than the person's would be seen first.
  await loadSearchEngine()
  await pushFramedPage((_, isFramed) => createElement(BrowserSettingsPage, { isFramed }), {
    id: panelId,
    hasRoom: () => store.get(desktopLayoutProvider),
    onPressBeside: () => void leaveSettings(() => dismissGlassModal(panelId)),
  })
}

syncedScreens.add('settings', readSettingsAgain)
