import { pdfViewerUrlOf } from '../../../protocol/pdf_address.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { activeWindowProvider, openTab } from './workspace.ts'

/** Behind the one in front, so that others can be opened from the same list. */
export async function openInNewTab(...urls: readonly string[]): Promise<void> {
  const window = store.get(activeWindowProvider)
  if (!window) return
  for (const given of urls) {
    const url = pdfViewerUrlOf(given) ?? given
    const opened = await openTab({ windowId: window.id, url, focus: false, openerTabId: window.activeTabId })
    if (opened.outcome !== 'failure') continue
    void presentActionError(opened.error, currentTranslations().browser.workspace.openInNewTab)
    return
  }
}
