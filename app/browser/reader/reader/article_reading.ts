import { InlineReading, ignoredNames, type ReadingContext, resolveReaderLink } from './inline_reading.ts'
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
  `a abbr b bdi bdo br cite code data del dfn em font i ins kbd label mark math q ruby s samp small span strike strong
  sub sup time tt u var wbr`.split(/\s+/),
)
/** What stands by itself, also inside something that usually runs along in a line. */
const blockSelector = `address, article, aside, blockquote, dd, details, div, dl, dt, figcaption, figure, footer, h1, h2,
  h3, h4, h5, h6, header, hr, li, main, nav, ol, p, pre, section, summary, table, ul`

/** Makes blocks of the elements of an article. */
export class ArticleReading {
  readonly #writer: DocumentWriter
  readonly #context: ReadingContext & { readonly title: string }
  /** In how many lists the reading is. */
  #indent = 0
  /** Of an item that holds a list: the first words in it take it. */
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
      if (!(node instanceof Element) || isInline(node)) line.push(node)
      else {
        endLine()
        this.#add(node)
      }
    }
    endLine()
  }

  #addLine(nodes: readonly Node[]): void {
    const spans = new InlineReading(this.#context).readAll(nodes).trimmed
    this.#write('paragraph', spans)
    for (const node of nodes) if (node instanceof Element) this.#addImagesOf(node)
  }

  #add(element: Element): void {
    const name = element.localName
    const kind = kinds[name]
    // What finds the article makes a smaller heading of it.
    const isTitle = /^h[12]$/.test(name) && element.textContent?.trim() === this.#context.title
    const holdsList = name === 'li' && [...element.children].some((child) => /^[ou]l$/.test(child.localName))
    if (ignoredNames.has(name) || isTitle) return
    if (name === 'img') this.#addImage(element)
    else if (name === 'table') this.#addTable(element)
    else if (kind && !holdsList) this.#addText(element, kind)
    else if (name === 'ul' || name === 'ol') this.#addList(element)
    else {
      if (holdsList) this.#marker = markerOf(element)
      this.addAll(element.childNodes)
    }
  }

  #addList(list: Element): void {
    this.#marker = undefined
    this.#indent++
    this.addAll(list.childNodes)
    this.#indent--
  }

  #write(kind: ReaderBlockKind, spans: readonly ReaderSpan[], level = 0): void {
    // An item has room for its mark, also without a list around it.
    const indent = kind === 'listItem' ? Math.max(this.#indent, 1) : this.#indent
    const place = kind === 'paragraph' || kind === 'listItem' ? { indent, marker: this.#marker } : {}
    if (this.#writer.add(kind, spans, { level, ...place })) this.#marker = undefined
  }

  #addText(element: Element, kind: ReaderBlockKind): void {
    const reading = new InlineReading(this.#context, { isPreformatted: kind === 'code' })
    const { spans } = reading.readAll(element.childNodes)
    const marker = kind === 'listItem' ? [{ text: markerOf(element) }] : []
    const level = kind === 'heading' ? Number(element.localName[1]) : 0
    this.#write(kind, [...marker, ...spans], level)
    this.#addImagesOf(element)
  }

  #addImagesOf(element: Element): void {
    for (const image of element.querySelectorAll('img')) this.#addImage(image)
  }

  #addImage(image: Element): void {
    const source = image.getAttribute('src') ?? image.getAttribute('data-src')
    const imageUrl = resolveReaderLink(source, this.#context.base)
    if (!imageUrl) return
    const ratio = numberIn(image, 'width') / numberIn(image, 'height')
    this.#writer.add('image', [{ text: image.getAttribute('alt') ?? '' }], {
      imageUrl,
      aspectRatio: ratio > 0 && ratio < Infinity ? ratio : unknownAspectRatio,
    })
  }

  /** Tables inside its cells follow by themselves. */
  #addTable(table: Element): void {
    const isOwn = (element: Element) => element.parentElement?.closest('table') === table
    const isFilled = (row: Element) => row.textContent?.trim() !== ''
    const rows = [...table.querySelectorAll('tr')].filter((row) => isOwn(row) && isFilled(row))
    const spans = rows.flatMap((row, index) => {
      const cells = [...row.children].filter(({ localName }) => localName === 'td' || localName === 'th')
      const texts = cells.flatMap((cell, at) => {
        const inCell = new InlineReading(this.#context, { isInCell: true }).readAll(cell.childNodes).trimmed
        return at === 0 ? inCell : [{ text: '  |  ' }, ...inCell]
      })
      return index < rows.length - 1 ? [...texts, { text: '\n' }] : texts
    })
    this.#writer.add('table', spans)
    for (const nested of table.querySelectorAll('table')) if (isOwn(nested)) this.#addTable(nested)
  }
}

/** An image by itself is a block; with words around it, it follows their paragraph. */
function isInline(element: Element): boolean {
  if (!inlineNames.has(element.localName) || element.querySelector(blockSelector)) return false
  return element.textContent?.trim() !== '' || !element.querySelector('img')
}

function markerOf(item: Element): string {
  const list = item.parentElement
  return list?.localName === 'ol' ? `${[...list.children].indexOf(item) + 1}. ` : '• '
}

function numberIn(element: Element, attribute: string): number {
  return Number(element.getAttribute(attribute) || Number.NaN)
}
