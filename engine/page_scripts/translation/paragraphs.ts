import { hasLetters } from './language.ts'
import { looksMarked, type MarkedPiece, markedText, readMarked } from './marks.ts'
import { isContested, originalOf, write } from './texts.ts'

interface Piece extends MarkedPiece {
  readonly node: Text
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
}

/** Something with paragraphs of its own, and whatever else is in it. */
export type Block = Element | ShadowRoot

const unread = new Set(
  `SCRIPT STYLE NOSCRIPT TEMPLATE TITLE DESC METADATA DEFS HEAD TEXTAREA IFRAME OBJECT EMBED CANVAS VIDEO AUDIO
    DATALIST MATH PRE`.split(/\s+/),
)
const code = new Set(['CODE', 'KBD', 'SAMP', 'VAR', 'TT'])
const longestParagraph = 8000
const longestFixed = 80
const longestIconName = 40

export const elementOf = (block: Block): Element => (block instanceof ShadowRoot ? block.host : block)

/** The closest one around a node. */
export function blockAround(node: Node): Block | undefined {
  for (let each = node.parentNode; each; each = each.parentNode) {
    if (each instanceof ShadowRoot) return each
    if (!(each instanceof Element)) return undefined
    if (!runsOn(each)) return each
  }
  return undefined
}

/** Whether its words belong to the text around it. */
export function runsOn(element: Element): boolean {
  if (element.localName === 'svg' || element.localName === 'select') return false
  return /^(inline|contents|ruby.*)$/.test(getComputedStyle(element).display)
}

const asksToStay = (element: Element): boolean =>
  element.getAttribute('translate') === 'no' || element.classList.contains('notranslate')

/** Whether the page as a whole wants to be left as it is. */
export function refusesTranslation(): boolean {
  return [document.documentElement, document.body].some((element) => element && asksToStay(element))
}

/** Whether nothing in it is to be touched. */
export function isLeftAlone(block: Block): boolean {
  for (let each: Node | null = block; each; each = each instanceof ShadowRoot ? each.host : each.parentNode)
    if (each instanceof Element && (isUnread(each) || staysAsItIs(each))) return true
  return false
}

const isUnread = (element: Element): boolean =>
  unread.has(element.tagName.toUpperCase()) || (element as HTMLElement).isContentEditable === true

const staysAsItIs = (element: Element): boolean =>
  code.has(element.tagName) || asksToStay(element) || isIcon(element)

/** Icons can be letters: their names, in a font of pictures. */
function isIcon(element: Element): boolean {
  const [name] = element.childNodes
  if (!(name instanceof Text) || name.length > longestIconName || element.childNodes.length > 1) return false
  return (
    !name.data.trim().includes(' ') && /icon|symbol|awesome|glyph/i.test(getComputedStyle(element).fontFamily)
  )
}

interface RunNode {
  readonly node: Text
  readonly isFixed: boolean
  readonly isSilent: boolean
}

/** The paragraphs of a block, and the blocks in it. */
export function readBlock(block: Block): { paragraphs: Paragraph[]; blocks: Block[] } {
  if (block instanceof HTMLSelectElement) return { paragraphs: optionsOf(block), blocks: [] }
  const paragraphs: Paragraph[] = []
  const blocks: Block[] = []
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
      if (node.shadowRoot) blocks.push(node.shadowRoot)
      if (runsOn(node)) {
        walk(node, isFixed || staysAsItIs(node), isSilent || node.tagName === 'RT' || node.tagName === 'RP')
      } else {
        // A button or a picture may stand in the middle of a sentence.
        if (!getComputedStyle(node).display.startsWith('inline')) end()
        if (!isFixed && !staysAsItIs(node)) blocks.push(node)
      }
    }
  }
  walk(block, false, false)
  end()
  return { paragraphs, blocks }
}

/** What an option says is what its form sends, unless it has a value of its own. */
function optionsOf(select: HTMLSelectElement): Paragraph[] {
  return [...select.options].flatMap((option) => {
    const [node] = option.childNodes
    const isFree = option.hasAttribute('value') && node instanceof Text
    return isFree ? paragraphOf([{ node, isFixed: false, isSilent: false }]) : []
  })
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
      pieces[pieces.length - 1] = { ...before, text: `${before.text} ` }
  }
  const isFree =
    pieces.some(({ text, isFixed }) => !isFixed && hasLetters(text)) &&
    !pieces.some(({ text, node }) => looksMarked(text) || isContested(node))
  const source = isFree ? markedText(pieces) : ''
  return isFree && source.length <= longestParagraph ? [{ pieces, silent, source }] : []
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
function wordsOf(node: Text): string {
  const text = originalOf(node)
  if (!/\s\s|[\n\t\r]/.test(text)) return text
  const parent = node.parentElement
  const isKept = parent && getComputedStyle(parent).getPropertyValue('white-space-collapse') !== 'collapse'
  return isKept ? text : text.replace(/[ \n\t\r\f]+/g, ' ')
}

/** Each piece as a paragraph of its own, where the marks have come back wrong. */
export function inPieces({ pieces, silent }: Paragraph): Paragraph[] {
  return pieces.flatMap((piece, index) =>
    piece.isFixed || !hasLetters(piece.text)
      ? []
      : [
          {
            pieces: [{ ...piece, isLoose: true }],
            silent: index === 0 ? silent : [],
            source: piece.text.trim(),
          },
        ],
  )
}

const leftToRight = '\u200e'

/** Answers whether the translation fits. */
export function put(translation: string, { pieces, silent }: Paragraph): boolean {
  const texts = readMarked(translation, pieces)
  const isWhole = texts?.every((text, index) => text.trim() !== '' || pieces[index]?.isLoose)
  if (!texts || !isWhole || translation.trim() === '') return false
  const last = pieces.length - 1
  const isTurned = isRightToLeft(pieces[0]?.node)
  for (const [index, { node, isFixed }] of pieces.entries()) {
    if (isFixed) continue
    const original = originalOf(node)
    let text = texts[index] ?? ''
    // What stands around the paragraph stays apart from it.
    if (index === 0) text = `${/^\s*/.exec(original)?.[0]}${isTurned ? leftToRight : ''}${text.trimStart()}`
    if (index === last) text = `${text.trimEnd()}${isTurned ? leftToRight : ''}${/\s*$/.exec(original)?.[0]}`
    write(node, text)
  }
  for (const node of silent) write(node, '')
  return true
}

/** Full stops would stand at the wrong end there. */
function isRightToLeft(node: Text | undefined): boolean {
  const parent = node?.parentElement
  return !!parent && getComputedStyle(parent).direction === 'rtl'
}
