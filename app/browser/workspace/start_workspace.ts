import { whenIdleAfterFirstPage } from '../../platform/first_page.ts'
import { isWebAddress } from '../../platform/link_checks.ts'
import { store } from '../../platform/store.ts'
import { consentProvider } from '../../start/consent.ts'
import { incomingUrls } from '../../start/incoming_urls.ts'
import { submitInNewTab } from '../omnibox/omnibox.ts'
import '../load_error/load_again.ts'
// What pages ask and offer, from the first page on.
import '../pages/context_menu/context_menu.ts'
import '../pages/context_menu/own_screen_menu.ts'
import '../pages/pointer_gone.ts'
import '../pages/print_questions.ts'
import '../pages/external_programs/external_programs.ts'
import '../pages/fullscreen/page_fullscreen.ts'
import '../pages/page_identity/observe_pages.ts'
import '../pages/prompts/page_prompts.ts'
import '../pages/prompts/proxy_prompt.tsx'
import '../pages/prompts/workers_behind_proxy.ts'
import '../pages/sound/tab_sound.ts'
import '../pages/window_keys/closing_guard.ts'
import '../pages/window_keys/tab_keys.ts'
import '../pages/window_keys/window_size.ts'
import '../reader/presentation/web_page.ts'
import { activeWindowProvider, focusWindow, latestOrdinaryWindow, openNewTabInWindow } from './workspace.ts'
import { completeWorkspace, launchWorkspace } from './workspace_state.ts'

/** The workspace as it was left, when the browser starts. Fails when it can't be read. */
export async function startWorkspace(preferences: Promise<unknown>): Promise<void> {
  incomingUrls.ready({ open: undefined, isSetupCompleted: false })
  const { lastError } = await launchWorkspace(preferences)
  if (lastError !== undefined) throw lastError
  whenIdleAfterFirstPage(() => void completeWorkspace(), { timeout: 1000 })
  const release = () =>
    incomingUrls.ready({ open: openIncomingUrl, isSetupCompleted: store.get(consentProvider) })
  release()
  endWaiting()
  endWaiting = store.sub(consentProvider, release)
}

let endWaiting = () => {}

function openIncomingUrl(url: string): boolean {
  const window = latestOrdinaryWindow()
  if (!window) return false
  void (isWebAddress(url) ? openNewTabInWindow(window.id, url) : submitIn(window.id, url))
  return true
}

async function submitIn(windowId: string, text: string): Promise<void> {
  if (store.get(activeWindowProvider)?.id !== windowId) await focusWindow(windowId)
  await submitInNewTab(text)
}
