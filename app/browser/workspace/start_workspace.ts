import { startRecord } from '../../platform/start_record.ts'
import { store } from '../../platform/store.ts'
import { incomingUrls } from '../../shell/incoming_urls.ts'
// What pages ask and offer, from the first page on.
import '../pages/external_programs/external_programs.ts'
import '../pages/fullscreen/page_fullscreen.ts'
import '../pages/link_menu/link_menu.ts'
import '../pages/page_identity/page_icon.ts'
import '../pages/prompts/page_prompts.ts'
import '../pages/window_keys/window_keys.ts'
import {
  activeWindowProvider,
  openNewTabFromScreen,
  openNewTabInWindow,
  workspaceLaunchProvider,
} from './workspace.ts'
import { launchWorkspace, restoreWorkspace } from './workspace_state.ts'

/** The workspace as it was left, when the browser starts. Fails when it can't be read. */
export async function startWorkspace(preferences: Promise<unknown>): Promise<void> {
  incomingUrls.ready({ open: undefined, isSetupCompleted: false })
  const { lastError } = await launchWorkspace(preferences)
  if (lastError !== undefined) throw lastError
  if (startRecord.isCalm) await coverWithNewTab()
  requestIdleCallback(() => void restoreWorkspace(), { timeout: 1000 })
  const isSetupCompleted = store.get(workspaceLaunchProvider) !== 'onboarding'
  incomingUrls.ready({ open: openIncomingUrl, isSetupCompleted })
}

/** What was in front may be what has ended the window. It sleeps like all others until somebody chooses it. */
async function coverWithNewTab(): Promise<void> {
  const window = store.get(activeWindowProvider)
  if (window) await openNewTabInWindow(window.id)
}

function openIncomingUrl(url: string): boolean {
  if (!store.get(activeWindowProvider)) return false
  void openNewTabFromScreen(url)
  return true
}
