import { parsePdfViewerUrl } from '../../../../protocol/pdf_address.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import { findPdfFile, type OpenPdf, readInPdf } from './open_pdf_file.ts'
import type { PdfDocument } from './pdf_document.ts'
import { shownPdf } from './tab_documents.ts'
import { titleInDocument } from './title_in_document.ts'

/** The tab, and with it the history, calls a document what it calls itself. Its file keeps its name. */
export async function nameTab(
  tab: BrowserTabRuntime,
  document: PdfDocument,
  { document: opened }: OpenPdf,
): Promise<void> {
  const title = await titleInDocument(opened)
  const fileTitle = parsePdfViewerUrl(surfaceUrl(tab.state))?.title
  if (fileTitle !== undefined && shownPdf(tab) === document) tab.navigation.nameOwnPage(title ?? fileTitle)
}

const longestReadingMs = 20_000
let lastReading: Promise<unknown> = Promise.resolve()

/** Somebody who opens twenty papers behind a page finds each by its title. One after the other: each takes memory. */
export function nameUnseenTab(tab: BrowserTabRuntime, document: PdfDocument, file: string): void {
  const read = async () => {
    const found = document.view ? undefined : await findPdfFile(file)
    const signal = AbortSignal.any([tab.lifetime, AbortSignal.timeout(longestReadingMs)])
    if (found) await readInPdf(found, signal, (pdf) => nameTab(tab, document, pdf))
  }
  // What is wrong with it is said once somebody looks at it.
  lastReading = lastReading.then(read).catch(() => {})
}
