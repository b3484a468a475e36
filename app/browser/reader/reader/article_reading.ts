import { listMarkerOf } from '../../../../protocol/list_marker.ts'
import {
  InlineReading,
  ignoredNames,
  pictogramOf,
  type ReadingContext,
  resolveReaderLink,
} from './inline_reading.ts'
import {
  type DocumentWriter,
  type ReaderBlockKind,
  type ReaderSpan,
  unknownAspectRatio,
} from './reader_document.ts'

const kinds: Readonly<Record<string, ReaderBlockKind>> = {
  h1: 'heading',
  h2: 'heading',
  h3: 'heading',
  h4: 'heading',
  h5: 'heading',
  h6: 'heading',
  p: 'paragraph',
  figcaption: 'paragraph',
  blockquote: 'quote',
  pre: 'code',
  li: 'listItem',
}

const inlineNames = new Set(
  `a abbr acronym b bdi bdo big br cite code data del dfn em font i ins kbd label mark math nobr output q ruby s samp
  small span strike strong sub sup time tt u var wbr`.split(/\s+/),
)
/** What stands by itself, also inside something that usually runs along in a line. */
const blockSelector = `address, article, aside, blockquote, dd, details, div, dl, dt, figcaption, figure, footer, h1, h2,
  h3, h4, h5, h6, header, hr, li, main, nav, ol, p, pre, section, summary, table, ul`
/** In a line of text, these would lose what they say by their form. */
const formedSelector = 'blockquote, figure, h1, h2, h3, h4, h5, h6, ol, pre, table, ul'

/** Makes blocks of the elements of an article. */
export class ArticleReading {
  readonly #writer: DocumentWriter
  readonly #context: ReadingContext & { readonly title: string }
  /** In how many lists the reading is. */
  #indent = 0
  /** How many of them are around the quote that is read. */
  #quotedAt: number | undefined
  /** Of an item that holds blocks: the first of them takes it. */
  #marker: string | undefined

  constructor(writer: DocumentWriter, context: ReadingContext & { readonly title: string }) {
    this.#writer = writer
    this.#context = context
  }

  /** What runs along between two blocks is one paragraph. */
  addAll(nodes: Iterable<Node>): void {
    let line: Node[] = []
    const endLine = () => {
      if (line.length > 0) this.#addLine(line)
      line = []
    }
    for (const node of nodes) {
      if (!(node instanceof Element) || isInline(node) || this.#isPictogram(node)) line.push(node)
      else {
        endLine()
        this.#add(node)
      }
    }
    endLine()
  }

  #isPictogram(element: Element): boolean {
    return element.localName === 'img' && pictogramOf(element, this.#context.base) !== undefined
  }

  /** Of an element, and of all that stands in the same block. */
  #namePlaces(element: Element, isWhole: boolean): void {
    const named = isWhole ? element.querySelectorAll('[id], [name]') : []
    for (const each of [element, ...named]) {
      this.#writer.name(each.getAttribute('id'))
      this.#writer.name(each.getAttribute('name'))
    }
  }

  #addLine(nodes: readonly Node[]): void {
    for (const node of nodes) if (node instanceof Element) this.#namePlaces(node, true)
    const spans = new InlineReading(this.#context).readAll(nodes).trimmed
    this.#write('paragraph', spans)
    for (const node of nodes) if (node instanceof Element) this.#addImagesOf(node)
  }

  #add(element: Element): void {
    const name = element.localName
    const kind = kinds[name]
    // What finds the article makes a smaller heading of it.
    const isTitle = /^h[12]$/.test(name) && element.textContent?.trim() === this.#context.title
    if (ignoredNames.has(name) || isTitle) return
    const isWhole = kind === 'heading' || kind === 'code' || !element.querySelector(formedSelector)
    this.#namePlaces(element, isWhole && kind !== undefined)
    if (name === 'img') this.#addImage(element)
    else if (name === 'table') this.#addTable(element)
    else if (kind && isWhole) this.#addText(element, kind)
    else if (name === 'ul' || name === 'ol') this.#addList(element)
    else if (name === 'li') this.#addItem(element)
    else if (name === 'blockquote') this.#addQuote(element)
    else this.addAll(element.childNodes)
  }

  #addList(list: Element): void {
    this.#marker = undefined
    this.#indent++
    this.addAll(list.childNodes)
    this.#indent--
  }

  #addItem(item: Element): void {
    this.#marker = listMarkerOf(item)
    this.addAll(item.childNodes)
    this.#marker = undefined
  }

  #addQuote(quote: Element): void {
    const before = this.#quotedAt
    this.#quotedAt ??= this.#indent
    this.addAll(quote.childNodes)
    this.#quotedAt = before
  }

  #write(kind: ReaderBlockKind, spans: readonly ReaderSpan[], level = 0): void {
    const isQuoted = this.#quotedAt !== undefined
    const quotedAt = kind === 'quote' ? (this.#quotedAt ?? this.#indent) : this.#quotedAt
    // An item has room for its mark, also without a list around it.
    const indent = kind === 'listItem' ? Math.max(this.#indent, 1) : this.#indent
    const details = { level, indent, marker: this.#marker, quotedAt }
    const shown = kind === 'paragraph' && isQuoted ? 'quote' : kind
    if (this.#writer.add(shown, spans, details)) this.#marker = undefined
  }

  #addText(element: Element, kind: ReaderBlockKind): void {
    const reading = new InlineReading(this.#context, { isPreformatted: kind === 'code' })
    const { spans, trimmed } = reading.readAll(element.childNodes)
    const marker = kind === 'listItem' ? listMarkerOf(element) : undefined
    const level = kind === 'heading' ? Number(element.localName[1]) : 0
    // Of buttons that the reader leaves out, only the points would remain. A number counts all the same.
    const isShown = marker === undefined || isFilled(trimmed) || /\w/.test(marker)
    // A blank before its words would move them away from those of the next one.
    if (isShown) this.#write(kind, marker === undefined ? spans : [{ text: marker }, ...trimmed], level)
    this.#addImagesOf(element)
  }

  #addImagesOf(element: Element): void {
    for (const image of element.querySelectorAll('img')) this.#addImage(image)
  }

  #addImage(image: Element): void {
    const source = image.getAttribute('src') ?? image.getAttribute('data-src')
    const imageUrl = resolveReaderLink(source, this.#context.base)
    if (!imageUrl || this.#isPictogram(image)) return
    const width = numberIn(image, 'width')
    const ratio = width / numberIn(image, 'height')
    this.#writer.add('image', [{ text: image.getAttribute('alt') ?? '' }], {
      imageUrl,
      imageWidth: ratio > 0 && ratio < Infinity ? width : undefined,
      aspectRatio: ratio > 0 && ratio < Infinity ? ratio : unknownAspectRatio,
    })
  }

  /** One line a row. Cells that hold blocks are read one after the other. */
  #addTable(table: Element): void {
    const isOwn = (element: Element) => element.parentElement?.closest('table') === table
    const rows = [...table.querySelectorAll('tr')].filter(isOwn).map(cellsOf)
    // One column is only a frame.
    const isFrame = rows.every((cells) => cells.length < 2)
    let lines: Element[][] = []
    const endLines = () => {
      this.#addRows(lines)
      lines = []
    }
    for (const caption of table.querySelectorAll('caption')) if (isOwn(caption)) this.addAll([caption])
    for (const cells of rows) {
      let line: Element[] = []
      for (const cell of cells) {
        if (!isFrame && !cell.querySelector(formedSelector)) line.push(cell)
        else {
          if (line.length > 0) lines.push(line)
          line = []
          endLines()
          this.addAll(cell.childNodes)
        }
      }
      if (line.length > 0) lines.push(line)
    }
    endLines()
  }

  #addRows(rows: readonly (readonly Element[])[]): void {
    for (const cell of rows.flat()) this.#namePlaces(cell, true)
    const read = (cell: Element) =>
      new InlineReading(this.#context, { isInCell: true }).readAll(cell.childNodes).trimmed
    const filled = rows.map((cells) => cells.map(read)).filter((texts) => texts.some(isFilled))
    // The first column may only have held a picture.
    const start = Math.min(...filled.map((texts) => texts.findIndex(isFilled)))
    const spans = filled.flatMap((texts, index) => {
      const line = texts.slice(start).flatMap((text, at) => (at === 0 ? text : [{ text: '  |  ' }, ...text]))
      return index < filled.length - 1 ? [...line, { text: '\n' }] : line
    })
    this.#write('table', spans)
    for (const cell of rows.flat()) this.#addImagesOf(cell)
  }
}

/** An image by itself is a block; with words around it, it follows their paragraph. */
function isInline(element: Element): boolean {
  const isKnown = inlineNames.has(element.localName) || (isOfPage(element) && isBesideText(element))
  if (!isKnown || element.querySelector(blockSelector)) return false
  return element.textContent?.trim() !== '' || !element.querySelector('img')
}

/** Pages make elements of their own, for blocks and for words. */
function isOfPage({ localName }: Element): boolean {
  return localName.includes('-')
}

function isBesideText({ previousSibling, nextSibling }: Element): boolean {
  return [previousSibling, nextSibling].some((node) => node instanceof Text && node.data.trim())
}

function isFilled(spans: readonly ReaderSpan[]): boolean {
  return spans.some(({ text }) => text.trim() !== '')
}

function cellsOf(row: Element): Element[] {
  return [...row.children].filter(({ localName }) => localName === 'td' || localName === 'th')
}

function numberIn(element: Element, attribute: string): number {
  return Number(element.getAttribute(attribute) || Number.NaN)
}
