import { isChapterHeading } from './chapter_heading.ts'
import { withoutFurniture } from './pdf_furniture.ts'
import { areaOf, joined, type Line, type LinesOfPage } from './pdf_lines.ts'
import type { Block } from './read_material.ts'

export interface PageLines extends LinesOfPage {
  readonly number: number
}

const longestHeading = 120
const mostLevels = 3
/** An index has a letter above each of its parts. */
const hasWords = /\p{L}.*\p{L}|\p{Script=Han}/u

/** A PDF knows only where letters stand. Paragraphs and headings are what they look like. */
export function paragraphsOf(pages: readonly PageLines[]): Block[] {
  const body = usualSize(pages)
  const isLarge = ({ size }: Line) => Math.round(size) > body * 1.15
  const cleaned = withoutFurniture(pages, isLarge)
  const larger = [
    ...new Set(cleaned.flatMap(({ lines }) => lines.filter(isLarge).map(({ size }) => Math.round(size)))),
  ].sort((one, other) => other - one)
  return cleaned.flatMap((page) =>
    groupsOf(page, isLarge).map((lines): Block => {
      const text = lines.reduce(continued, '')
      const [first] = lines as [Line]
      const level =
        isLarge(first) && text.length <= longestHeading && hasWords.test(text)
          ? Math.min(larger.indexOf(Math.round(first.size)) + 1, mostLevels)
          : isChapterHeading(text)
            ? 1
            : undefined
      return { text, level, page: page.number, area: areaOf(lines, page) }
    }),
  )
}

function continued(whole: string, { text: line, isRow }: Line): string {
  if (isRow && whole !== '') return `${whole}\n${line}`
  const isWordCut = /\p{Ll}-$/u.test(whole) && /^\p{Ll}/u.test(line)
  return isWordCut ? whole.slice(0, -1) + line : joined(whole, line)
}

/** In which most of the text is set. */
function usualSize(pages: readonly PageLines[]): number {
  const letters = new Map<number, number>()
  for (const { size, text } of pages.flatMap(({ lines }) => lines))
    letters.set(Math.round(size), (letters.get(Math.round(size)) ?? 0) + text.length)
  return [...letters].sort(([, one], [, other]) => other - one)[0]?.[0] ?? 0
}

function groupsOf({ lines }: PageLines, isLarge: (line: Line) => boolean): Line[][] {
  const groups: Line[][] = []
  const usualStep = middle(
    lines.slice(1).flatMap((line, at) => {
      const step = line.base - (lines[at] as Line).base
      return step > 0 && step < line.size * 3 ? [step] : []
    }),
  )
  const right = middle(lines.map((line) => line.right))
  for (const line of lines) {
    const group = groups.at(-1)
    const last = group?.at(-1)
    const isOfHeading = last && isLarge(last) && isLarge(line)
    const goesOn =
      group &&
      last &&
      (isOfHeading ? continuesHeading(line, last) : !beginsAnew(line, last, group, { usualStep, right }))
    if (goesOn) group.push(line)
    else groups.push([line])
  }
  return groups
}

/** A long one takes two lines. */
function continuesHeading(line: Line, last: Line): boolean {
  const step = line.base - last.base
  const isAlike = Math.abs(line.size - last.size) < last.size * 0.05
  const isNext = /^(\d+(\.\d+)*\.?|[A-Z]\.\d+)\s/.test(line.text) || isChapterHeading(line.text)
  return isAlike && step > 0 && step < last.size * 1.7 && !isNext
}

function beginsAnew(
  line: Line,
  last: Line,
  group: readonly Line[],
  usual: { readonly usualStep: number; readonly right: number },
): boolean {
  const step = line.base - last.base
  if (isChapterHeading(last.text) || isChapterHeading(line.text)) return true
  if (step < 0 || step > usual.usualStep * 1.4 || Math.abs(line.size - last.size) > last.size * 0.12)
    return true
  // The first line of a paragraph stands further in, or the last one has ended before the edge.
  const edge = Math.min(...group.slice(1).map(({ left }) => left), last.left)
  const isIndented = group.length > 1 && line.left > edge + line.size * 1.2
  const endsEarly = /[.!?。！？：:]["”』」)]?$/.test(last.text) && last.right < usual.right - line.size * 3
  return isIndented || endsEarly
}

function middle(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? 0
}
