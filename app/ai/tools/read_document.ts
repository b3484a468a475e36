import { pageViewCommands } from '../../../protocol/page_views.ts'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import type { PageText } from '../../../protocol/window_tools.ts'
import { isPdfDownload } from '../../browser/reader/pdf/arriving_pdfs.ts'
import { documentTitle } from '../../browser/reader/pdf/document_title.ts'
import { readInPdf } from '../../browser/reader/pdf/open_pdf_file.ts'
import { PageTexts } from '../../browser/reader/pdf/page_texts.ts'
import { PdfDocument } from '../../browser/reader/pdf/pdf_document.ts'
import { readAsArticle } from '../../browser/reader/pdf/pdf_presentation.ts'
import { callHost } from '../../platform/host_channels.ts'
import type { PageFile } from '../../webview/page_files.ts'
import { cutText } from './page_text.ts'

/** The text of a document that an address has led to. Nothing of it stays. */
export async function readDocument(
  request: DownloadStartRequest,
  file: PageFile,
  signal: AbortSignal,
): Promise<PageText> {
  if (!isPdfDownload(request)) throw new Error('this address leads to a file that is no document')
  const document = new PdfDocument(file)
  try {
    await document.receive(file)
    return await textOfDocument(document, { url: request.url, title: documentTitle(request) }, signal)
  } finally {
    document.end()
  }
}

/** The text of a document that has arrived. */
export async function textOfDocument(
  { content }: PdfDocument,
  known: { readonly url: string; readonly title: string },
  signal: AbortSignal,
): Promise<PageText> {
  const opened = content.state === 'ready' && (await callHost(pageViewCommands.openKeptFile, content.file))
  if (!opened) throw new Error('the document did not come whole')
  const { renderedContent } = await readInPdf(opened, signal, (pdf) =>
    readAsArticle(new PageTexts(pdf), known),
  )
  return cutText({ ...known, text: renderedContent })
}
