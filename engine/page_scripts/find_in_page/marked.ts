import type { MatchPiece, MatchPlaces } from '../../../protocol/page_reports.ts'
import { type Box, boxAround } from './box.ts'
import type { FieldMatch, TextMatch } from './find_matches.ts'
import { textInField } from './page_text.ts'

/** Something in the frame that has marks: a match, or the element of another frame with matches of its own. */
export interface Marked {
  /** What holds it. */
  readonly element: Element
  /** Boxes that stay the same as long as it rests. */
  locate(): readonly Box[]
  /** What to mark, when it has been located there. */
  marksAt(boxes: readonly Box[]): { readonly others: readonly Box[]; readonly active: readonly Box[] }
}

export class MarkedText implements Marked {
  readonly element: Element
  isActive = false
  readonly #match: TextMatch
  readonly #text: string

  constructor(match: TextMatch) {
    const { startContainer, startOffset, endContainer, endOffset } = match
    this.element = startContainer.parentElement ?? (startContainer.parentNode as ShadowRoot).host
    this.#match = match
    this.#text =
      startContainer === endContainer
        ? startContainer.data.slice(startOffset, endOffset)
        : String(liveRange(match))
  }

  isAt(other: MarkedWords): boolean {
    if (!(other instanceof MarkedText)) return false
    const { startContainer, startOffset } = this.#match
    return startContainer === other.#match.startContainer && startOffset === other.#match.startOffset
  }

  locate(): readonly Box[] {
    const range = liveRange(this.#match)
    // The page may have put other words there.
    return range && String(range) === this.#text ? joinInLines(range.getClientRects()) : []
  }

  marksAt(boxes: readonly Box[]) {
    return marksOf(this, boxes)
  }

  get start(): Node {
    return this.#match.startContainer
  }

  /** Below zero when it begins before what is selected, zero when it begins in it. */
  compareWith(selected: Range): number {
    const { startContainer, startOffset } = this.#match
    // What a component draws by itself can't be compared.
    if (startContainer.getRootNode() !== selected.startContainer.getRootNode()) return -1
    const isBehind = startContainer === selected.endContainer && startOffset === selected.endOffset
    return isBehind ? 1 : selected.comparePoint(startContainer, startOffset)
  }

  select(): void {
    const { startContainer, startOffset, endContainer, endOffset } = this.#match
    getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
  }
}

export class MarkedField implements Marked {
  readonly element: Element
  isActive = false
  readonly #match: FieldMatch
  readonly #text: string | undefined

  constructor(match: FieldMatch) {
    this.element = match.field
    this.#match = match
    this.#text = textInField(match.field)
  }

  isAt({ element }: MarkedWords): boolean {
    return element === this.element
  }

  locate(): readonly Box[] {
    return textInField(this.element) === this.#text ? [...this.element.getClientRects()] : []
  }

  marksAt(boxes: readonly Box[]) {
    return marksOf(this, boxes)
  }

  get start(): Node {
    return this.element
  }

  compareWith(selected: Range): number {
    const { element } = this
    if (element.getRootNode() !== selected.startContainer.getRootNode()) return -1
    const isTypedIn = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
    if (element !== document.activeElement || !isTypedIn) return selected.comparePoint(element, 0)
    if (this.#match.start < (element.selectionStart ?? 0)) return -1
    return this.#match.start < (element.selectionEnd ?? Number.POSITIVE_INFINITY) ? 0 : 1
  }

  select(): void {
    const { element } = this
    if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) return
    // Some, as for an e-mail address, can only be selected whole.
    if (element.selectionStart === null) element.select()
    else element.setSelectionRange(this.#match.start, this.#match.end)
  }
}

export type MarkedWords = MarkedText | MarkedField

function marksOf({ isActive }: MarkedWords, boxes: readonly Box[]) {
  return isActive ? { others: [], active: boxes } : { others: boxes, active: [] }
}

/** A word that is partly bold is still one word. */
function joinInLines(pieces: Iterable<Box>): readonly Box[] {
  const joined: Box[] = []
  for (const piece of pieces) {
    const last = joined.at(-1)
    const isBeside = last && piece.left <= last.right + 1 && piece.right >= last.left - 1
    if (isBeside && piece.top < last.bottom && piece.bottom > last.top)
      joined[joined.length - 1] = boxAround([last, piece])
    else joined.push(piece)
  }
  return joined
}

/** One for all: the engine keeps every range up to date with the document until it is collected. */
const range = new Range()

function liveRange({ startContainer, startOffset, endContainer, endOffset }: TextMatch): Range | undefined {
  if (startOffset > startContainer.length || endOffset > endContainer.length) return undefined
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  return range
}

export class MarkedFrame implements Marked {
  readonly element: HTMLElement
  readonly #places: MatchPlaces

  constructor(element: HTMLElement, places: MatchPlaces) {
    this.element = element
    this.#places = places
  }

  locate(): readonly Box[] {
    return [...this.element.getClientRects()]
  }

  marksAt([frame]: readonly Box[]) {
    if (!frame) return { others: [], active: [] }
    const { offsetWidth, offsetHeight, clientLeft, clientTop } = this.element
    const { paddingLeft, paddingTop } = getComputedStyle(this.element)
    const scaleX = scaleOf(frame.right - frame.left, offsetWidth)
    const scaleY = scaleOf(frame.bottom - frame.top, offsetHeight)
    const left = frame.left + (clientLeft + Number.parseFloat(paddingLeft)) * scaleX
    const top = frame.top + (clientTop + Number.parseFloat(paddingTop)) * scaleY
    const toBox = ([x, y, width, height]: MatchPiece): Box => ({
      left: left + x * scaleX,
      top: top + y * scaleY,
      right: left + (x + width) * scaleX,
      bottom: top + (y + height) * scaleY,
    })
    return { others: this.#places.others.map(toBox), active: this.#places.active.map(toBox) }
  }
}

/** The size that the page has laid out is only known in whole pixels. */
function scaleOf(drawn: number, laidOut: number): number {
  return Math.abs(drawn - laidOut) < 1 ? 1 : drawn / laidOut
}
