import type { OpenedFile } from '../../../../protocol/page_files.ts'
import { printWritten } from '../print_written.ts'
import { fillPdf } from './fill_pdf.ts'
import { findPdfFile, type OpenPdf, openPdfFile } from './open_pdf_file.ts'
import { type PdfEntry, putEntries } from './pdf_entries.ts'
import { showByEngine } from './print_by_engine.ts'

/** Documents measure in points, 72 to an inch. */
const pointsPerInch = 72
const dotsPerInch = 200
const pieceBytes = 2 ** 23

interface PrintedPdf {
  readonly file: string
  readonly title: string
  readonly password: string | undefined
  readonly entries: readonly PdfEntry[]
}

/** The engine asks for passwords itself and refuses what an author forbids: such documents are printed as pictures. */
export function printPdf({ file, title, password = '', entries }: PrintedPdf): Promise<void> {
  return printWritten(title, async (page) => {
    const { lifetime, end, run } = page
    const found = await findPdfFile(file)
    if (!found) throw new Error('the file has gone')
    const pdf = await openPdfFile(found, {
      signal: lifetime,
      askForPassword: async () => password,
      onLost: end,
    })
    const isFree = (await pdf.document.getPermissions()) === null
    if (!isFree || !(await showByEngine(page, contentOf(pdf, found, entries)))) {
      await putEntries(pdf.document, entries)
      for (let number = 1; number <= pdf.document.numPages; number++) {
        const { width, height, picture } = await drawPage(pdf, number)
        if (lifetime.aborted) return
        await run(addPage, picture, width, height)
      }
    }
    pdf.close()
  })
}

async function* contentOf({ document }: OpenPdf, { path, size }: OpenedFile, entries: readonly PdfEntry[]) {
  if (entries.length > 0) {
    yield await fillPdf(document, entries, size)
    return
  }
  for (let from = 0; from < size; from += pieceBytes) {
    const to = Math.min(from + pieceBytes, size)
    const piece = await fetch(`${path}?${new URLSearchParams({ from: `${from}`, to: `${to}` })}`)
    yield await piece.bytes()
  }
}

async function drawPage({ library, document: pdf }: OpenPdf, number: number) {
  const page = await pdf.getPage(number)
  const viewport = page.getViewport({ scale: dotsPerInch / pointsPerInch })
  const canvas = new OffscreenCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height))
  const canvasContext = canvas.getContext('2d') as unknown as CanvasRenderingContext2D
  const annotationMode = library.AnnotationMode.ENABLE_STORAGE
  await page.render({ canvas: null, canvasContext, viewport, intent: 'print', annotationMode }).promise
  const { width, height } = page.getViewport({ scale: 1 })
  const file = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
  return { width, height, picture: new Uint8Array(await file.arrayBuffer()).toBase64() }
}

/** Runs in the unseen page. Each page of a document has a size of its own. */
function addPage(picture: string, width: number, height: number): void {
  const size = `size-${width}-${height}`.replaceAll('.', '_')
  const sheet = document.createElement('style')
  sheet.textContent = `@page ${size} { size: ${width}pt ${height}pt; margin: 0 }`
  const image = new Image()
  image.src = URL.createObjectURL(new Blob([Uint8Array.fromBase64(picture)]))
  // A little less than the paper: rounded up, each would have an empty one behind it.
  image.style.cssText = `page: ${size}; width: ${width}pt; height: ${height - 0.5}pt; break-inside: avoid`
  document.body.append(sheet, image)
}
