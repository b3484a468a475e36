import { type PageElement, pageLayer } from '../../../webview/page_layer.ts'
import { enterUnseenSession } from '../../../webview/partitions.ts'
import type { OpenPdf } from './open_pdf_file.ts'

/** Of an inch, as documents measure. */
const pointsPerInch = 72
const dotsPerInch = 200

/** There until the person has answered: the engine draws what they choose from it. */
let closeLast = () => {}

/** Asks the person how. The engine's own viewer stays black in our pages, so its pages are printed as pictures. */
export async function printPdf(pdf: OpenPdf, title: string): Promise<void> {
  closeLast()
  const { partition, leave } = enterUnseenSession()
  const page = pageLayer.open(partition)
  const close = () => {
    closeLast = () => {}
    pageLayer.close(page)
    leave()
  }
  closeLast = close
  const isClosed = () => closeLast !== close
  try {
    pageLayer.place(page, { left: 0, top: 0, width: 600, height: 600, order: -1, isUnseen: true })
    pageLayer.setInert(page, true)
    await untilLoaded(page, () => {
      page.src = 'data:text/html,<!doctype html><style>body { margin: 0 } img { display: block }</style>'
    })
    for (let number = 1; number <= pdf.document.numPages; number++) {
      const { width, height, picture } = await drawPage(pdf, number)
      if (isClosed()) return
      await run(page, `(${addPage})('${picture}', ${width}, ${height})`)
    }
    closeWhenAnswered(close)
    // A file that is printed to is called after the page.
    await run(page, `document.title = ${JSON.stringify(title)}; (${printWhenDecoded})()`)
  } catch (error) {
    if (isClosed()) return
    close()
    throw error
  }
}

async function drawPage({ library, document: pdf }: OpenPdf, number: number) {
  const page = await pdf.getPage(number)
  const [left = 0, bottom = 0, right = 0, top = 0] = page.view
  // The viewer makes all pages equally wide. On paper each has its own size.
  const onScreen = page.getViewport({ scale: 1 })
  const scale = (page.rotate % 180 === 0 ? right - left : top - bottom) / onScreen.width
  const [width, height] = [onScreen.width * scale, onScreen.height * scale]
  const viewport = page.getViewport({ scale: (scale * dotsPerInch) / pointsPerInch })
  const canvas = new OffscreenCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height))
  const canvasContext = canvas.getContext('2d') as unknown as CanvasRenderingContext2D
  const annotationMode = library.AnnotationMode.ENABLE
  await page.render({ canvas: null, canvasContext, viewport, intent: 'print', annotationMode }).promise
  const file = await canvas.convertToBlob({ type: 'image/webp', quality: 0.95 })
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

function printWhenDecoded(): void {
  void Promise.all([...document.images].map((image) => image.decode())).then(() => print())
}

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
