import { TriangleAlert } from 'lucide-react'
import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { isWebScheme } from '../../../platform/link_checks.ts'
import { store } from '../../../platform/store.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import { type BrowserTabState, displayText, effectiveUrl } from '../../tabs/tab_state.ts'
import { activeTabProvider } from '../../workspace/workspace.ts'
import { ShareSheet } from './ShareSheet.tsx'

export function canShare(state: BrowserTabState | undefined): boolean {
  const scheme = state && URL.parse(effectiveUrl(state))?.protocol.slice(0, -1)
  return scheme !== undefined && isWebScheme(scheme)
}

export async function shareActivePage(): Promise<void> {
  const texts = currentTranslations().browser.workspace
  const state = store.get(activeTabProvider)
  if (!state || !canShare(state)) {
    showBrowserToast(TriangleAlert, texts.shareUnavailable)
    return
  }
  await sharePage({ url: effectiveUrl(state), title: displayText(state) })
}

interface SharedPage {
  readonly url: string
  readonly title: string
  /** Words with the address in them, which go in its place. */
  readonly text?: string
}

/** Hands the page's address to the system's own sheet, or to ours where the system has none. */
export async function sharePage(page: SharedPage): Promise<void> {
  const { title, url, text } = page
  try {
    if ('share' in navigator) await navigator.share(text === undefined ? { title, url } : { title, text })
    else await showGlassSheet(() => ({ title: shareTitle(), children: <ShareSheet {...page} /> }))
  } catch (error) {
    // Nobody has to share anything after all.
    if (error instanceof DOMException && error.name === 'AbortError') return
    AppLogger.log('debug', 'share_failed', { scope: 'PageShareService', error })
    showBrowserToast(TriangleAlert, currentTranslations().browser.workspace.shareFailed)
  }
}

function shareTitle(): string {
  return currentTranslations().browser.menu.share
}
