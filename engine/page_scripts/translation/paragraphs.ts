import { isIconFont } from './icon_font.ts'
import { findLabelled, type Label, labelsOf } from './labels.ts'
import { hasLetters } from './language.ts'
import { looksMarked, type MarkedPiece, markedText, readMarked } from './marks.ts'
import { isContested, originalOf, type Words, write } from './texts.ts'

interface Piece extends MarkedPiece {
  readonly node: Words
  /** There for the sense: it stays as it is. */
  readonly isFixed: boolean
}

/** What is translated as a whole: words that run on, through links and emphasis. */
export interface Paragraph {
  readonly pieces: readonly Piece[]
  /** They tell how the words around them are read, which is nothing to a reader of the translation. */
  readonly silent: readonly Text[]
  /** With marks; the same for all that read the same. */
  readonly source: string
  /** The direction of the text around the paragraph. */
  readonly isRightToLeft: boolean
  /** Of a sentence whose marks have come back wrong. */
  readonly isPart?: boolean
}

/** Something with paragraphs of its own. */
export type Block = Element | ShadowRoot

/** Nobody reads it, the person types there, or each of its letters has its place. */
const unread = `script, style, noscript, template, title, desc, metadata, defs, head, textarea, iframe, object, embed,
  canvas, video, audio, datalist, math, pre, [contenteditable]:not([contenteditable=false])`
const kept = 'code, kbd, samp, var, tt, [translate=no], .notranslate'
const longestParagraph = 8000
const longestFixed = 80
const longestIconName = 40

/** The one in which an element's own words stand. */
export function blockOf(element: Element): Block {
  const list = element.closest('select')
  if (list) return list
  let each: Node | null = element
  while (each instanceof Element && runsOn(each)) each = each.parentNode
  return each instanceof Element || each instanceof ShadowRoot ? each : element
}

export function blockAround(words: Words): Block | undefined {
  const parentNode = words instanceof Text ? words.parentNode : words.parentElement
  if (parentNode instanceof ShadowRoot) return parentNode
  return parentNode instanceof Element ? blockOf(parentNode) : undefined
}

/** Whether its words belong to the text around it. */
export function runsOn(element: Element): boolean {
  if (element.matches('svg, select, input, textarea')) return false
  return /^(inline|contents|ruby.*)$/.test(getComputedStyle(element).display)
}

/** Whether the page as a whole wants to be left as it is. */
export function refusesTranslation(): boolean {
  return (
    document.querySelector(
      ':root:is([translate=no], .notranslate), body:is([translate=no], .notranslate)',
    ) !== null
  )
}

/** Whether nothing below it is to be touched. */
export function isLeftAlone(node: Node): boolean {
  for (let each: Node | null = node; each; each = each instanceof ShadowRoot ? each.host : each.parentNode)
    if (each instanceof Element && (isUnread(each) || staysAsItIs(each))) return true
  return false
}

/** Elements with words of their own, and the roots of components, without a look at any style: pages can be long. */
export function findWords(root: Node): { elements: Set<Element>; roots: ShadowRoot[]; texts: Words[] } {
  const elements = new Set<Element>()
  const roots: ShadowRoot[] = []
  const texts: Words[] = []
  const closed = `${unread}, ${kept}`
  for (const element of findLabelled(root)) {
    if (element.parentElement?.closest(closed)) continue
    const labels = labelsOf(element).filter(({ data }) => hasLetters(data))
    if (labels.length > 0) elements.add(element.closest('select') ?? element)
    texts.push(...labels)
  }
  if (root instanceof Element && root.matches(closed)) return { elements, roots, texts }
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof Element && node.matches(closed) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  )
  for (let node: Node | null = root; node; node = walker.nextNode()) {
    if (node instanceof Element && node.shadowRoot) roots.push(node.shadowRoot)
    if (!(node instanceof Text) || !hasLetters(node.data)) continue
    const { parentNode } = node
    const parent = parentNode instanceof ShadowRoot ? parentNode.host : parentNode
    if (!(parent instanceof Element)) continue
    if (parent.localName === 'option') continue
    elements.add(parent)
    texts.push(node)
  }
  return { elements, roots, texts }
}

const isUnread = (element: Element): boolean =>
  element.matches(unread) || (element as HTMLElement).isContentEditable === true

const staysAsItIs = (element: Element): boolean => element.matches(kept) || isIcon(element)

/** Icons can be letters: their names, in a font of pictures. */
function isIcon(element: Element): boolean {
  const [name] = element.childNodes
  if (!(name instanceof Text) || name.length > longestIconName || element.childNodes.length > 1) return false
  return !name.data.trim().includes(' ') && isIconFont(getComputedStyle(element).fontFamily)
}

interface RunNode {
  readonly node: Text
  readonly isFixed: boolean
  readonly isSilent: boolean
}

export function readBlock(block: Block): Paragraph[] {
  const paragraphs: Paragraph[] = []
  const readLabels = (element: Element) => {
    paragraphs.push(...labelsOf(element).flatMap(paragraphOfLabel))
  }
  if (block instanceof Element) readLabels(block)
  if (block instanceof HTMLSelectElement) {
    for (const element of block.querySelectorAll('optgroup, option')) readLabels(element)
    return paragraphs
  }
  if (block instanceof Element && (isUnread(block) || staysAsItIs(block))) return paragraphs
  let run: RunNode[] = []
  const end = () => {
    if (run.some(({ node }) => hasLetters(originalOf(node)))) paragraphs.push(...paragraphsOf(run))
    run = []
  }
  const walk = (parent: Node, isFixed: boolean, isSilent: boolean) => {
    for (const node of parent.childNodes) {
      if (node instanceof Text) run.push({ node, isFixed, isSilent })
      if (!(node instanceof Element) || isUnread(node)) continue
      if (node.tagName === 'BR') end()
      else if (runsOn(node)) {
        readLabels(node)
        walk(node, isFixed || staysAsItIs(node), isSilent || node.tagName === 'RT' || node.tagName === 'RP')
      }
      // A button or a picture may stand in the middle of a sentence.
      else if (!getComputedStyle(node).display.startsWith('inline')) end()
    }
  }
  walk(block, false, false)
  end()
  return paragraphs
}

function paragraphOfLabel(node: Label): Paragraph[] {
  const text = originalOf(node)
  const isFree =
    hasLetters(text) && text.length <= longestParagraph && !looksMarked(text) && !isContested(node)
  const isRightToLeft = getComputedStyle(node.parentElement).direction === 'rtl'
  const pieces = [{ node, text, isFixed: false, isLoose: true }]
  return isFree ? [{ pieces, silent: [], source: text.trim(), isRightToLeft }] : []
}

function paragraphsOf(run: readonly RunNode[]): Paragraph[] {
  const links = Map.groupBy(run, ({ node }) => node.parentElement?.closest('a, button') ?? undefined)
  const between = links.get(undefined) ?? []
  // Links in a row, as in a menu, are no sentence.
  const isMenu = links.size > 1 && !between.some(({ node }) => hasLetters(originalOf(node)))
  links.delete(undefined)
  return isMenu ? [...links.values()].flatMap(paragraphOf) : paragraphOf(run)
}

function paragraphOf(run: readonly RunNode[]): Paragraph[] {
  if (run.some(({ node }) => node.length > longestParagraph)) return []
  const main = longestParent(run)
  const pieces: Piece[] = []
  const silent: Text[] = []
  for (const { node, isFixed, isSilent } of run) {
    const text = wordsOf(node)
    const before = pieces.at(-1)
    if (isSilent) silent.push(node)
    else if (text.trim() !== '') {
      const isLoose = !isFixed && node.parentNode === main && !before?.isLoose
      pieces.push({ node, isFixed, isLoose, text: isFixed ? text.slice(0, longestFixed) : text })
    } else if (before && text !== '' && !/\s$/.test(before.text))
      pieces[pieces.length - 1] = { ...before, hasSpaceAfter: true }
  }
  const isFree =
    pieces.some(({ text, isFixed }) => !isFixed && hasLetters(text)) &&
    !pieces.some(({ text, node }) => looksMarked(text) || isContested(node))
  const source = isFree ? markedText(pieces) : ''
  if (!isFree || source.length > longestParagraph) return []
  const parent = pieces[0]?.node.parentElement
  const isRightToLeft = !!parent && getComputedStyle(parent).direction === 'rtl'
  return [{ pieces, silent, source, isRightToLeft }]
}

/** What stands in it needs no marks. */
function longestParent(run: readonly RunNode[]): Node | null | undefined {
  const lengths = new Map<Node | null, number>()
  for (const { node, isFixed, isSilent } of run)
    if (!isFixed && !isSilent)
      lengths.set(node.parentNode, (lengths.get(node.parentNode) ?? 0) + wordsOf(node).trim().length)
  return [...lengths].reduce<[Node | null, number] | undefined>(
    (longest, each) => (longest && longest[1] >= each[1] ? longest : each),
    undefined,
  )?.[0]
}

/** As they are read: most line breaks are only in the source of the page. */
function wordsOf(node: Words): string {
  const text = originalOf(node)
  if (!/\s\s|[\n\t\r]/.test(text)) return text
  const parent = node.parentElement
  const isKept = parent && getComputedStyle(parent).getPropertyValue('white-space-collapse') !== 'collapse'
  return isKept ? text : text.replace(/[ \n\t\r\f]+/g, ' ')
}

/** Each piece as a paragraph of its own, where the marks have come back wrong. */
export function inPieces({ pieces, silent, isRightToLeft }: Paragraph): Paragraph[] {
  return pieces.flatMap((piece, index) =>
    piece.isFixed || !hasLetters(piece.text)
      ? []
      : [
          {
            pieces: [{ ...piece, isLoose: true }],
            silent: index === 0 ? silent : [],
            source: piece.text.trim(),
            isRightToLeft,
            isPart: true,
          },
        ],
  )
}

const leftToRight = '\u200e'

/** Answers whether the translation fits. */
export function put(translation: string, { pieces, silent, isRightToLeft }: Paragraph): boolean {
  const texts = readMarked(translation, pieces)
  const isWhole = texts?.every((text, index) => text.trim() !== '' || pieces[index]?.isLoose)
  if (!texts || !isWhole || translation.trim() === '') return false
  const last = pieces.length - 1
  // Full stops would stand at the wrong end there.
  const edge = isRightToLeft ? leftToRight : ''
  for (const [index, { node, isFixed }] of pieces.entries()) {
    if (isFixed) continue
    const original = originalOf(node)
    let text = texts[index] ?? ''
    // What stands around the paragraph stays apart from it.
    if (index === 0) text = `${/^\s*/.exec(original)?.[0]}${edge}${text.trimStart()}`
    if (index === last) text = `${text.trimEnd()}${edge}${/\s*$/.exec(original)?.[0]}`
    write(node, text)
  }
  for (const node of silent) write(node, '')
  return true
}
