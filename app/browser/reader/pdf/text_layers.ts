import type { PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'
import { plainSigns } from '../../../../protocol/plain_signs.ts'
import { markBesideWords } from './mark_beside_words.ts'
import { textOptions } from './page_texts.ts'
import type { PdfLibrary } from './pdf_library.ts'

interface TextLayer {
  readonly element: HTMLElement
  /** What stands for each piece of the page's text, in its order. */
  readonly pieces: readonly HTMLElement[]
  /** The library keeps every layer, with its page and all that was drawn, until it is told. */
  readonly giveUp: () => void
}

const restMs = 100
const finished = 3

export function isInSight({ container }: PDFViewer, { div }: PDFPageView): boolean {
  const [view, page] = [container.getBoundingClientRect(), div.getBoundingClientRect()]
  return page.bottom > view.top && page.top < view.bottom
}

/** Lets the pages in sight be selected. While they are scrolled they are pictures only: with text, fast ones stay white. */
export class TextLayers {
  readonly #library: PdfLibrary
  readonly #viewer: PDFViewer
  readonly #changed: () => void
  readonly #signal: AbortSignal
  readonly #layers = new Map<number, TextLayer>()
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    { library, viewer, signal }: { library: PdfLibrary; viewer: PDFViewer; signal: AbortSignal },
    changed: () => void,
  ) {
    this.#library = library
    this.#viewer = viewer
    this.#changed = changed
    this.#signal = signal
    signal.addEventListener('abort', () => {
      clearTimeout(this.#timer)
      for (const page of this.#layers.keys()) this.#giveUp(page)
    })
  }

  /** To be called whenever something moves or has been drawn anew. */
  wait(): void {
    clearTimeout(this.#timer)
    if (!this.#signal.aborted) this.#timer = setTimeout(() => void this.#fill(), restMs)
  }

  /** None while the page isn't at rest in sight. */
  piecesOf(page: number): readonly HTMLElement[] | undefined {
    const layer = this.#layers.get(page)
    return layer?.element.isConnected ? layer.pieces : undefined
  }

  async #fill(): Promise<void> {
    for (const page of this.#layers.keys()) if (!this.piecesOf(page)) this.#giveUp(page)
    const waiting = [...this.#viewer.getCachedPageViews()].filter((view) => {
      return (
        isInSight(this.#viewer, view) &&
        view.renderingState === finished &&
        !this.piecesOf((view.id ?? 0) - 1)
      )
    })
    await Promise.all(waiting.map((view) => this.#add(view)))
    if (!this.#signal.aborted) this.#changed()
  }

  #giveUp(page: number): void {
    this.#layers.get(page)?.giveUp()
    this.#layers.delete(page)
  }

  async #add(view: PDFPageView): Promise<void> {
    const { pdfPage, viewport, id, div } = view
    if (!pdfPage || id === null) return
    let pieces: HTMLElement[] = []
    const builder = new this.#library.TextLayerBuilder({
      pdfPage,
      abortSignal: this.#signal,
      highlighter: {
        setTextMapping: (elements: HTMLElement[]) => {
          pieces = elements
        },
        enable() {},
        disable() {},
      } as never,
      onAppend: (element: HTMLElement) => {
        // It may have been drawn in another size meanwhile.
        if (this.#signal.aborted || view.viewport !== viewport || this.piecesOf(id - 1)) return
        // What is copied from here is searched elsewhere.
        for (const piece of pieces) piece.textContent = plainSigns(piece.textContent)
        div.append(element)
        markBesideWords(element, this.#signal)
        this.#giveUp(id - 1)
        this.#layers.set(id - 1, { element, pieces, giveUp: () => builder.cancel() })
      },
    })
    await builder.render({ viewport, textContentParams: textOptions } as never).catch(() => {})
    if (!builder.div.isConnected) builder.cancel()
  }
}
