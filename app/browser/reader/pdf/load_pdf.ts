import { CircleAlert } from 'lucide-react'
import { parsePdfViewerUrl } from '../../../../protocol/pdf_address.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import { PdfDocument } from './pdf_document.ts'
import { pdfFailureText } from './pdf_failure.ts'
import { putPdf, shownPdf } from './tab_documents.ts'

/** A document that the tab doesn't have, after a restart for instance, is asked for. */
export function ensurePdf(tab: BrowserTabRuntime): void {
  if (!shownPdf(tab)) reloadPdf(tab)
}

/** The engine asks for it with the tab's own page. What is there stays until the server answers. */
export function reloadPdf(tab: BrowserTabRuntime): void {
  const url = surfaceUrl(tab.state)
  const address = parsePdfViewerUrl(url)
  const before = shownPdf(tab)
  const refuse = (failure: Parameters<PdfDocument['fail']>[0]) => {
    const document = new PdfDocument({ isRepeatable: true })
    putPdf(tab, url, document)
    document.fail(failure)
  }
  if (!address) {
    refuse('invalidAddress')
    return
  }
  if (address.answer !== undefined) {
    if (before?.content.state === 'ready') showBrowserToast(CircleAlert, pdfFailureText('onlyFromForm'))
    else refuse('onlyFromForm')
    return
  }
  if (address.kind === 'local') {
    const document = new PdfDocument({ isRepeatable: true })
    putPdf(tab, url, document)
    void document.find(address.source)
    return
  }
  if (before?.content.state !== 'ready') putPdf(tab, url, new PdfDocument({ isRepeatable: true }))
  tab.navigation.loadBehindOwnPage(address.source)
}

export function stopPdf(tab: BrowserTabRuntime): void {
  // What is just about to come isn't wanted either.
  tab.navigation.newWish()
  const document = shownPdf(tab)
  if (document?.isComing) document.fail('stopped')
}
