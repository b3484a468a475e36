import type { SearchedContent } from '../presentation/presentation.ts'
import { findInText, type TextMatch } from './find_in_text.ts'
import type { PageTexts } from './page_texts.ts'
import type { TextLayers } from './text_layers.ts'

interface PdfSearchOptions {
  readonly texts: PageTexts
  readonly layers: TextLayers
  /** From zero. */
  readonly pageInSight: () => number
  readonly show: (page: number, point: { readonly left: number; readonly top: number }) => void
  /** Takes the keyboard from the document's fields. */
  readonly leaveFields: () => void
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

/** Pages that have been read are searched without any wait, and a thousand of them would hold up the next letter. */
const longestTurnMs = 10

const marks = { others: 'pdf-match', active: 'pdf-active-match' } as const

/** A search that goes on when its document is open again. */
export interface PdfQuery {
  readonly text: string
  /** The match that the person has come to, from zero. */
  readonly active: number
}

/** Searches a document page by page and tells at once what it has found. */
export class PdfSearch implements Pick<SearchedContent, 'prepare' | 'search' | 'step' | 'clear' | 'finish'> {
  /** Hears the results. */
  report: ((result: PdfSearchResult) => void) | undefined
  readonly #options: PdfSearchOptions
  #text = ''
  #matches: PdfMatch[] = []
  #active = 0
  /** To be selected as soon as its page has its text. */
  #left: PdfMatch | undefined

  constructor(options: PdfSearchOptions) {
    this.#options = options
  }

  get query(): PdfQuery | undefined {
    return this.#text === '' ? undefined : { text: this.#text, active: this.#active }
  }

  /** Reading takes longer than searching: it begins before anything is typed, and ends with the next search. */
  async prepare(): Promise<void> {
    const { texts } = this.#options
    const matches = this.#matches
    for (let page = 0; page < texts.count && this.#matches === matches; page++) await texts.read(page)
  }

  /** From the page in sight on, and around the end. */
  async search(text: string): Promise<void> {
    const inSight = this.#options.pageInSight()
    // The last letter has led to the middle of the screen, where its page need not be the one that is read.
    const active = this.#matches[this.#active]?.page ?? inSight
    const from = Math.abs(active - inSight) > 1 ? inSight : active
    await this.#find({ text, active: 0 }, { from, showFirst: () => this.#showActive() })
  }

  /** Nothing moves: the person has come back to where they were. */
  async resume(query: PdfQuery): Promise<void> {
    await this.#find(query, { from: 0, showFirst: () => this.mark() })
  }

  async #find(
    { text, active }: PdfQuery,
    { from, showFirst }: { readonly from: number; readonly showFirst: () => void },
  ): Promise<void> {
    const { texts, layers } = this.#options
    await this.clear()
    this.#text = text
    this.#active = active
    const matches = this.#matches
    let earlier = 0
    let turnEndsAt = performance.now() + longestTurnMs
    for (let step = 0; step < texts.count; step++) {
      if (performance.now() > turnEndsAt) {
        await scheduler.postTask(() => {})
        turnEndsAt = performance.now() + longestTurnMs
      }
      const page = (from + step) % texts.count
      const found = findInText(await texts.read(page), text)
      // Another search has begun, or this one was given up.
      if (this.#matches !== matches) return
      if (found.length === 0) continue
      const isFirst = matches.length === 0
      const at = page < from ? earlier : matches.length
      matches.splice(at, 0, ...found.map((place) => ({ page, place })))
      if (page < from) earlier += found.length
      // It stays the same one, with more before it.
      if (!isFirst && at <= this.#active) this.#active += found.length
      this.#tell()
      if (isFirst) showFirst()
      else if (layers.piecesOf(page)) this.mark()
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
    this.#text = ''
    this.#matches = []
    this.#active = 0
    this.#left = undefined
    for (const name of Object.values(marks)) CSS.highlights.delete(name)
  }

  async finish(): Promise<void> {
    const match = this.#matches[this.#active]
    void this.clear()
    // Whoever fills in a form meanwhile goes on there.
    if (!match || document.activeElement?.closest('.annotationLayer')) return
    this.#options.leaveFields()
    this.#left = match
    this.#selectLeft()
  }

  #selectLeft(): void {
    const pieces = this.#left && this.#options.layers.piecesOf(this.#left.page)
    if (!this.#left || !pieces) return
    const { place } = this.#left
    this.#left = undefined
    const [first, last = first] = [place[0], place.at(-1)]
    const [start, end] = [pieces[first.piece]?.firstChild, pieces[last.piece]?.firstChild]
    if (start instanceof Text && end instanceof Text && first.from <= start.length && last.to <= end.length)
      getSelection()?.setBaseAndExtent(start, first.from, end, last.to)
  }

  /** On the pages that have their text now. */
  mark(): void {
    this.#selectLeft()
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
    const [{ piece: index, from, to }] = active.place
    const piece = pieces[index]
    if (!piece) return
    // A piece may be a whole line, of which little is in sight when the page is enlarged.
    const left = piece.left + (piece.width * (from + to)) / 2 / piece.length
    this.#options.show(active.page, { left, top: piece.top })
  }
}
