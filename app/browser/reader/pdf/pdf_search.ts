import type { SearchStart } from '../../../../protocol/page_views.ts'
import { wordsToFind } from '../../../../protocol/words_to_find.ts'
import type { SearchedContent } from '../presentation/presentation.ts'
import { findInText, type TextMatch } from './find_in_text.ts'
import type { PageTexts } from './page_texts.ts'
import type { PdfSelection } from './pdf_selection.ts'
import type { TextLayers } from './text_layers.ts'
import { type TextPlace, textOf } from './text_span.ts'

interface PdfSearchOptions {
  readonly texts: PageTexts
  readonly selection: Pick<PdfSelection, 'current'>
  readonly layers: TextLayers
  /** From zero. */
  readonly pageInSight: () => number
  readonly show: (place: PdfPoint) => void
  /** Also in a document of another height. */
  readonly isSeen: (place: PdfPoint, height?: number) => boolean
  /** Takes the keyboard from the document's fields. */
  readonly leaveFields: () => void
}

/** In the page's own measure. */
export interface PdfPoint {
  /** From zero. */
  readonly page: number
  readonly left: number
  readonly top: number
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

interface SearchedFrom {
  readonly from: number
  /** On that page: the first match is the one there or behind it. */
  readonly near?: TextPlace | undefined
  readonly showFirst: () => void
}

function isFrom(place: TextPlace, { piece, from }: TextMatch[0]): boolean {
  return piece === place.piece ? from >= place.offset : piece > place.piece
}

/** Searches a document page by page and tells at once what it has found. */
export class PdfSearch implements Omit<SearchedContent, 'key'> {
  /** Hears the results. */
  report: ((result: PdfSearchResult) => void) | undefined
  readonly #options: PdfSearchOptions
  #text = ''
  #matches: PdfMatch[] = []
  #active = 0
  /** To be selected as soon as its page has its text. */
  #left: PdfMatch | undefined
  /** Where something was when the person asked for the search. Its field ends their selection. */
  #selected: TextPlace | undefined
  /** Nothing moves for somebody who only opens the search. */
  #isToBeShown = false

  constructor(options: PdfSearchOptions) {
    this.#options = options
  }

  get query(): PdfQuery | undefined {
    return this.#text === '' ? undefined : { text: this.#text, active: this.#active }
  }

  async selectedWords(): Promise<string> {
    const { selection, texts } = this.#options
    const span = selection.current
    // It goes on over pages: nobody looks for that.
    if (!span || span.start.page !== span.end.page) return ''
    await texts.read(span.start.page)
    return wordsToFind(textOf(span, texts) ?? '')
  }

  /** Reading takes longer than searching: it begins before anything is typed, and ends with the next search. */
  async prepare(): Promise<void> {
    const { texts, selection } = this.#options
    this.#selected = selection.current?.start
    const matches = this.#matches
    for (let page = 0; page < texts.count && this.#matches === matches; page++) await texts.read(page)
  }

  /** From the page in sight on, and around the end. */
  async search(text: string, start: SearchStart): Promise<void> {
    const inSight = this.#options.pageInSight()
    const selected = this.#selected
    this.#selected = undefined
    // The last letter has led to the middle of the screen, where its page need not be the one that is read.
    const shown = this.#isToBeShown ? undefined : this.#matches[this.#active]?.page
    const active = shown ?? selected?.page ?? inSight
    const from = Math.abs(active - inSight) > 1 ? inSight : active
    const near = selected?.page === from ? selected : undefined
    this.#isToBeShown = start === 'reopened'
    const showFirst = () => (this.#isToBeShown ? this.mark() : this.#showActive())
    await this.#find({ text, active: 0 }, { from, near, showFirst })
    if (this.#text !== text) return
    const [first] = this.#matches[this.#active]?.place ?? []
    const isSelected = first && first.piece === near?.piece && first.from === near.offset
    if (start === 'previous' || (start === 'next' && isSelected)) await this.step(start === 'next')
  }

  /** Nothing moves: the person has come back to where they were. */
  async resume(query: PdfQuery): Promise<void> {
    await this.#find(query, { from: 0, showFirst: () => this.mark() })
  }

  async #find({ text, active }: PdfQuery, { from, near, showFirst }: SearchedFrom): Promise<void> {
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
      if (isFirst && page === near?.page) {
        const first = found.findIndex(([part]) => isFrom(near, part))
        this.#active = Math.max(first, 0)
      }
      this.#tell()
      if (isFirst) showFirst()
      else if (layers.piecesOf(page)) this.mark()
    }
    if (matches.length === 0) this.report?.({ matchCount: 0, activeMatchIndex: undefined })
  }

  async step(forward: boolean): Promise<void> {
    const count = this.#matches.length
    if (count === 0) return
    const isWaiting = this.#isOutOfSight()
    this.#isToBeShown = false
    this.#active = (this.#active + (forward ? Number(!isWaiting) : -1) + count) % count
    this.#tell()
    this.#showActive()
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
    const isOutOfSight = this.#isOutOfSight()
    void this.clear()
    // Whoever fills in a form meanwhile goes on there. After any wait, each form would have the keyboard back.
    if (!match || isOutOfSight || document.activeElement?.closest('.annotationLayer')) return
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

  /** The document has got lower. Whoever has scrolled on since reads something else. */
  showAgain(heightBefore: number): void {
    const place = this.#findActive()
    if (place && this.#options.isSeen(place, heightBefore)) this.#options.show(place)
  }

  #showActive(): void {
    this.mark()
    const place = this.#findActive()
    if (place) this.#options.show(place)
  }

  /** Nobody has come to the match yet. */
  #isOutOfSight(): boolean {
    const place = this.#isToBeShown ? this.#findActive() : undefined
    return place !== undefined && !this.#options.isSeen(place)
  }

  #findActive(): PdfPoint | undefined {
    const active = this.#matches[this.#active]
    if (!active) return undefined
    const [{ piece: index, from, to }] = active.place
    const piece = this.#options.texts.alreadyRead(active.page)?.pieces[index]
    if (!piece) return undefined
    // A piece may be a whole line, of which little is in sight when the page is enlarged.
    const left = piece.left + (piece.width * (from + to)) / 2 / piece.length
    return { page: active.page, left, top: piece.top }
  }
}
