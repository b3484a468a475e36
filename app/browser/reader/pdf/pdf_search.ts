import type { SearchedContent } from '../presentation/presentation.ts'
import { findInText, type TextMatch } from './find_in_text.ts'
import type { PageTexts } from './page_texts.ts'
import type { TextLayers } from './text_layers.ts'

interface PdfSearchOptions {
  readonly texts: PageTexts
  readonly layers: TextLayers
  readonly show: (page: number, point: { readonly left: number; readonly top: number }) => void
}

interface PdfMatch {
  /** From zero. */
  readonly page: number
  readonly place: TextMatch
}

interface PdfSearchResult {
  readonly matchCount: number | undefined
  /** From zero. */
  readonly activeMatchIndex: number | undefined
}

const marks = { others: 'pdf-match', active: 'pdf-active-match' } as const

/** Searches a document page by page and tells at once what it has found. */
export class PdfSearch implements Pick<SearchedContent, 'prepare' | 'search' | 'step' | 'clear'> {
  /** Hears the results. */
  report: ((result: PdfSearchResult) => void) | undefined
  readonly #options: PdfSearchOptions
  #matches: PdfMatch[] = []
  #active = 0

  constructor(options: PdfSearchOptions) {
    this.#options = options
  }

  /** Reading takes longer than searching: it begins before anything is typed. */
  async prepare(): Promise<void> {
    const { texts } = this.#options
    for (let page = 0; page < texts.count; page++) await texts.read(page)
  }

  async search(query: string): Promise<void> {
    const { texts } = this.#options
    await this.clear()
    const matches = this.#matches
    for (let page = 0; page < texts.count; page++) {
      const found = findInText(await texts.read(page), query)
      // Another search has begun, or this one was given up.
      if (this.#matches !== matches) return
      if (found.length === 0) continue
      matches.push(...found.map((place) => ({ page, place })))
      this.#tell()
      if (matches.length === found.length) await this.#showActive()
      else this.mark()
    }
    if (matches.length === 0) this.report?.({ matchCount: 0, activeMatchIndex: undefined })
  }

  async step(forward: boolean): Promise<void> {
    const count = this.#matches.length
    if (count === 0) return
    this.#active = (this.#active + (forward ? 1 : -1) + count) % count
    this.#tell()
    await this.#showActive()
  }

  async clear(): Promise<void> {
    this.#matches = []
    this.#active = 0
    for (const name of Object.values(marks)) CSS.highlights.delete(name)
  }

  /** On the pages that have their text now. */
  mark(): void {
    if (this.#matches.length === 0) return
    const { layers } = this.#options
    const ranges = { others: new Highlight(), active: new Highlight() }
    for (const [index, { page, place }] of this.#matches.entries()) {
      const pieces = layers.piecesOf(page)
      if (!pieces) continue
      for (const { piece, from, to } of place) {
        const text = pieces[piece]?.firstChild
        if (!(text instanceof Text) || text.length < to) continue
        const range = new StaticRange({
          startContainer: text,
          startOffset: from,
          endContainer: text,
          endOffset: to,
        })
        ranges[index === this.#active ? 'active' : 'others'].add(range)
      }
    }
    for (const kind of ['others', 'active'] as const) CSS.highlights.set(marks[kind], ranges[kind])
  }

  #tell(): void {
    this.report?.({ matchCount: this.#matches.length, activeMatchIndex: this.#active })
  }

  async #showActive(): Promise<void> {
    const active = this.#matches[this.#active]
    if (!active) return
    this.mark()
    const { pieces } = await this.#options.texts.read(active.page)
    const piece = pieces[active.place[0].piece]
    if (piece) this.#options.show(active.page, piece)
  }
}
