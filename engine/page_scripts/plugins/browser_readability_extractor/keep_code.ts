/** Code as a person sees it: lines that only the page's styles make, and without the numbers beside them. */
export function keepCode(page: Document, copy: Document): void {
  const [shown, copies] = [page, copy].map((each) => [...each.querySelectorAll(holders)])
  let done: Element | undefined
  for (const [index, holder] of (shown ?? []).entries()) {
    if (done?.contains(holder) || !isCode(holder)) continue
    done = holder
    const text = new CodeText(holder).read()
    const written = copies?.[index]
    if (!written || (written.localName === 'pre' && written.textContent === text)) continue
    const code = copy.createElement('pre')
    code.textContent = text
    written.replaceWith(code)
  }
}

const holders = 'pre, table, div, code'
const monospace = /mono|courier|consol|menlo/i

function isCode(element: Element): boolean {
  if (element.localName === 'pre') return true
  if (element.localName === 'table') return isCodeTable(element as HTMLTableElement)
  return isPreformatted(element) || isMadeOfLines(element)
}

function isPreformatted(element: Element): boolean {
  const { display, whiteSpace, fontFamily } = getComputedStyle(element)
  // In the middle of a sentence stands some that is drawn as a box.
  const isBlock = display !== 'inline' && (!display.startsWith('inline') || /\n/.test(element.textContent))
  return whiteSpace.startsWith('pre') && isBlock && monospace.test(fontFamily)
}

function isMadeOfLines({ childNodes, children }: Element): boolean {
  if (children.length < 2 || children[0]?.localName !== 'div') return false
  const hasOwnText = [...childNodes].some((node) => node instanceof Text && node.data.trim())
  const shown = [...children].filter((line) => getComputedStyle(line).display !== 'none')
  return (
    !hasOwnText && shown.length > 1 && shown.every((line) => line.localName === 'div' && isPreformatted(line))
  )
}

/** One column of code, maybe with one of numbers before it. */
function isCodeTable({ rows }: HTMLTableElement): boolean {
  const [first] = rows
  if (!first || first.cells.length > 2) return false
  const code = [...first.cells].at(-1)
  const isNumbered = first.cells.length === 2 && /^[\d\s]*$/.test(first.cells[0]?.textContent ?? '')
  const inner = code?.querySelector('pre') ?? code
  return isNumbered && inner !== undefined && (inner.localName === 'pre' || isCode(inner))
}

/** Editors draw each line as a block of its own height, also where nothing is written in it. */
function isEmptyLine(element: Element): boolean {
  const { className, parentElement, textContent } = element
  if (textContent || element.querySelector('br') || element.clientHeight === 0) return false
  return [...(parentElement?.children ?? [])].some((line) => line.className === className && line.textContent)
}

const unread = new Set(['button', 'script', 'style', 'svg', 'template', 'textarea'])

class CodeText {
  readonly #root: Element
  /** What holds nothing but numbers, and begins a line. */
  readonly #numbers = new Map<Element, readonly number[]>()
  #left: ReadonlySet<Element> = new Set()
  #text = ''
  #isBroken = false

  constructor(root: Element) {
    this.#root = root
  }

  read(): string {
    const whole = this.#readAll()
    const numbers = [...this.#numbers]
    const all = numbers.flatMap(([, each]) => each)
    const areCounted =
      all.length > 1 && all.every((number, at) => at === 0 || number === (all[at - 1] ?? 0) + 1)
    if (!areCounted) return whole
    this.#left = new Set(numbers.map(([element]) => element))
    const code = this.#readAll()
    const lines = code.trimEnd().split('\n').length
    return code.trim() && Math.abs(lines - all.length) <= 1 ? code : whole
  }

  #readAll(): string {
    this.#text = ''
    this.#isBroken = false
    this.#readElement(this.#root)
    return this.#text
  }

  #readElement(element: Element): void {
    if (element.localName === 'br') this.#add('\n')
    if (element.localName === 'br' || unread.has(element.localName) || this.#left.has(element)) return
    const { display, visibility } = getComputedStyle(element)
    if (display === 'none') return
    if (this.#left.size === 0) this.#noteNumbers(element)
    const isBlock = element !== this.#root && !/^(inline|contents|table-cell)/.test(display)
    if (isBlock) this.#breakLine()
    if (isBlock && isEmptyLine(element)) this.#add('\n')
    for (const node of element.childNodes) {
      if (node instanceof Element) this.#readElement(node)
      // Editors measure their letters unseen, and between the parts of a grid, blanks take no room.
      else if (
        node instanceof Text &&
        visibility === 'visible' &&
        (node.data.trim() || !/grid|flex|table/.test(display) || display === 'table-cell')
      )
        this.#add(node.data)
    }
    if (isBlock) this.#breakLine()
  }

  #noteNumbers(element: Element): void {
    const text = element.textContent ?? ''
    if (element === this.#root || !/^[\d\s]*\d\s*$/.test(text)) return
    // They begin with the first line; what stands only further on is a result.
    const isBeginning = this.#numbers.size > 0 || !this.#text.trim()
    const isFirst = this.#isBroken || /(^|\n)\s*$/.test(this.#text)
    if (isBeginning && isFirst && ![...this.#numbers.keys()].some((around) => around.contains(element)))
      // biome-ignore lint/performance/useDomNodeTextContent: the other knows no lines, where each has a block of its own
      this.#numbers.set(element, (element as HTMLElement).innerText.trim().split(/\s+/).map(Number))
  }

  #breakLine(): void {
    if (this.#text && !this.#text.endsWith('\n')) this.#isBroken = true
  }

  #add(text: string): void {
    if (!text) return
    this.#text += this.#isBroken ? `\n${text}` : text
    this.#isBroken = false
  }
}
