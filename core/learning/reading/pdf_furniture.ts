import { linesToRead } from '../../../protocol/running_heads.ts'
import { formulaParts } from './formula_parts.ts'
import type { Line } from './pdf_lines.ts'
import type { PageLines } from './pdf_paragraphs.ts'

/** Of the page, at its top and bottom: there stand titles and numbers that repeat. */
const margin = 0.09
const longestHead = 90
/** Dots lead from a title to its page, in contents and in an index. */
const dotted = /(?:[.·…‥]\s*){3,}(?:(\d{1,4})|[ivxlc]{1,6})$/i
/** Browsers print when it was, and the address. A short page has them only once. */
const printedAt = /^\d{1,4}[/.-]\d{1,2}[/.-]\d{1,4},? \d{1,2}:\d\d/
const numbered = /\s(?:\d{1,4}|[ivxlc]{1,6})$/i

/** What only helps to find one's way about the pages is no text to learn from. */
export function withoutFurniture(pages: readonly PageLines[], isLarge: (line: Line) => boolean): PageLines[] {
  const inMargins = pages.map((page) => {
    const parts = formulaParts(page.lines)
    const inFormulas = new Set([...parts.keys(), ...parts.values()])
    return new Set(linesInMargins(page).filter((line) => !inFormulas.has(line)))
  })
  const written = pages.map((page, at) => {
    const isPrinted = ({ text }: Line) =>
      printedAt.test(text) || text.endsWith(` ${page.number}/${pages.length}`)
    return { ...page, lines: page.lines.filter((line) => !inMargins[at]?.has(line) || !isPrinted(line)) }
  })
  const toRead = linesToRead(
    written.map(({ number, lines, height }, at) => ({
      number,
      lines: lines.map((line) => ({
        cells: line.cells ?? [line.text],
        edge: inMargins[at]?.has(line) ? (line.base < height / 2 ? 'top' : 'bottom') : undefined,
        isLarge: isLarge(line),
      })),
    })),
  )
  return written.map((page, at) => {
    const lines = toRead[at]?.flatMap((place) => page.lines[place] ?? []) ?? []
    return { ...page, lines: withoutContents(lines, pages.length) }
  })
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
