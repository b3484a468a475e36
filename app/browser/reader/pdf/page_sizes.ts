import type { PageViewport, PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import type { PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'

const learnedAtOnce = 100

/**
 * The library takes a page for as large as the first one until it draws it, and then draws it in as many pixels as that
 * one. Here whoever asks for a page gives its place the right size.
 */
export class PageSizes {
  readonly #document: PDFDocumentProxy
  readonly #viewer: PDFViewer

  constructor(document: PDFDocumentProxy, viewer: PDFViewer) {
    this.#document = document
    this.#viewer = viewer
    const getPage = document.getPage.bind(document)
    document.getPage = async (number) => {
      const [first, page] = await Promise.all([getPage(1), getPage(number)])
      fitToWidth(page, first, () => viewer.pagesRotation % 180 !== 0)
      const view: PDFPageView | undefined = viewer.getPageView(number - 1)
      if (view && !view.pdfPage) {
        view.setPdfPage(page)
        view.update({})
      }
      return page
    }
  }

  /** All pages, to so many degrees. What lies across then has another width. */
  turnTo(degrees: number): void {
    this.#viewer.pagesRotation = degrees
    for (let page = 0; page < this.#document.numPages; page++) {
      const view: PDFPageView | undefined = this.#viewer.getPageView(page)
      if (view?.pdfPage && view.viewport.userUnit !== view.pdfPage.userUnit) view.setPdfPage(view.pdfPage)
    }
  }

  /** From zero. A page that can't be read keeps the size of the first one. */
  async learn(page: number): Promise<void> {
    await this.#document.getPage(page + 1).catch(() => {})
  }

  /**
   * In small portions, so that whatever a person does comes first. What they see stays in its place, as the engine does it
   * wherever something above grows.
   */
  async learnAll(signal: AbortSignal): Promise<void> {
    const { container } = this.#viewer
    const learning = new AbortController()
    const goToEnd = (event: KeyboardEvent) => {
      if (event.key !== 'End') return
      // The engine would glide to where the end is now.
      event.preventDefault()
      container.scrollTop = container.scrollHeight
    }
    container.addEventListener('keydown', goToEnd, { signal: learning.signal })
    for (let end = this.#document.numPages; end > 0 && !signal.aborted; end -= learnedAtOnce) {
      const pages = Array.from({ length: Math.min(end, learnedAtOnce) }, (_, back) => end - 1 - back)
      await Promise.all(pages.map((page) => this.learn(page)))
    }
    learning.abort()
  }
}

/** The library lets each page have a unit of its own. */
function fitToWidth(page: PDFPageProxy, first: PDFPageProxy, liesAcross: () => boolean): void {
  const { userUnit } = page
  const [wanted, size] = [first, page].map((each) => each.getViewport({ scale: 1 })) as [
    PageViewport,
    PageViewport,
  ]
  const get = () => {
    const side = liesAcross() ? 'height' : 'width'
    return (userUnit * wanted[side]) / size[side]
  }
  Object.defineProperty(page, 'userUnit', { get, configurable: true })
}
