import { formulaParts } from './formula_parts.ts'
import type { Line } from './pdf_lines.ts'
import type { PageLines } from './pdf_paragraphs.ts'

/** Of the page, at its top and bottom: there stand titles and numbers that repeat. */
const margin = 0.09
const fewPages = 3
const longestHead = 90
/** Dots lead from a title to its page, in contents and in an index. */
const dotted = /(?:[.·…‥]\s*){3,}(?:(\d{1,4})|[ivxlc]{1,6})$/i
/** Browsers print when it was, and the address. A short page has them only once. */
const printedAt = /^\d{1,4}[/.-]\d{1,2}[/.-]\d{1,4},? \d{1,2}:\d\d/
const numbered = /\s(?:\d{1,4}|[ivxlc]{1,6})$/i

/** What only helps to find one's way about the pages is no text to learn from. */
export function withoutFurniture(pages: readonly PageLines[], isLarge: (line: Line) => boolean): PageLines[] {
  const inMargins = pages.map(linesInMargins)
  const repeatedShapes = repeated(inMargins, shapeOf, Math.max(fewPages, pages.length * 0.1))
  // A book has another one in each chapter.
  const repeatedTexts = repeated(inMargins, wordsOf, fewPages)
  const usual = usualOffsets(pages, inMargins)
  const bearsNumber = (line: Line, page: PageLines) =>
    offsetsOf(line, page).some((offset) => usual.has(offset))
  const left = pages.map((page, at) => {
    const runs = (line: Line) =>
      printedAt.test(line.text) ||
      line.text.endsWith(` ${page.number}/${pages.length}`) ||
      repeatedShapes.has(shapeOf(line)) ||
      (!isLarge(line) && (repeatedTexts.has(wordsOf(line)) || bearsNumber(line, page)))
    const parts = formulaParts(page.lines)
    const inFormulas = new Set([...parts.keys(), ...parts.values()])
    const heads = new Set(inMargins[at]?.filter((line) => !inFormulas.has(line) && runs(line)))
    const lines = page.lines.filter((line) => !heads.has(line))
    return { ...page, lines: withoutContents(lines, pages.length) }
  })
  // On cards, each with a line or two that are made alike, these are the text.
  return left.some(({ lines }) => lines.length > 0) ? left : [...pages]
}

/** Some books have wide ones: there the outermost line may be a head, if it is short. */
function linesInMargins({ lines, height }: PageLines): readonly Line[] {
  const bases = lines.map(({ base }) => base)
  const [top, bottom] = [Math.min(...bases), Math.max(...bases)]
  return lines.filter(({ base, text }) => {
    const isOutermost = text.length <= longestHead && (base - top < 2 || bottom - base < 2)
    return isOutermost || base < height * margin || base > height * (1 - margin)
  })
}

/** Whatever has read a scanned page takes the same signs for others on the next. */
const wordsOf = ({ text }: Line) => text.replace(/[\p{P}\s]/gu, '') || text
const shapeOf = ({ text }: Line) => text.replace(/[\divxlc]+/gi, '#')

function repeated(
  inMargins: readonly (readonly Line[])[],
  keyOf: (line: Line) => string,
  enough: number,
): ReadonlySet<string> {
  const counts = new Map<string, number>()
  for (const lines of inMargins)
    for (const key of new Set(lines.map(keyOf))) counts.set(key, (counts.get(key) ?? 0) + 1)
  return new Set([...counts].filter(([, count]) => count >= enough).map(([key]) => key))
}

const manyPages = 8

/** Between the number that a page bears and its place in the file. Pages without one, such as plates, change it. */
function usualOffsets(
  pages: readonly PageLines[],
  inMargins: readonly (readonly Line[])[],
): ReadonlySet<number> {
  const counts = new Map<number, number>()
  for (const [at, page] of pages.entries())
    for (const offset of new Set(inMargins[at]?.flatMap((line) => offsetsOf(line, page))))
      counts.set(offset, (counts.get(offset) ?? 0) + 1)
  const enough = Math.max(fewPages, Math.min(pages.length * 0.3, manyPages))
  return new Set([...counts].filter(([, count]) => count >= enough).map(([offset]) => offset))
}

function offsetsOf({ text }: Line, { number }: PageLines): number[] {
  const ends = [/^\d{1,4}(?=\s|$)/, /(?<=^|\s)\d{1,4}$/]
  return ends.flatMap((end) => end.exec(text)?.map((found) => number - Number(found)) ?? [])
}

function withoutContents(lines: readonly Line[], pageCount: number): readonly Line[] {
  const leads = ({ text }: Line) => {
    const found = dotted.exec(text)
    // A list of prices has such dots too.
    return found !== null && Number(found[1] ?? 0) <= pageCount
  }
  const leading = lines.filter(leads).length
  if (leading > lines.length / 2) return []
  return leading < 3 ? lines : lines.filter((line) => !leads(line) && !numbered.test(line.text))
}
