/** The text that a person can read in a document, and where each piece of it stands. */
export interface PageText {
  readonly text: string
  /** In the order of the text. */
  readonly pieces: readonly TextPiece[]
}

interface TextPiece {
  readonly node: Text
  /** Where it begins in the whole text. */
  readonly start: number
}

const unread = new Set(['SCRIPT', 'STYLE', 'NOSCRIPT', 'TEMPLATE', 'TITLE', 'TEXTAREA', 'SELECT', 'IFRAME'])

export function readPageText(): PageText {
  const pieces: TextPiece[] = []
  let text = ''
  let lastBlock: Element | undefined
  const blocks = new Map<Element, Element>()
  for (const node of textNodes(document.body ?? document.documentElement)) {
    const parent = parentOf(node)
    if (!parent?.checkVisibility({ visibilityProperty: true })) continue
    const block = blockOf(parent, blocks)
    // Words of neighbouring paragraphs don't read as one.
    if (block !== lastBlock) text += '\n'
    lastBlock = block
    pieces.push({ node, start: text.length })
    text += node.data
  }
  return { text, pieces }
}

/** In the order in which they are drawn: what a component shows stands in place of what it was given. */
function* textNodes(node: Node): Generator<Text> {
  if (node instanceof Text) {
    if (node.data.trim() !== '') yield node
    return
  }
  if (node instanceof Element && unread.has(node.tagName.toUpperCase())) return
  const assigned = node instanceof HTMLSlotElement ? node.assignedNodes() : []
  const shown = node instanceof Element ? (node.shadowRoot ?? node) : node
  for (const child of assigned.length > 0 ? assigned : shown.childNodes) yield* textNodes(child)
}

function blockOf(element: Element, known: Map<Element, Element>): Element {
  const found = known.get(element)
  if (found) return found
  const parent = parentOf(element)
  const isInline = getComputedStyle(element).display.startsWith('inline')
  const block = isInline && parent ? blockOf(parent, known) : element
  known.set(element, block)
  return block
}

function parentOf(node: Node): Element | null {
  if (node.parentElement) return node.parentElement
  const root = node.parentNode
  return root instanceof ShadowRoot ? root.host : null
}
