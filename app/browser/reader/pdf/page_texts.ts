import type { PDFPageProxy } from 'pdfjs-dist'
import type { TextContent, TextItem } from 'pdfjs-dist/types/src/display/api'
import { plainSigns, typedArabic } from '../../../../protocol/plain_signs.ts'
import { inReadingOrder } from '../../../../protocol/reading_order.ts'
import { SearchedText } from '../../../../protocol/searched_text.ts'
import type { OpenPdf } from './open_pdf_file.ts'
import { type LineEnd, lineEnds } from './run_on_lines.ts'

/** One piece as the document has it: a word, a line, or only a letter. */
export interface TextPiece {
  /** Where it begins in the page's text. */
  readonly start: number
  readonly length: number
  /** Where its upper left corner stands, from the lower left of the page. */
  readonly left: number
  readonly top: number
  /** None where it stands upright on its side. */
  readonly width: number
}

export type PageContent = Omit<TextContent, 'items'> & { readonly items: readonly TextItem[] }

export interface PrintedLine {
  /** Of its letters above the lower edge of the page. An empty line has none. */
  readonly height: number | undefined
  readonly size: number
  /** Its parts that stand apart. */
  readonly cells: readonly string[]
  readonly end: LineEnd
}

export interface PageText {
  /** To be read: some letters of print stand for two. */
  readonly text: string
  /** As the document has it, for the places of its pieces. */
  readonly printed: string
  /** The line ends in it that only the width of the paper has made. */
  readonly wraps: readonly number[]
  /** Each line of its text; none on slides. */
  readonly lines: readonly PrintedLine[]
  readonly searched: SearchedText
  readonly pieces: readonly TextPiece[]
}

/**
 * For the text layer too, so that both have the same pieces. What the document marks as belonging together would be an
 * element around them, and however many of those around each other.
 */
export async function textContentOf(page: PDFPageProxy): Promise<PageContent> {
  const content = await page.getTextContent({ includeMarkedContent: false, disableNormalization: true })
  return { ...content, items: inReadingOrder(endColumns(content.items as TextItem[])) }
}

/** In letters. Signs of a formula stand nearer to each other. */
const leastStep = 3

/** The library finds no end of a line where the next one begins in another column. */
function endColumns(items: readonly TextItem[]): readonly TextItem[] {
  return items.map((item, at) => {
    const next = items[at + 1]
    if (!next || item.hasEOL || item.str === '' || next.str === '') return item
    const isUpright = item.transform[1] === 0 && next.transform[1] === 0
    const step = Math.abs(next.transform[5] - item.transform[5])
    const isElsewhere = isUpright && step > leastStep * Math.max(item.height, next.height)
    return isElsewhere ? { ...item, hasEOL: true } : item
  })
}

const nothing: PageText = {
  text: '',
  printed: '',
  wraps: [],
  lines: [],
  searched: new SearchedText(''),
  pieces: [],
}

/** The texts of a document's pages. Each is read once, when somebody wants it. */
export class PageTexts {
  readonly #pdf: Omit<OpenPdf, 'close'>
  readonly #texts: Promise<PageText>[] = []
  readonly #alreadyRead: PageText[] = []

  constructor(pdf: Omit<OpenPdf, 'close'>) {
    this.#pdf = pdf
  }

  get count(): number {
    return this.#pdf.document.numPages
  }

  /** From zero. A page that can't be read has no text. */
  read(page: number): Promise<PageText> {
    this.#texts[page] ??= this.#pdf.document
      .getPage(page + 1)
      .then((found) => readPage(found, (printed) => this.toRead(printed)))
      .catch(() => nothing)
      .then((text) => {
        this.#alreadyRead[page] = text
        return text
      })
    return this.#texts[page]
  }

  alreadyRead(page: number): PageText | undefined {
    return this.#alreadyRead[page]
  }

  isUnreadable(page: number): boolean {
    return this.#alreadyRead[page] === nothing
  }

  /** Some letters of print stand for two, and some only look like the right ones. */
  toRead(printed: string): string {
    return typedArabic(plainSigns(this.#pdf.library.normalizeUnicode(printed))).replaceAll('\0', '')
  }
}

async function readPage(page: PDFPageProxy, toRead: (printed: string) => string): Promise<PageText> {
  const { items } = await textContentOf(page)
  const pieces: TextPiece[] = []
  const lines: TextItem[][] = [[]]
  const ends: number[] = []
  let text = ''
  for (const item of items) {
    lines.at(-1)?.push(item)
    const [, slope = 0, , , left = 0, bottom = 0] = item.transform as number[]
    const width = slope === 0 ? item.width : 0
    pieces.push({ start: text.length, length: item.str.length, left, top: bottom + item.height, width })
    text += item.str
    if (!item.hasEOL) continue
    ends.push(text.length)
    lines.push([])
    text += '\n'
  }
  const searched = new SearchedText(text, { isPrinted: true })
  const [left = 0, bottom = 0, right = 0, top = 0] = page.view
  const isWide = right - left > top - bottom
  const kinds = lineEnds(lines, { left, right })
  return {
    text: toRead(text),
    printed: text,
    wraps: ends.filter((_, line) => kinds[line] === 'wrapped'),
    lines: isWide ? [] : lines.map((line, at) => ({ ...printedLine(line, toRead), end: kinds[at] })),
    searched,
    pieces,
  }
}

/** In letters. */
const widestSpace = 1.5

function printedLine(
  items: readonly TextItem[],
  toRead: (printed: string) => string,
): Omit<PrintedLine, 'end'> {
  const cells: string[] = []
  let last: TextItem | undefined
  for (const item of items) {
    const isBlank = item.str.trim() === ''
    const isApart = !isBlank && last && spaceBetween(last, item) > widestSpace * item.height
    if (cells.length === 0 || isApart) cells.push(item.str)
    else cells.push(`${cells.pop()}${item.str}`)
    if (!isBlank) last = item
  }
  const first = items.find(({ str }) => str.trim() !== '')
  return { height: first?.transform[5], size: first?.height ?? 0, cells: cells.map(toRead) }
}

/** Some lines are read from the right. */
function spaceBetween(one: TextItem, other: TextItem): number {
  const [from, to] = [one.transform[4], other.transform[4]]
  return Math.max(to - from - one.width, from - to - other.width)
}
