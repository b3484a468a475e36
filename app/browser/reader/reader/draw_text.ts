import { type FoundPlace, SearchedText } from '../../../../protocol/searched_text.ts'
import type { FormulaDrawing } from '../../../design/formulas/formula_drawing.ts'
import type { ArticleImages } from './article_images.ts'
import styles from './ReaderText.module.css'
import type { ReaderBlock, ReaderPictogram, ReaderSpan } from './reader_document.ts'

/** What stands for a part of a block's text. A formula is one character. */
interface DrawnPart {
  readonly offset: number
  readonly node: Text | HTMLElement
}

export interface DrawnText {
  readonly element: HTMLElement
  readonly parts: readonly DrawnPart[]
}

/** How large formulas are drawn that would not fit in their own size. */
export type FormulaScales = ReadonlyMap<ReaderSpan, number>

interface Drawing {
  readonly start?: number
  readonly end?: number
  /** Marked wherever it stands. */
  readonly query?: string
  readonly formulas?: FormulaDrawing | undefined
  readonly scales?: FormulaScales
  readonly images?: Pick<ArticleImages, 'find'>
}

/** Further in, a narrow page would have no room for words. */
const mostIndent = 4

/** Draws the block's text, or a part of it, as texts and nothing else of what the page has sent. */
export function drawText(block: ReaderBlock, drawing: Drawing = {}): DrawnText {
  const { start = 0, end = block.text.length, query = '' } = drawing
  const element = document.createElement('div')
  element.className = styles.text ?? ''
  element.dataset.kind = block.kind
  if (block.isOrigin) element.dataset.origin = ''
  if (block.level > 0) element.dataset.level = String(block.level)
  const indent = Math.min(block.indent ?? 0, mostIndent)
  const outside = Math.min(block.quotedAt ?? 0, indent)
  if (indent > 0) element.style.setProperty('--indent', String(indent - outside))
  if (block.quotedAt !== undefined) {
    element.dataset.quoted = ''
    element.style.setProperty('--outside', String(outside))
  }
  if (start > 0) element.dataset.goesBack = ''
  else if (block.marker) element.dataset.marker = block.marker
  const goesOn = end < block.text.length && block.text[end - 1] !== '\n' && block.text[end] !== '\n'
  if (goesOn) element.dataset.goesOn = ''
  const matches = query ? new SearchedText(block.text).find(query) : []
  const parts: DrawnPart[] = []
  let offset = 0
  for (const [index, span] of block.spans.entries()) {
    const [from, to] = [Math.max(start, offset), Math.min(end, offset + span.text.length)]
    if (from < to) {
      const isMarker = block.kind === 'listItem' && index === 0
      const holder = span.math
        ? drawFormula(span, drawing)
        : span.pictogram
          ? drawPictogram(span.pictogram, drawing)
          : drawSpan(span, isMarker)
      element.append(holder)
      if (span.math || span.pictogram) parts.push({ offset: from, node: holder })
      else parts.push(...fill(holder, { text: block.text, from, to, matches }))
    }
    offset += span.text.length
  }
  return { element, parts }
}

function drawSpan({ text, isBold, isItalic, raised, link }: ReaderSpan, isMarker: boolean): HTMLElement {
  const drawn = document.createElement(link ? 'a' : 'span')
  const classes = [
    isMarker && styles.marker,
    isMarker && text.startsWith('•') && styles.bullet,
    isBold && styles.bold,
    isItalic && styles.italic,
    raised && styles[raised],
    link && styles.link,
  ]
  drawn.className = classes.filter(Boolean).join(' ')
  if (link && drawn instanceof HTMLAnchorElement) {
    drawn.dataset.link = link
    drawn.href = link
    drawn.draggable = false
  }
  return drawn
}

function drawFormula(span: ReaderSpan, { formulas, scales }: Drawing): HTMLElement {
  const { tex = '', isDisplayed = false } = span.math ?? {}
  const drawn = document.createElement('span')
  drawn.className = styles.formula ?? ''
  drawn.dir = 'ltr'
  if (isDisplayed) drawn.dataset.displayed = ''
  const formula = formulas?.draw(tex, isDisplayed)
  if (formula) drawn.dataset.tex = tex
  drawn.append(formula ?? tex)
  const scale = scales?.get(span)
  if (scale !== undefined) drawn.style.fontSize = `${scale}em`
  return drawn
}

/** What pages mostly write their text with. */
const usualFontSize = 16
/** Higher ones would push lines apart. */
const mostHeight = 1.1

function drawPictogram(
  { url, description, width, height }: ReaderPictogram,
  { images }: Drawing,
): HTMLElement {
  const drawn = document.createElement('img')
  const size = Math.min(height / usualFontSize, mostHeight)
  drawn.className = styles.pictogram ?? ''
  drawn.alt = description
  drawn.draggable = false
  drawn.style.height = `${size}em`
  drawn.style.width = `${(size * width) / height}em`
  images?.find(url).then(
    (source) => {
      drawn.src = source
    },
    () => {},
  )
  return drawn
}

interface Filling {
  readonly text: string
  readonly from: number
  readonly to: number
  readonly matches: readonly FoundPlace[]
}

function fill(holder: Element, { text, from, to, matches }: Filling): DrawnPart[] {
  const parts: DrawnPart[] = []
  const add = (begin: number, end: number, target: Element) => {
    if (begin >= end) return
    const node = new Text(text.slice(begin, end))
    target.append(node)
    parts.push({ offset: begin, node })
  }
  let done = from
  for (const match of matches) {
    const [begin, end] = [Math.max(match.start, done), Math.min(match.end, to)]
    if (begin >= end) continue
    add(done, begin, holder)
    const mark = document.createElement('mark')
    mark.className = styles.match ?? ''
    holder.append(mark)
    add(begin, end, mark)
    done = end
  }
  add(done, to, holder)
  return parts
}
