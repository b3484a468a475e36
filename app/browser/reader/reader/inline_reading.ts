import { formulaCharacter, type ReaderPictogram, type ReaderSpan } from './reader_document.ts'

export interface ReadingContext {
  readonly base: URL
  readonly canReadFormula: (tex: string) => boolean
}

interface Manner {
  readonly isPreformatted?: boolean
  /** A row of a table stays one line. */
  readonly isInCell?: boolean
}

type Style = Omit<ReaderSpan, 'text' | 'math' | 'pictogram'>

/** Content that nobody reads, or that only works on the page itself. */
export const ignoredNames: ReadonlySet<string> = new Set(
  'script style iframe form button input select textarea template svg'.split(' '),
)
/** These have blocks of their own. */
const separateNames = new Set(['img', 'table', 'annotation', 'annotation-xml'])
const blockNames = new Set(
  `address article aside blockquote dd details div dl dt figcaption figure footer h1 h2 h3 h4 h5 h6 header li main ol
  p pre section summary tr ul`.split(/\s+/),
)

/** No language puts so many marks on one letter. Laying out thousands holds the window up. */
const towers = /(\p{M}{16})\p{M}+/gu

/** Makes spans of what runs along in a line. */
export class InlineReading {
  readonly spans: ReaderSpan[] = []
  readonly #context: ReadingContext
  readonly #manner: Manner
  /** A block has begun or ended since the last text. */
  #isApart = false

  constructor(context: ReadingContext, manner: Manner = {}) {
    this.#context = context
    this.#manner = manner
  }

  readAll(nodes: Iterable<Node>, style: Style = {}): this {
    for (const node of nodes) this.#read(node, style)
    return this
  }

  /** Without what is blank at both ends. */
  get trimmed(): readonly ReaderSpan[] {
    const isFilled = ({ text }: ReaderSpan) => text.trim() !== ''
    const [first, last] = [this.spans.findIndex(isFilled), this.spans.findLastIndex(isFilled)]
    return this.spans.slice(Math.max(first, 0), last + 1).map((span, index) => {
      const text = index === 0 ? span.text.trimStart() : span.text
      return { ...span, text: index === last - first ? text.trimEnd() : text }
    })
  }

  #read(node: Node, style: Style): void {
    if (node instanceof Text) this.#addText(node.data, style)
    else if (node instanceof Element && node.localName === 'img') this.#addPictogram(node)
    else if (node instanceof Element && !isLeftOut(node)) this.#readElement(node, style)
  }

  #readElement(element: Element, style: Style): void {
    const name = element.localName
    if (name === 'br') this.spans.push({ text: this.#manner.isInCell ? ' ' : '\n' })
    else if (name === 'math') this.#addFormula(element)
    else {
      const isBlock = blockNames.has(name)
      if (isBlock) this.#isApart = true
      this.readAll(element.childNodes, this.#styleIn(element, style))
      if (isBlock) this.#isApart = true
    }
  }

  #styleIn(element: Element, style: Style): Style {
    const name = element.localName
    if (name === 'strong' || name === 'b') return { ...style, isBold: true }
    if (name === 'em' || name === 'i') return { ...style, isItalic: true }
    if (name === 'sup' || name === 'sub') return { ...style, raised: name === 'sup' ? 'super' : 'sub' }
    if (name !== 'a') return style
    return { ...style, link: resolveReaderLink(element.getAttribute('href'), this.#context.base) }
  }

  #addText(data: string, style: Style): void {
    const readable = data.replace(towers, '$1')
    const text = this.#manner.isPreformatted ? readable : readable.replace(/\s+/g, ' ')
    if (this.#isApart && !text.trim()) return
    if (!this.#manner.isPreformatted && isIcon(text)) return
    this.#separate()
    if (text) this.spans.push({ text, ...style })
  }

  #addPictogram(image: Element): void {
    const pictogram = pictogramOf(image, this.#context.base)
    if (!pictogram) return
    this.#separate()
    // Pages draw emoji by themselves, and say which they are.
    const isEmoji = /^\p{Emoji_Presentation}|^\p{Emoji}\ufe0f/u.test(pictogram.description)
    this.spans.push(isEmoji ? { text: pictogram.description } : { text: formulaCharacter, pictogram })
  }

  #addFormula(formula: Element): void {
    this.#separate()
    const sources = sourcesOf(formula)
    const tex = sources.find(this.#context.canReadFormula)
    if (tex) {
      const isDisplayed = formula.getAttribute('display') === 'block'
      this.spans.push({ text: formulaCharacter, math: { tex, isDisplayed } })
      return
    }
    const text = sources[0] ?? visibleTextOf(formula)
    if (text) this.spans.push({ text })
  }

  /** Paragraphs inside one block don't run together. */
  #separate(): void {
    if (!this.#isApart) return
    const last = this.spans.findLast(({ text }) => text.trim() || text === '\n')
    if (last && !last.text.endsWith('\n')) {
      this.spans.push({ text: this.#manner.isInCell ? ' ' : '\n' })
    }
    this.#isApart = false
  }
}

/** Only the page's own font can draw it. */
function isIcon(text: string): boolean {
  return /\p{Co}/u.test(text) && !/[\p{L}\p{N}]/u.test(text)
}

function isLeftOut({ localName }: Element): boolean {
  return ignoredNames.has(localName) || separateNames.has(localName)
}

/** Its source, and how it has been understood. */
function sourcesOf(formula: Element): string[] {
  const sources = [
    formula.getAttribute('data-latex'),
    formula.querySelector('annotation[encoding="application/x-tex"]')?.textContent,
    formula.getAttribute('alttext'),
  ]
  return sources.map((source) => source?.trim() ?? '').filter((source) => source !== '')
}

function visibleTextOf(formula: Element): string {
  const copy = formula.cloneNode(true) as Element
  for (const annotation of copy.querySelectorAll('annotation, annotation-xml')) annotation.remove()
  return copy.textContent ?? ''
}

/** Only pages of the web can be linked to, and only images from there shown. */
export function resolveReaderLink(reference: string | null, base: URL): string | undefined {
  const url = reference ? URL.parse(reference, base) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined
}

const largestPictogram = { width: 120, height: 32 }

/** None for a picture that stands by itself. */
export function pictogramOf(image: Element, base: URL): ReaderPictogram | undefined {
  const [width, height] = ['width', 'height'].map((name) => Number(image.getAttribute(name)))
  const url = resolveReaderLink(image.getAttribute('src'), base)
  if (!url || !width || !height || width > largestPictogram.width || height > largestPictogram.height)
    return undefined
  return { url, description: image.getAttribute('alt')?.trim() ?? '', width, height }
}
