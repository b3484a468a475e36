import type { FormulaDrawing } from '../../../design/formulas/formula_drawing.ts'
import { type DrawnText, drawText } from './draw_text.ts'
import type { BlockLines, PageMeasures } from './paginate.ts'
import styles from './ReaderText.module.css'
import type { ReaderBlock, ReaderDocument, ReaderSpan } from './reader_document.ts'
import { dressArticle, type ReaderLook } from './reader_look.ts'

/** Measuring a few blocks together takes the engine hardly longer than one of them. */
const charactersAtOnce = 4000
/** The line of a root reaches a little out of its formula. */
const overhang = 4

/** Lays out an article's blocks where nobody sees them, with the styles that they are shown with. */
export class TextMeasure {
  readonly scales = new Map<ReaderSpan, number>()
  readonly #blocks: readonly ReaderBlock[]
  readonly #formulas: FormulaDrawing | undefined
  readonly #page: PageMeasures
  readonly #holder = document.createElement('div')
  #drawn = new Map<number, DrawnText>()

  constructor(
    article: ReaderDocument,
    look: ReaderLook,
    page: PageMeasures,
    formulas: FormulaDrawing | undefined,
  ) {
    this.#blocks = article.blocks
    this.#page = page
    this.#formulas = formulas
    dressArticle(this.#holder, article, look)
    this.#holder.classList.add(styles.measure ?? '')
    this.#holder.style.width = `${page.width}px`
    document.body.append(this.#holder)
  }

  end(): void {
    this.#holder.remove()
  }

  readonly linesOf = (index: number): BlockLines => {
    if (!this.#drawn.has(index)) this.#drawFrom(index)
    const block = this.#blocks[index] as ReaderBlock
    const drawn = this.#drawn.get(index) as DrawnText
    return block.spans.some(({ math }) => math)
      ? new FormulaLines(block, drawn, (start, end) => this.#heightOf(block, start, end))
      : new EvenLines(block, drawn)
  }

  #drawFrom(first: number): void {
    this.#drawn = new Map()
    for (let index = first, length = 0; index < this.#blocks.length && length < charactersAtOnce; index++) {
      const block = this.#blocks[index] as ReaderBlock
      if (!block.imageUrl) this.#drawn.set(index, drawText(block, { formulas: this.#formulas }))
      length += block.text.length
    }
    this.#holder.replaceChildren(...Array.from(this.#drawn.values(), ({ element }) => element))
    for (const [index, drawn] of this.#drawn) this.#shrinkFormulas(this.#blocks[index] as ReaderBlock, drawn)
  }

  /** One that is too wide or too high for a page is drawn smaller. */
  #shrinkFormulas({ spans }: ReaderBlock, { parts }: DrawnText): void {
    const formulas = parts.flatMap(({ node }) =>
      node instanceof HTMLElement && node.localName !== 'img' ? [node] : [],
    )
    // All are looked at before the first one changes, or each would lay the block out once more.
    const scales = formulas.map(({ scrollWidth, offsetHeight, clientWidth }) => {
      const room = Math.min(clientWidth + overhang, this.#page.width)
      return Math.min(room / scrollWidth, this.#page.height / offsetHeight)
    })
    for (const [index, span] of spans.filter(({ math }) => math).entries()) {
      const [formula, scale = 1] = [formulas[index], scales[index]]
      if (!formula || scale >= 1) continue
      this.scales.set(span, scale)
      formula.style.fontSize = `${scale}em`
    }
  }

  /** The height of a part of the block alone, as a page shows it. */
  #heightOf(block: ReaderBlock, start: number, end: number): number {
    const { element } = drawText(block, { start, end, formulas: this.#formulas, scales: this.scales })
    this.#holder.append(element)
    const { height } = element.getBoundingClientRect()
    element.remove()
    return height
  }
}

/** Each line of the block is as high as the next, so their count says everything. */
class EvenLines implements BlockLines {
  readonly #text: string
  readonly #characters: CharacterPlaces
  readonly #isCode: boolean
  readonly #lineHeight: number
  /** Above the first line. */
  readonly #padding: number
  readonly #count: number
  #taken = 0
  #end = 0

  constructor({ text, kind }: ReaderBlock, drawn: DrawnText) {
    this.#text = text
    this.#isCode = kind === 'code'
    this.#characters = new CharacterPlaces(text, drawn)
    const { lineHeight, paddingTop } = getComputedStyle(drawn.element)
    this.#lineHeight = Number.parseFloat(lineHeight)
    this.#padding = Number.parseFloat(paddingTop)
    const height = this.#characters.height - this.#padding
    this.#count = Math.max(1, Math.round(height / this.#lineHeight))
  }

  take(height: number): { end: number; height: number } {
    const above = this.#taken === 0 ? this.#padding : 0
    const fitting = Math.max(Math.floor((height - above) / this.#lineHeight), 0)
    const count = Math.min(fitting, this.#count - this.#taken)
    if (count === 0) return { end: this.#end, height: 0 }
    this.#taken += count
    this.#end = this.#taken === this.#count ? this.#text.length : this.#startOf(this.#taken)
    return { end: this.#end, height: above + count * this.#lineHeight }
  }

  #startOf(line: number): number {
    let [low, high] = [this.#end, this.#text.length]
    while (low < high) {
      const middle = (low + high) >> 1
      const { top, bottom } = this.#characters.at(middle) ?? { top: Infinity, bottom: Infinity }
      if (((top + bottom) / 2 - this.#padding) / this.#lineHeight >= line) high = middle
      else low = middle + 1
    }
    // A blank at the end of a line belongs to it, though it is not drawn.
    while (!this.#isCode && this.#text[low] === ' ') low++
    return low
  }
}

/** Formulas make lines higher, so that only the text itself, laid out up to there, tells where a page ends. */
class FormulaLines implements BlockLines {
  readonly #lines: readonly LineStart[]
  readonly #heightOf: (start: number, end: number) => number
  #taken = 0

  constructor({ text }: ReaderBlock, drawn: DrawnText, heightOf: (start: number, end: number) => number) {
    const places = new CharacterPlaces(text, drawn)
    this.#heightOf = heightOf
    this.#lines = [{ offset: 0, top: 0 }, ...places.lineStarts(), { offset: text.length, top: places.height }]
  }

  take(height: number): { end: number; height: number } {
    const start = this.#lines[this.#taken] ?? { offset: 0, top: 0 }
    const heightTo = (line: number) => this.#heightOf(start.offset, this.#lines[line]?.offset ?? 0)
    // To draw all that is left for each page would take minutes where a paragraph has thousands of formulas.
    const last = this.#lines.length - 1
    let line = this.#lines.findLastIndex(({ top }) => top - start.top <= height)
    line = Math.min(Math.max(line, this.#taken), last)
    let taken = line > this.#taken ? heightTo(line) : 0
    while (taken > height) taken = --line > this.#taken ? heightTo(line) : 0
    while (line < last) {
      const more = heightTo(line + 1)
      if (more > height) break
      taken = more
      line++
    }
    this.#taken = line
    return { end: this.#lines[line]?.offset ?? 0, height: taken }
  }
}

interface LineStart {
  readonly offset: number
  readonly top: number
}

interface CharacterPlace {
  readonly top: number
  readonly bottom: number
}

/** Where each character of a block stands in it. */
class CharacterPlaces {
  readonly height: number
  readonly #text: string
  readonly #parts: DrawnText['parts']
  readonly #top: number
  readonly #range = document.createRange()

  constructor(text: string, { element, parts }: DrawnText) {
    const { top, height } = element.getBoundingClientRect()
    this.#text = text
    this.#parts = parts
    this.#top = top
    this.height = height
  }

  /** A blank at the end of a line has no place of its own: then that of what follows. */
  at(offset: number): CharacterPlace | undefined {
    for (let at = offset; at < this.#text.length; at++) {
      const place = this.#placeOf(at)
      if (place) return place
    }
    return undefined
  }

  /** But for the first line. */
  lineStarts(): readonly LineStart[] {
    const starts: LineStart[] = []
    let bottom = Infinity
    for (let offset = 0; offset < this.#text.length; offset++) {
      const place = this.#placeOf(offset)
      if (!place) continue
      const isNext = (place.top + place.bottom) / 2 > bottom
      if (isNext) starts.push({ offset, top: place.top })
      bottom = isNext || bottom === Infinity ? place.bottom : Math.max(bottom, place.bottom)
    }
    return starts
  }

  #placeOf(offset: number): CharacterPlace | undefined {
    const part = this.#partAt(offset)
    if (!part) return undefined
    let rect: DOMRect | undefined
    if (part.node instanceof Text) {
      const at = offset - part.offset
      this.#range.setStart(part.node, at)
      this.#range.setEnd(part.node, Math.min(at + 1, part.node.length))
      rect = this.#range.getClientRects()[0]
    } else rect = part.node.getBoundingClientRect()
    if (!rect) return undefined
    return { top: rect.top - this.#top, bottom: rect.bottom - this.#top }
  }

  #partAt(offset: number): DrawnText['parts'][number] | undefined {
    let [low, high] = [0, this.#parts.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if ((this.#parts[middle]?.offset ?? 0) <= offset) low = middle + 1
      else high = middle
    }
    return this.#parts[low - 1]
  }
}
