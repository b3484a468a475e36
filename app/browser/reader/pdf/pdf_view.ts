import { atom } from 'jotai'
import type { PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'
import { pair } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { coveredByBar } from '../../find/bar_place.ts'
import type { ZoomChange } from '../presentation/presentation.ts'
import { type FieldInHand, followFieldKeys } from './field_keys.ts'
import type { OpenPdf } from './open_pdf_file.ts'
import { PageSizes } from './page_sizes.ts'
import { PageTexts } from './page_texts.ts'
import { showComments } from './pdf_comments.ts'
import type { PdfPlace } from './pdf_document.ts'
import { PdfEntries, type PdfEntry } from './pdf_entries.ts'
import { linkServiceOf, type PdfLink } from './pdf_links.ts'
import { PdfMarks } from './pdf_marks.ts'
import { type PdfPoint, PdfSearch } from './pdf_search.ts'
import { PdfSelection } from './pdf_selection.ts'
import { pictureFields } from './picture_of_fields.ts'
import { isInSight, TextLayers } from './text_layers.ts'

interface PageRendered {
  readonly source: PDFPageView
  readonly error?: unknown
  /** What was drawn before is only stretched; something new may be on its way. */
  readonly cssTransform: boolean
  /** The part in sight of a page that is too large to be drawn whole. */
  readonly isDetailView: boolean
}

interface PdfViewOptions {
  /** Scrolls the pages, which lie in its only child. */
  readonly container: HTMLDivElement
  readonly pdf: OpenPdf
  readonly place: PdfPlace
  /** Those that the document has already. */
  readonly entries: readonly PdfEntry[]
  /** Where somebody was writing when it was left. */
  readonly field: FieldInHand | undefined
  readonly openLink: (link: PdfLink) => void
  /** A button of the document was pressed that does so. */
  readonly print: () => void
  readonly onFailed: () => void
  /** A page was jumped to. */
  readonly onJump: () => void
}

const zoomStep = 1.25
/** Drawn pages before and behind the one that is read. */
const keptAround = 2
/** A share of the window's height. */
const snapShare = 0.1
const [leastZoom, mostZoom] = [0.25, 8]

/** A document on the screen: its pages below each other, with the part around the place in sight drawn. */
export class PdfView {
  readonly texts: PageTexts
  readonly search: PdfSearch
  readonly entries: PdfEntries
  readonly marks: PdfMarks
  readonly pdf: OpenPdf
  readonly pageCount: number
  readonly #page = atom(0)
  /** The one that is read, from zero. */
  readonly pageProvider = atom((get) => get(this.#page))
  readonly #isDrawn = Promise.withResolvers<void>()
  readonly #container: HTMLDivElement
  readonly #viewer: PDFViewer
  readonly #sizes: PageSizes
  readonly #ending = new AbortController()
  readonly #onJump: () => void
  readonly #fields: ReturnType<typeof followFieldKeys>
  #zoom: number
  #width = 0

  constructor(options: PdfViewOptions) {
    const { container, pdf, place, entries, field, openLink, print, onFailed, onJump } = options
    const { library, document } = pdf
    const { signal } = this.#ending
    this.pdf = pdf
    this.pageCount = document.numPages
    this.#container = container
    this.#onJump = onJump
    this.#zoom = place.zoom
    const eventBus = new library.EventBus()
    const linkService = new (linkServiceOf(pdf, openLink))({ eventBus, ignoreDestinationZoom: true })
    this.#viewer = new library.PDFViewer({
      container,
      eventBus,
      linkService,
      removePageBorders: true,
      textLayerMode: 0,
      annotationMode: library.AnnotationMode.ENABLE_FORMS,
      annotationEditorMode: library.AnnotationEditorType.DISABLE,
      supportsPinchToZoom: false,
      // Whole pages, as long as they aren't huge: drawn in two steps they would be blurred first.
      capCanvasAreaFactor: -1,
      maxCanvasPixels: 2 ** 23,
      abortSignal: signal,
    } as ConstructorParameters<typeof library.PDFViewer>[0])
    // What is selected stays so in another size.
    this.#viewer.clearSelection = () => {}
    linkService.setViewer(this.#viewer)
    linkService.setDocument(document)
    this.entries = new PdfEntries({ document, container, entries, signal })
    this.texts = new PageTexts(pdf)
    const layers = new TextLayers({
      library,
      viewer: this.#viewer,
      selectedPages: () => selection.pages,
      changed: () => {
        this.search.mark()
        this.#forgetDistantPages()
        this.#checkPagesInSight()
      },
      signal,
    })
    const selection = new PdfSelection({ container, texts: this.texts, layers, signal })
    this.marks = new PdfMarks({
      container,
      viewer: this.#viewer,
      library,
      entries: this.entries,
      layers,
      selection,
    })
    this.search = new PdfSearch({
      texts: this.texts,
      selection,
      layers,
      pageInSight: () => store.get(this.#page),
      show: (place) => void this.#showPoint(place),
      isSeen: (place, height) => this.#isSeen(place, height),
      leaveFields: () => container.focus({ preventScroll: true }),
    })

    eventBus.on('pagesinit', () => {
      this.#sizes.turnTo(place.turn ?? 0)
      this.#fit()
      void this.#goTo(place)
    })
    eventBus.on('pagechanging', ({ pageNumber }: { pageNumber: number }) =>
      store.set(this.#page, pageNumber - 1),
    )
    eventBus.on('pagerendered', ({ source, error, cssTransform, isDetailView }: PageRendered) => {
      if (error) sayFailed(source.div)
      else delete source.div.dataset.failed
      if (!cssTransform && !isDetailView) void keepAsPicture(source)
      this.marks.show(source)
      this.#isDrawn.resolve()
      layers.wait()
    })
    eventBus.on('annotationlayerrendered', ({ source }: PageRendered) => {
      this.entries.lists.finish(source.div)
      // Without them, the page can be read all the same.
      showComments(source).catch(() => {})
      this.marks.show(source)
    })
    eventBus.on('namedaction', ({ action }: { readonly action: string }) => action === 'Print' && print())
    const goToPage = (page: number) => this.goToPage(page)
    this.#fields = followFieldKeys({ document, viewer: this.#viewer, eventBus, goToPage, signal }, field)
    container.addEventListener('scroll', () => layers.wait(), { passive: true, signal })
    // The engine would open a window of ours with the link's address.
    container.addEventListener('auxclick', (event) => event.preventDefault(), { signal })
    let height = container.clientHeight
    const sizes = new ResizeObserver(() => {
      this.#fit()
      if (container.clientHeight < height) this.search.showAgain(height)
      height = container.clientHeight
    })
    sizes.observe(container)
    signal.addEventListener('abort', () => sizes.disconnect())
    this.#sizes = new PageSizes(document, this.#viewer)
    this.#viewer.setDocument(document)
    // Without its first page it can show none.
    this.#viewer.pagesPromise?.catch(() => signal.aborted || onFailed())
    void this.isDrawn.then(() => this.#sizes.learnAll(signal))
  }

  /** Resolves with the first page that can be seen. */
  get isDrawn(): Promise<void> {
    return this.#isDrawn.promise
  }

  get place(): PdfPlace {
    const page = store.get(this.#page)
    const {
      offsetLeft = 0,
      offsetTop = 0,
      offsetWidth = 1,
      offsetHeight = 1,
    } = this.#viewer.getPageView(page)?.div ?? {}
    const across = (this.#container.scrollLeft - offsetLeft) / offsetWidth
    const offset = (this.#container.scrollTop - offsetTop) / offsetHeight
    return { page, offset, across, zoom: this.#zoom, turn: this.#viewer.pagesRotation }
  }

  /** From zero; nothing happens for a page that there isn't. */
  goToPage(page: number): void {
    if (!Number.isInteger(page) || page < 0 || page >= this.pageCount) return
    this.#viewer.currentPageNumber = page + 1
    this.#onJump()
  }

  get zoom(): number {
    return this.#zoom
  }

  changeZoom(to: ZoomChange): void {
    this.zoomTo(to === 'reset' ? 1 : this.#zoom * (to === 'larger' ? zoomStep : 1 / zoomStep))
  }

  /** By a quarter. The page that is read is then seen from its top. */
  turn(direction: 'clockwise' | 'back'): void {
    const page = store.get(this.#page)
    this.#sizes.turnTo(this.#viewer.pagesRotation + (direction === 'clockwise' ? 90 : -90))
    this.#fit(true)
    this.#container.scrollTop = this.#viewer.getPageView(page)?.div.offsetTop ?? 0
  }

  /** What lies under the point stays there. Without one the top of the page does. */
  zoomTo(zoom: number, point?: { readonly x: number; readonly y: number }): void {
    this.#zoom = Math.min(Math.max(zoom, leastZoom), mostZoom)
    const page = this.#viewer.getPageView(store.get(this.#page))?.div
    if (!point || !page) {
      this.#fit(true)
      return
    }
    const pages = this.#container
    const { left, top } = pages.getBoundingClientRect()
    const [x, y] = [point.x - left, point.y - top]
    // As parts of the page: what lies between pages has always the same size.
    const across = (pages.scrollLeft + x - page.offsetLeft) / page.offsetWidth
    const down = (pages.scrollTop + y - page.offsetTop) / page.offsetHeight
    this.#fit(true)
    pages.scrollTo(
      page.offsetLeft + across * page.offsetWidth - x,
      page.offsetTop + down * page.offsetHeight - y,
    )
  }

  /** After a finger: a page that is nearly in its place goes there. */
  snapWhenAtRest(): void {
    const snap = () => {
      const { scrollTop, clientHeight } = this.#container
      const here = store.get(this.#page)
      for (const page of [here, here + 1]) {
        const top = this.#viewer.getPageView(page)?.div.offsetTop ?? Number.NEGATIVE_INFINITY
        if (Math.abs(top - scrollTop) < clientHeight * snapShare)
          return this.#container.scrollTo({ top, behavior: 'smooth' })
      }
    }
    this.#container.addEventListener('scrollend', snap, { once: true, signal: this.#ending.signal })
  }

  get fieldInHand(): FieldInHand | undefined {
    return this.#fields.inHand
  }

  focus(): void {
    const place = this.#fields.field ?? this.#container
    place.focus({ preventScroll: true })
  }

  /** What is seen now, for as long as the document isn't open. */
  takePicture(): HTMLCanvasElement | undefined {
    const { clientWidth: width, clientHeight: height, scrollLeft, scrollTop } = this.#container
    // A page can be thinner than a pixel, and then there is nothing to copy.
    const drawn = [...this.#viewer.getCachedPageViews()].filter(
      ({ canvas }) => canvas && canvas.width > 0 && canvas.height > 0,
    )
    if (width === 0 || height === 0 || drawn.length === 0) return undefined
    const picture = Object.assign(document.createElement('canvas'), { width, height })
    const context = picture.getContext('2d')
    for (const { canvas, div } of drawn) {
      const [x, y] = [div.offsetLeft - scrollLeft, div.offsetTop - scrollTop]
      context?.drawImage(canvas as HTMLCanvasElement, x, y, div.offsetWidth, div.offsetHeight)
    }
    if (context) {
      this.marks.takePicture(context)
      pictureFields(this.#container, context)
    }
    return picture
  }

  close(): void {
    this.search.clear()
    this.#ending.abort()
    this.#viewer.setDocument(null as never)
    this.pdf.close()
  }

  /** The library keeps ten, and each takes many times what a person sees of it. */
  #forgetDistantPages(): void {
    const here = store.get(this.#page) + 1
    for (const view of this.#viewer.getCachedPageViews()) {
      const isDistant = Math.abs((view.id ?? here) - here) > keptAround && !isInSight(this.#viewer, view)
      // Whoever types goes on where they were.
      if (isDistant && !view.div.contains(globalThis.document.activeElement)) view.destroy()
    }
  }

  /** The library says nothing of a page that it can't even find. The others are well. */
  #checkPagesInSight(): void {
    const here = store.get(this.#page)
    for (const page of [here, here + 1]) {
      const view = this.#viewer.getPageView(page)
      if (view && !view.pdfPage) this.pdf.document.getPage(page + 1).catch(() => sayFailed(view.div))
    }
  }

  #fit(isForced = false): void {
    const { clientWidth } = this.#container
    const first = this.#viewer.getPageView(0)
    if (!first || clientWidth === 0 || (!isForced && clientWidth === this.#width)) return
    this.#width = clientWidth
    // The page is as wide as the whole pixels in its size.
    this.#viewer.currentScale = ((clientWidth + 0.01) / first.width) * first.scale * this.#zoom
    // A page that is whole in sight doesn't scroll.
    if (isForced) this.#container.dispatchEvent(new Event('fit'))
  }

  async #goTo({ page, offset, across = 0 }: PdfPlace): Promise<void> {
    const view = this.#viewer.getPageView(page)
    if (!view) return
    if (across > 0) this.#container.scrollLeft = view.div.offsetLeft + across * view.div.offsetWidth
    if (page === 0 && offset === 0) return
    const go = () => {
      this.#container.scrollTop = view.div.offsetTop + offset * view.div.offsetHeight
    }
    go()
    const { scrollTop } = this.#container
    await this.#sizes.learn(page)
    // Unless the person has gone on meanwhile.
    if (this.#container.scrollTop === scrollTop) go()
  }

  /** With the line that begins there, and not under the bar of the search. */
  #isSeen({ page, left, top }: PdfPoint, height = this.#container.clientHeight): boolean {
    const { div, viewport }: PDFPageView = this.#viewer.getPageView(page)
    const [x = 0, y = 0] = viewport.convertToViewportPoint(left, top)
    const [seen, drawn] = [this.#container.getBoundingClientRect(), div.getBoundingClientRect()]
    const [across, down] = [drawn.left + x - seen.left, drawn.top + y - seen.top]
    return across > 0 && across < seen.width && down > 0 && down < height - 2 * coveredByBar
  }

  async #showPoint(place: PdfPoint): Promise<void> {
    const { page, left, top } = place
    // Another size than the first page's would move the point out of sight again.
    await Promise.all([this.#sizes.learn(page - 1), this.#sizes.learn(page)])
    if (this.#ending.signal.aborted || this.#isSeen(place)) return
    this.#viewer.scrollPageIntoView({
      pageNumber: page + 1,
      destArray: [null, { name: 'XYZ' }, left, top, null],
      ignoreDestinationZoom: true,
      center: 'both',
    } as never)
  }
}

/**
 * Puts a finished picture in the place of what a page was drawn on. Without graphics hardware the engine copies whatever
 * can still be drawn on for every single frame.
 */
async function keepAsPicture(page: PDFPageView): Promise<void> {
  const view = page as unknown as { canvas: HTMLCanvasElement | null }
  const { canvas } = view
  // Where memory runs short it stays as it is.
  const bitmap = canvas && (await createImageBitmap(canvas).catch(() => undefined))
  if (!bitmap || view.canvas !== canvas || !canvas.isConnected) return
  const picture = canvas.cloneNode() as HTMLCanvasElement
  picture.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap)
  picture.append(...canvas.childNodes)
  canvas.replaceWith(picture)
  canvas.width = canvas.height = 0
  view.canvas = picture
}

function sayFailed(page: HTMLElement): void {
  page.dataset.failed = pair('无法显示此页', 'This page can’t be shown')
}
