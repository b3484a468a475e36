/** Unseen, on both sides of a drawn formula, before its source. */
export const sourceMark = '\u2063'

const inText = new Set('A B CODE DEL EM I STRONG SUB SUP'.split(' '))
const inLists = new Set('BLOCKQUOTE OL TABLE TBODY THEAD TR UL'.split(' '))
const others = new Set('BR H1 H2 H3 H4 H5 H6 HR LI P PRE TD TH'.split(' '))
const mayBeEmpty = new Set(['BR', 'HR', 'TD', 'TH'])
const isKept = ({ tagName }: Element) => inText.has(tagName) || inLists.has(tagName) || others.has(tagName)

/**
 * What a range of our own screens says, for a letter or an editor: with emphasis, links, lists, tables and code, but without
 * our colours, letters and papers, which the engine would take along.
 */
export function copiedHtml(range: Range): string {
  const { commonAncestorContainer: common } = range
  let around = common instanceof Element ? common : common.parentElement
  let copied: readonly Node[] =
    common instanceof Text
      ? copyOf(common, range)
      : [...common.childNodes].flatMap((node) => copyOf(node, range))
  // A part of a list or a table is one as well, and a few words of a paragraph are none.
  for (let isWhole = true; around && around !== document.body; around = around.parentElement) {
    const { tagName } = around
    isWhole &&= inLists.has(tagName)
    const isListing = tagName === 'PRE' && copied.some(({ textContent }) => textContent?.includes('\n'))
    if (isWhole || isListing || inText.has(tagName)) copied = [emptied(around, copied)]
  }
  const holder = document.createElement('div')
  holder.append(...copied)
  return holder.innerHTML
}

function copyOf(node: Node, range: Range): readonly Node[] {
  if (!range.intersectsNode(node)) return []
  if (node instanceof Text) return copyOfText(node, range)
  if (!(node instanceof HTMLElement)) return []
  const { display, visibility, position } = getComputedStyle(node)
  if (display === 'none' || visibility === 'hidden') return []
  if (node instanceof HTMLInputElement && node.type === 'checkbox')
    return [new Text(node.checked ? '☑ ' : '☐ ')]
  const copied = [...node.childNodes].flatMap((child) => copyOf(child, range))
  if (copied.length === 0 && !mayBeEmpty.has(node.tagName)) return []
  if (isKept(node)) return [emptied(node, copied)]
  const isAroundBlocks = copied.every((child) => child instanceof Element && !inText.has(child.tagName))
  if (isAroundBlocks || /^(?:inline|contents)/.test(display) || position === 'absolute') return copied
  const block = document.createElement('div')
  block.append(...copied)
  return [block]
}

function copyOfText(node: Text, range: Range): readonly Node[] {
  const { userSelect, whiteSpace } = getComputedStyle(node.parentElement as Element)
  if (userSelect === 'none') return []
  const from = node === range.startContainer ? range.startOffset : 0
  const to = node === range.endContainer ? range.endOffset : node.length
  const text = node.data.slice(from, to).replaceAll(sourceMark, '')
  if (text === '') return []
  if (!whiteSpace.startsWith('pre') || node.parentElement?.closest('pre')) return [new Text(text)]
  return text
    .split('\n')
    .flatMap((line, at) => (at > 0 ? [document.createElement('br'), line] : [line]))
    .map((part) => (typeof part === 'string' ? new Text(part) : part))
}

/** With nothing of the element but what it is. */
function emptied(element: Element, content: readonly Node[]): HTMLElement {
  const copy = document.createElement(element.tagName)
  if (element instanceof HTMLAnchorElement && /^(?:https?|mailto):/.test(element.href))
    copy.setAttribute('href', element.href)
  if (element instanceof HTMLOListElement && element.start !== 1)
    copy.setAttribute('start', String(element.start))
  copy.append(...content)
  return copy
}
