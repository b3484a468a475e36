import { listMarkerOf } from '../../../../protocol/list_marker.ts'
import { sourceOfFormula } from '../../formula_source.ts'

interface TextBlock {
  readonly text: string
  /** What stands before the item of a list. */
  readonly marker: string
}

const blockNames = new Set(
  `address article aside blockquote dd details div dl dt figcaption figure footer h1 h2 h3 h4 h5 h6 header hr li
  main ol p pre section summary table tr ul`.split(/\s+/),
)

/** The text as its elements lay it out: a document that is not shown has no lines of its own. */
export function readTextBlocks(root: Element): TextBlock[] {
  const blocks: TextBlock[] = []
  let text = ''
  let marker = ''
  /** Rows of empty cells say nothing. */
  let hasWords = false
  const endBlock = () => {
    const trimmed = text.trim()
    if (trimmed && hasWords) {
      blocks.push({ text: trimmed, marker })
      marker = ''
    }
    text = ''
    hasWords = false
  }
  const walk = (node: Node): void => {
    if (node instanceof Text) {
      const isPreformatted = node.parentElement?.closest('pre')
      hasWords ||= node.data.trim() !== ''
      const flowing = node.data.replace(/\s+/g, ' ')
      text += isPreformatted ? node.data : /\s$/.test(text) ? flowing.trimStart() : flowing
      return
    }
    if (!(node instanceof Element)) return
    const name = node.localName
    if (name === 'br') text += '\n'
    if (name === 'math') {
      text += sourceOfFormula(node) ?? ''
      hasWords = true
    }
    if (['br', 'math', 'script', 'style'].includes(name)) return
    if ((name === 'td' || name === 'th') && node.previousElementSibling) text += ' | '
    const isBlock = blockNames.has(name)
    if (isBlock) endBlock()
    if (name === 'li') marker = listMarkerOf(node)
    for (const child of node.childNodes) walk(child)
    if (isBlock) endBlock()
    if (name === 'li') marker = ''
  }
  walk(root)
  endBlock()
  return blocks
}

export function plainText(blocks: readonly TextBlock[]): string {
  return blocks.map(({ text }) => text).join('\n')
}

/** Paragraphs stand apart, the items of a list together. */
export function renderedText(blocks: readonly TextBlock[]): string {
  return blocks
    .map(({ text, marker }, index) => {
      const isWithinList = marker && blocks[index - 1]?.marker
      return `${index === 0 ? '' : isWithinList ? '\n' : '\n\n'}${marker}${text}`
    })
    .join('')
}
