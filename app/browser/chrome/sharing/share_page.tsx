import { Check, TriangleAlert } from 'lucide-react'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import { onWindowCommand } from '../../pages/window_keys/window_keys.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import { showPageSheet } from '../page_sheet.ts'
import { ShareSheet } from './ShareSheet.tsx'

export async function shareActivePage(): Promise<void> {
  const texts = currentTranslations().browser.workspace
  const { share, saveFile } = store.get(presentationProvider)
  if (!share) {
    showBrowserToast(TriangleAlert, texts.shareUnavailable)
    return
  }
  if ('save' in share) await share.save()
  else if (!(await saveFile?.())) await sharePage(share)
}

/** A web page has no file of its own. Where printers are chosen, it can be saved as one. */
onWindowCommand('savePage', async () => {
  const { share, print, saveFile } = store.get(presentationProvider)
  if (share && 'save' in share) await share.save()
  else if (!(await saveFile?.())) print?.()
})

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
    else await showPageSheet(() => ({ title: shareTitle(), children: <ShareSheet {...page} /> }))
  } catch (error) {
    // Nobody has to share anything after all.
    if (error instanceof DOMException && error.name === 'AbortError') return
    AppLogger.log('debug', 'share_failed', { scope: 'PageShareService', error })
    showBrowserToast(TriangleAlert, currentTranslations().browser.workspace.shareFailed)
  }
}

/** Words alone: to the system's own sheet, or into the clipboard where the system has none. */
export async function shareText(text: string, title: string): Promise<void> {
  const texts = currentTranslations().browser
  try {
    if (!text.trim()) throw new Error('there is nothing to share')
    const { clipboard } = navigator
    if ('share' in navigator) return await navigator.share({ title: title.trim(), text: text.trim() })
    await clipboard.writeText(text.trim())
    showBrowserToast(Check, texts.bookmarks.copied)
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return
    AppLogger.log('debug', 'share_extracted_content_failed', { scope: 'BrowserPageMenuSheet', error })
    showBrowserToast(TriangleAlert, texts.workspace.shareFailed)
  }
}

function shareTitle(): string {
  return currentTranslations().browser.menu.share
}
