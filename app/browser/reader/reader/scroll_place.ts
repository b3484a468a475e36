import { footerHeight, type PageFormat, type ReaderLayout } from './lay_out_article.ts'
import { readerPageOfOffset } from './paginate.ts'

/** The words at this height of the column, as far as a line can be told from the height of its block. */
export function offsetAt({ pages, format }: ReaderLayout, top: number): number {
  const pageHeight = format.height + footerHeight
  const page = pages[Math.min(Math.floor(top / pageHeight), pages.length - 1)] ?? []
  let above = top % pageHeight
  for (const { block, start, end, height, gapAfter } of page) {
    if (above < height) return Math.floor(block.offset + start + ((end - start) * above) / height)
    above -= height + gapAfter
  }
  const last = page.at(-1)
  return last ? last.block.offset + last.end : 0
}

/** How far the column is scrolled when these words are at its top. */
export function heightAbove({ pages, format }: ReaderLayout, offset: number): number {
  const index = readerPageOfOffset(pages, offset)
  let above = index * (format.height + footerHeight)
  for (const { block, start, end, height, gapAfter } of pages[index] ?? []) {
    const inside = offset - block.offset - start
    if (inside < end - start)
      return above + wholeLines((height * Math.max(inside, 0)) / (end - start), format)
    above += height + gapAfter
  }
  return above
}

/** Nobody wants to begin with half a line. */
function wholeLines(height: number, { look, textScale }: PageFormat): number {
  const lineHeight = look.fontSize * textScale * look.lineHeight
  return Math.round(height / lineHeight) * lineHeight
}
