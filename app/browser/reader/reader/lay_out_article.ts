import type { FormulaDrawing } from '../../../design/formulas/formula_drawing.ts'
import type { FormulaScales } from './draw_text.ts'
import { TextMeasure } from './measure_text.ts'
import {
  firstOffsetOf,
  type PageMeasures,
  paginateReaderDocument,
  type ReaderPageContent,
  readerPageOfOffset,
} from './paginate.ts'
import type { ReaderDocument } from './reader_document.ts'
import { type ReaderLook, readerTextScale } from './reader_look.ts'

/** Below the text of each page. */
export const footerHeight = 36
/** A longer line is hard to follow. */
const widestColumn = 720

export interface AreaSize {
  readonly width: number
  readonly height: number
}

/** What pages are cut for. */
export interface PageFormat extends PageMeasures {
  readonly look: ReaderLook
  readonly pagesPerSpread: 1 | 2
  /** The person's text size, as a factor of ours. */
  readonly textScale: number
}

export interface ReaderLayout {
  readonly format: PageFormat
  readonly pages: readonly ReaderPageContent[]
  /** Whether there are no more pages to come. */
  readonly isWhole: boolean
  readonly formulaScales: FormulaScales
}

export function readerPagesPerSpread(
  { flow, fontSize, margin }: ReaderLook,
  textScale: number,
  areaWidth: number,
): 1 | 2 {
  return flow === 'pages' && areaWidth >= 2 * (12 * fontSize * textScale + 2 * margin) ? 2 : 1
}

export function pageFormatOf(look: ReaderLook, area: AreaSize): PageFormat {
  const textScale = readerTextScale()
  const pagesPerSpread = readerPagesPerSpread(look, textScale, area.width)
  const column = look.flow === 'scroll' ? Math.min(area.width, widestColumn) : area.width
  return {
    look,
    textScale,
    pagesPerSpread,
    width: Math.max(80, column / pagesPerSpread - 2 * look.margin),
    height: Math.max(100, area.height - footerHeight),
    fontSize: look.fontSize,
  }
}

/** Other colours need no other pages. */
export function needsOtherPages(one: PageFormat | undefined, other: PageFormat): boolean {
  const keyOf = ({ width, height, pagesPerSpread, textScale, look, missingImages = new Set() }: PageFormat) =>
    [
      width,
      height,
      pagesPerSpread,
      textScale,
      look.fontSize,
      look.lineHeight,
      look.font,
      ...missingImages,
    ].join()
  return !one || keyOf(one) !== keyOf(other)
}

interface Work {
  readonly article: ReaderDocument
  readonly format: PageFormat
  readonly formulas: FormulaDrawing | undefined
  /** Where somebody reads: the pages up to there are wanted first. */
  readonly offset: () => number
  readonly isCurrent: () => boolean
  readonly onPages: (layout: ReaderLayout) => void
}

/** So long the window may stand still. */
const stepMs = 8
const reportIntervalMs = 250

/** Cuts an article into pages in small steps. Tells what it has as soon as somebody can read there, and at the end. */
export async function layOutArticle({
  article,
  format,
  formulas,
  offset,
  isCurrent,
  onPages,
}: Work): Promise<void> {
  const measure = new TextMeasure(article, format.look, format, formulas)
  const pages: ReaderPageContent[] = []
  const tell = (isWhole: boolean) =>
    onPages({ format, pages: [...pages], isWhole, formulaScales: measure.scales })
  const isPlaceKnown = () => {
    const isPassed = firstOffsetOf(pages.at(-1) ?? []) > offset()
    return isPassed && pages.length > readerPageOfOffset(pages, offset()) + format.pagesPerSpread
  }
  try {
    let toldAt = -Infinity
    let begunAt = performance.now()
    for (const page of paginateReaderDocument(article, format, measure.linesOf)) {
      pages.push(page)
      const now = performance.now()
      if (now - begunAt < stepMs) continue
      const isReadable = isPlaceKnown()
      if (isReadable && now - toldAt > reportIntervalMs) {
        tell(false)
        toldAt = now
      }
      await nextTurn(!isReadable)
      if (!isCurrent()) return
      begunAt = performance.now()
    }
    tell(true)
  } finally {
    measure.end()
  }
}

interface Scheduler {
  postTask(task: () => void, options: { readonly priority: 'user-visible' | 'background' }): Promise<void>
}

/** Lets the window do what is waiting. Pages that nobody reads yet come after everything else, such as its frames. */
function nextTurn(isUrgent: boolean): Promise<void> {
  const { scheduler } = globalThis as unknown as { readonly scheduler: Scheduler }
  return scheduler.postTask(() => {}, { priority: isUrgent ? 'user-visible' : 'background' })
}
