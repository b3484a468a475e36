import { Check, ClipboardCopy } from 'lucide-react'
import { showBrowserToast, showFailureToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'

const unnoticedMs = 300

/** Whoever pastes before a long text is there would paste something else: it says when it has come. */
export async function copyWhenRead(reading: Promise<string>, isReplaced: AbortSignal): Promise<void> {
  let hideNotice: (() => void) | undefined
  const timer = setTimeout(() => {
    hideNotice = showBrowserToast(ClipboardCopy, pair('正在复制…', 'Copying…'), { stays: true })
  }, unnoticedMs)
  try {
    // Promised at once: the person may be elsewhere by then, from where the engine takes nothing.
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': reading })])
    if (hideNotice) showBrowserToast(Check, currentTranslations().browser.bookmarks.copied)
  } catch {
    // The person has copied something else since.
    if (!isReplaced.aborted) showFailureToast(pair('未能复制文字。', 'The text could not be copied.'))
  } finally {
    clearTimeout(timer)
    hideNotice?.()
  }
}
