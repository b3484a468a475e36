import type { PageViewport } from 'pdfjs-dist'
import type { PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'
import { plainSigns } from '../../../../protocol/plain_signs.ts'
import { markBesideWords } from './mark_beside_words.ts'
import { type PageContent, textContentOf } from './page_texts.ts'
import type { PdfLibrary } from './pdf_library.ts'

interface TextLayer {
  readonly element: HTMLElement
  /** What stands for each piece of the page's text, in its order. */
  readonly pieces: readonly HTMLElement[]
  /** To how the page is drawn now. */
  readonly fit: (viewport: PageViewport) => void
  /** The library keeps every layer, with its page and all that was drawn, until it is told. */
  readonly giveUp: () => void
}

interface TextLayersOptions {
  readonly library: PdfLibrary
  readonly viewer: PDFViewer
  /** From zero, where the selection begins and ends. */
  readonly selectedPages: () => readonly number[]
  readonly changed: () => void
  readonly signal: AbortSignal
}

const restMs = 100
const batchSize = 100
const [notDrawn, finished] = [0, 3]

export function isInSight({ container }: PDFViewer, { div }: PDFPageView): boolean {
  const [view, page] = [container.getBoundingClientRect(), div.getBoundingClientRect()]
  return page.bottom > view.top && page.top < view.bottom
}

/** Laid out in one go, a page of many words would hold up the window. */
function inBatches({ items, ...more }: PageContent): ReadableStream {
  let from = 0
  return new ReadableStream({
    async pull(stream) {
      await scheduler.postTask(() => {})
      stream.enqueue({ ...more, items: items.slice(from, from + batchSize) })
      from += batchSize
      if (from >= items.length) stream.close()
    },
  })
}

/**
 * Lets the pages in sight be selected. While they are scrolled they are pictures only: with text, fast ones stay white.
 * Where the selection begins and ends the text stays, and lies on the pages beside it too: otherwise the engine would go
 * on marking from the nearest words that there are.
 */
export class TextLayers {
  readonly #options: TextLayersOptions
  readonly #layers = new Map<number, TextLayer>()
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(options: TextLayersOptions) {
    const { selectedPages, signal } = options
    this.#options = options
    let known = ''
    const follow = () => {
      const pages = `${selectedPages()}`
      if (pages !== known) this.wait()
      known = pages
    }
    document.addEventListener('selectionchange', follow, { signal })
    signal.addEventListener('abort', () => {
      clearTimeout(this.#timer)
      for (const page of this.#layers.keys()) this.#giveUp(page)
    })
  }

  /** To be called whenever something moves or has been drawn anew. */
  wait(): void {
    clearTimeout(this.#timer)
    if (!this.#options.signal.aborted) this.#timer = setTimeout(() => void this.#fill(), restMs)
  }

  /** None of a page that hasn't been at rest in sight lately, unless the selection begins or ends near it. */
  piecesOf(page: number): readonly HTMLElement[] | undefined {
    const layer = this.#layers.get(page)
    return layer?.element.isConnected ? layer.pieces : undefined
  }

  async #fill(): Promise<void> {
    const { viewer, changed, signal } = this.#options
    for (const [page, { element, fit }] of this.#layers) {
      const { renderingState, viewport }: PDFPageView = viewer.getPageView(page)
      const isLeft = renderingState === notDrawn && !this.#isSelectedNear(page)
      if (isLeft || !element.isConnected) this.#giveUp(page)
      else fit(viewport)
    }
    const drawn = [...viewer.getCachedPageViews()].filter(
      (view) => isInSight(viewer, view) && view.renderingState === finished,
    )
    const selected = this.#options.selectedPages().flatMap((page) => [page - 1, page, page + 1])
    const views = new Set([...drawn, ...selected.map((page): PDFPageView => viewer.getPageView(page))])
    const waiting = [...views].filter((view) => view && !this.piecesOf((view.id ?? 0) - 1))
    await Promise.all(waiting.map((view) => this.#add(view)))
    if (!signal.aborted) changed()
  }

  #isSelectedNear(page: number): boolean {
    return this.#options.selectedPages().some((selected) => Math.abs(selected - page) <= 1)
  }

  #giveUp(page: number): void {
    this.#layers.get(page)?.giveUp()
    this.#layers.delete(page)
  }

  async #add(view: PDFPageView): Promise<void> {
    const { pdfPage, viewport, id, div } = view
    if (!pdfPage || id === null) return
    const { library, signal } = this.#options
    let pieces: HTMLElement[] = []
    const content = await textContentOf(pdfPage).catch(() => undefined)
    if (!content || signal.aborted) return
    const builder = new library.TextLayerBuilder({
      pdfPage: { streamTextContent: () => inBatches(content) } as never,
      abortSignal: signal,
      highlighter: {
        setTextMapping: (elements: HTMLElement[]) => {
          pieces = elements
        },
        enable() {},
        disable() {},
      } as never,
      onAppend: (element: HTMLElement) => {
        // It may have been drawn in another size meanwhile.
        if (signal.aborted || view.viewport !== viewport || this.piecesOf(id - 1)) return
        // What is copied from here is searched elsewhere.
        for (const piece of pieces) piece.textContent = plainSigns(piece.textContent)
        div.append(element)
        markBesideWords(element, signal)
        this.#giveUp(id - 1)
        const remove = element.remove.bind(element)
        // The library calls it for all that lies over a page's picture.
        element.remove = () => this.#isSelectedNear(id - 1) || remove()
        this.#layers.set(id - 1, {
          element,
          pieces,
          fit: (drawn) => void builder.render({ viewport: drawn } as never),
          giveUp: () => {
            builder.cancel()
            remove()
          },
        })
      },
    })
    await builder.render({ viewport } as never).catch(() => {})
    if (!builder.div.isConnected) builder.cancel()
  }
}
