import { documentText } from './document_text.ts'
import { drawnChildrenOf } from './drawn_parent.ts'

/** The text that a person can read in a document, and where each piece of it stands. */
export interface PageText {
  readonly text: string
  /** In the order of the text. */
  readonly pieces: readonly TextPiece[]
  /** Lines end where the paper did. */
  readonly isPrinted: boolean
}

interface TextPiece {
  /** A field shows its text itself. */
  readonly node: Text | Element
  /** Where it begins in the whole text. */
  readonly start: number
}

const unread = new Set(['SCRIPT', 'STYLE', 'NOSCRIPT', 'TEMPLATE', 'TITLE', 'IFRAME'])
/** What stands in a field doesn't go on outside. No page is searched for it. */
const border = '\uffff'

export function readPageText(): PageText {
  const pieces: TextPiece[] = []
  let text = ''
  let lastBlock: Element | undefined
  const blocks = new Map<Element, Element>()
  let readings: Text[] = []
  const add = (node: Text) => {
    pieces.push({ node, start: text.length })
    text += node.data
  }
  /** They stand above their words, which go on below them. */
  const addReadings = () => {
    if (readings.length > 0) text += '\n'
    for (const reading of readings) add(reading)
    readings = []
  }
  for (const node of readNodes(documentText() ?? document.body ?? document.documentElement)) {
    if (node instanceof Text && node.data.trim() === '') {
      text += ' '
      continue
    }
    const parent = node instanceof Text ? parentOf(node) : node
    if (!parent?.checkVisibility({ visibilityProperty: true })) continue
    const block = blockOf(parent, blocks)
    // Words of neighbouring paragraphs don't read as one.
    if (block !== lastBlock || parent.localName === 'br') {
      addReadings()
      text += '\n'
    }
    lastBlock = block
    if (parent.localName === 'br') continue
    if (node instanceof Text) {
      if (parent.closest('rt')) readings.push(node)
      else add(node)
    } else {
      pieces.push({ node, start: text.length + 1 })
      text += border + textInField(node) + border
    }
  }
  addReadings()
  return { text, pieces, isPrinted: documentText() !== undefined }
}

/** In the order in which they are drawn. */
function* readNodes(node: Node): Generator<Text | Element> {
  if (node instanceof Text) {
    yield node
    return
  }
  if (node instanceof Element) {
    if (unread.has(node.tagName.toUpperCase())) return
    if (node.localName === 'br' || textInField(node) !== undefined) {
      yield node
      return
    }
  }
  if (node instanceof HTMLDetailsElement && !node.open) {
    // Text that stands right in it has no element of its own that could be hidden.
    const summary = [...node.children].find(({ localName }) => localName === 'summary')
    if (summary) yield* readNodes(summary)
    return
  }
  for (const child of drawnChildrenOf(node)) yield* readNodes(child)
}

const writtenTypes = /^(text|search|url|email|tel|number|submit|button|reset)$/

/** Secrets are only seen as dots. */
export function textInField(element: Element): string | undefined {
  if (element instanceof HTMLSelectElement)
    return Array.from(element.selectedOptions, ({ label }) => label).join(' ')
  if (element instanceof HTMLTextAreaElement) return element.value || element.placeholder
  if (!(element instanceof HTMLInputElement)) return undefined
  return (writtenTypes.test(element.type) && element.value) || element.placeholder
}

function blockOf(element: Element, known: Map<Element, Element>): Element {
  const found = known.get(element)
  if (found) return found
  const parent = parentOf(element)
  const isInline = /^(inline|ruby)/.test(getComputedStyle(element).display)
  const block = isInline && parent ? blockOf(parent, known) : element
  known.set(element, block)
  return block
}

function parentOf(node: Node): Element | null {
  if (node.parentElement) return node.parentElement
  const root = node.parentNode
  return root instanceof ShadowRoot ? root.host : null
}
