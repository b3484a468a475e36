import { type PageElement, pageLayer } from '../../../webview/page_layer.ts'
import { enterUnseenSession } from '../../../webview/partitions.ts'
import { findPdfFile } from './open_pdf_file.ts'

const pieceBytes = 2 ** 22

/** There until the person has answered: the engine draws what they choose from it. */
let closeLast = () => {}

/**
 * Asks the person how. The engine's own viewer, in a page that nobody sees, prints the document itself and no pictures of
 * its pages.
 */
export async function printPdf(name: string, title: string): Promise<void> {
  closeLast()
  const file = await findPdfFile(name)
  if (!file) throw new Error('the file has gone')
  const { partition, leave } = enterUnseenSession()
  const page = pageLayer.open(partition)
  const close = () => {
    closeLast = () => {}
    pageLayer.close(page)
    leave()
  }
  closeLast = close
  try {
    pageLayer.place(page, { left: 0, top: 0, width: 600, height: 600, order: -1, isUnseen: true })
    pageLayer.setInert(page, true)
    await untilLoaded(page, () => {
      page.src = 'data:text/html,'
    })
    await run(page, 'globalThis.pieces = []')
    for (let from = 0; from < file.size; from += pieceBytes) {
      const range = new URLSearchParams({ from: `${from}`, to: `${Math.min(from + pieceBytes, file.size)}` })
      const piece = await fetch(`${file.path}?${range}`)
      if (!piece.ok) throw new Error('the file has gone')
      const bytes = new Uint8Array(await piece.arrayBuffer())
      await run(page, `pieces.push(Uint8Array.fromBase64('${bytes.toBase64()}'))`)
    }
    closeWhenAnswered(close)
    // A file that is printed to is called after the page around a document; the document alone has a random name.
    await run(page, `document.title = ${JSON.stringify(title)}; ${printPieces}`)
  } catch (error) {
    close()
    throw error
  }
}

/** The viewer waits for its document before it obeys. */
const printPieces = `
  const viewer = document.createElement('embed')
  viewer.type = 'application/pdf'
  viewer.src = URL.createObjectURL(new Blob(pieces, { type: viewer.type }))
  viewer.style = 'position: fixed; inset: 0; width: 100%; height: 100%'
  document.body.append(viewer)
  // Only the page's own scripts can speak with the viewer.
  const script = document.createElement('script')
  script.textContent = "document.querySelector('embed').postMessage({ type: 'print' })"
  document.body.append(script)`

/** The question has the keyboard for as long as it is there. */
function closeWhenAnswered(close: () => void): void {
  const closeIfLast = () => {
    if (closeLast === close) close()
  }
  addEventListener('blur', () => addEventListener('focus', closeIfLast, { once: true }), { once: true })
}

async function run(page: PageElement, code: string): Promise<void> {
  await page.executeScript({ code: `${code}; 0` })
}

async function untilLoaded(page: PageElement, load: () => unknown): Promise<void> {
  const loaded = new Promise((resolve) => page.addEventListener('loadstop', resolve, { once: true }))
  await load()
  await loaded
}
