import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { DocumentLayout, PrintedLine } from '../../../protocol/framed_document.ts'
import { pageViewCommands } from '../../../protocol/page_views.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import { type OpenPdf, readInPdfBytes } from '../reader/pdf/open_pdf_file.ts'
import { textContentOf } from '../reader/pdf/page_texts.ts'

const pixelsPerPoint = 96 / 72
const reading = new WeakSet<VexlanWebViewController>()

/** What isn't found in the page may still stand in one of its PDFs. */
export function isReadingDocuments(page: VexlanWebViewController | undefined): boolean {
  return page !== undefined && reading.has(page)
}

/** Gives PDFs inside a page the text to search in. Answers whether there was any without it. */
export async function readFramedDocuments(page: VexlanWebViewController): Promise<boolean> {
  const documents = await page.callEngine(pageViewCommands.openFramedDocuments, {}, [])
  if (documents.length === 0) return false
  reading.add(page)
  for (const { frameId, layout, path } of documents) {
    const read = async () => {
      const bytes = await (await fetch(path)).bytes()
      await readInPdfBytes(bytes, async (pdf) => {
        for (let number = 0; number < pdf.document.numPages; number++) {
          const lines = await linesOf(number, pdf, layout).catch(() => [])
          await page.askPage('addPageText', { number, lines }, frameId)
        }
      })
    }
    // It has a password or is broken, or its frame has gone.
    await read().catch(() => {})
  }
  reading.delete(page)
  return true
}

async function linesOf(
  number: number,
  { document, library }: { readonly document: PDFDocumentProxy; readonly library: OpenPdf['library'] },
  { layoutOptions }: DocumentLayout,
): Promise<PrintedLine[]> {
  const page = await document.getPage(number + 1)
  const rotation = page.rotate + layoutOptions.defaultPageOrientation * 90
  const viewport = page.getViewport({ scale: pixelsPerPoint, rotation })
  const { items } = await textContentOf(page)
  const lines: PrintedLine[] = []
  let pieces: PrintedLine['pieces'][number][] = []
  let angle = 0
  for (const item of items) {
    const placed = library.Util.transform(viewport.transform, item.transform) as number[]
    const [a = 0, b = 0, c = 0, d = 0, left = 0, top = 0] = placed
    if (pieces.length === 0) {
      angle = Math.atan2(b, a)
      lines.push({ angle: (angle * 180) / Math.PI, pieces })
    }
    const [cosine, sine] = [Math.cos(angle), Math.sin(angle)]
    if (item.str !== '')
      pieces.push({
        text: item.str,
        x: left * cosine + top * sine,
        y: top * cosine - left * sine,
        width: item.width * pixelsPerPoint,
        height: Math.hypot(c, d),
      })
    if (item.hasEOL) pieces = []
  }
  page.cleanup()
  return lines
}
