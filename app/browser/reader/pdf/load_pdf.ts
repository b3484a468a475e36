import { CircleAlert } from 'lucide-react'
import { isMadeByPage, parsePdfViewerUrl } from '../../../../protocol/pdf_address.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import { readKept } from './kept_reading.ts'
import { PdfDocument } from './pdf_document.ts'
import { pdfFailureText } from './pdf_failure.ts'
import { putPdf, shownPdf } from './tab_documents.ts'

/** A document that the tab doesn't have, after a restart for instance, is asked for, and opens where it was read. */
export async function ensurePdf(tab: BrowserTabRuntime): Promise<void> {
  if (shownPdf(tab)) return
  const url = surfaceUrl(tab.state)
  const document = new PdfDocument({ isRepeatable: true })
  putPdf(tab, url, document)
  const kept = await readKept(tab.id, url)
  if (kept) document.goOnFrom(kept)
  if (shownPdf(tab) === document) reloadPdf(tab)
}

/** The engine asks for it with the tab's own page. What is there stays until the server answers. */
export function reloadPdf(tab: BrowserTabRuntime): void {
  const url = surfaceUrl(tab.state)
  const address = parsePdfViewerUrl(url)
  const before = shownPdf(tab)
  const putNew = () => {
    const document = new PdfDocument({ isRepeatable: true })
    if (before) document.goOnFrom(before)
    putPdf(tab, url, document)
    return document
  }
  const refuse = (failure: Parameters<PdfDocument['fail']>[0]) => putNew().fail(failure)
  if (!address) {
    refuse('invalidAddress')
    return
  }
  if (address.answer !== undefined) {
    const failure = isMadeByPage(address) ? 'onlyFromPage' : 'onlyFromForm'
    if (before?.content.state === 'ready') showBrowserToast(CircleAlert, pdfFailureText(failure))
    else refuse(failure)
    return
  }
  if (address.kind === 'local') {
    void findLocal(tab, putNew(), address.source)
    return
  }
  if (before?.content.state !== 'ready') putNew()
  tab.navigation.loadBehindOwnPage(address.source)
}

async function findLocal(tab: BrowserTabRuntime, document: PdfDocument, source: string): Promise<void> {
  await document.find(source)
  if (document.content.state === 'ready' && shownPdf(tab) === document) tab.navigation.noteVisit()
}

/** What was entered in a form goes with its tab, if nobody has saved it. */
export async function holdsEntries(tab: BrowserTabRuntime, comesBack: boolean): Promise<string | undefined> {
  const address = parsePdfViewerUrl(surfaceUrl(tab.state))
  const isKept = comesBack && address?.answer === undefined
  return shownPdf(tab)?.hasUnsavedEntries && !isKept ? address?.title : undefined
}

export function stopPdf(tab: BrowserTabRuntime): void {
  // What is just about to come isn't wanted either.
  tab.navigation.newWish()
  const document = shownPdf(tab)
  if (document?.isComing) document.fail('stopped')
}
