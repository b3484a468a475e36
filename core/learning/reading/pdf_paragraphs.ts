import { isChapterHeading } from './chapter_heading.ts'
import { areaOf, joined, type Line, type LinesOfPage } from './pdf_lines.ts'
import type { Block } from './read_material.ts'

export interface PageLines extends LinesOfPage {
  readonly number: number
}

/** Of the page, at its top and bottom: there stand titles and numbers that repeat. */
const margin = 0.09
const longestHeading = 120
const mostLevels = 3

/** A PDF knows only where letters stand. Paragraphs and headings are what they look like. */
export function paragraphsOf(pages: readonly PageLines[]): Block[] {
  const repeated = repeatedLines(pages)
  const cleaned = pages.map((page) => ({
    ...page,
    lines: page.lines.filter((line) => !isInMargin(line, page) || !repeated.has(shapeOf(line))),
  }))
  const body = usualSize(cleaned)
  const larger = [...new Set(cleaned.flatMap(({ lines }) => lines.map(({ size }) => Math.round(size))))]
    .filter((size) => size > body * 1.15)
    .sort((one, other) => other - one)
  return cleaned.flatMap((page) =>
    groupsOf(page).map((lines): Block => {
      const text = lines.reduce(continued, '')
      const size = Math.round(lines[0]?.size ?? 0)
      const isLarge = size > body * 1.15 && text.length <= longestHeading && /\p{L}/u.test(text)
      const level = isLarge
        ? Math.min(larger.indexOf(size) + 1, mostLevels)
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

function isInMargin({ base }: Line, { height }: PageLines): boolean {
  return base < height * margin || base > height * (1 - margin)
}

const shapeOf = ({ text }: Line) => text.replace(/[\divxlc]+/gi, '#')

function repeatedLines(pages: readonly PageLines[]): ReadonlySet<string> {
  const counts = new Map<string, number>()
  for (const page of pages)
    for (const shape of new Set(page.lines.filter((line) => isInMargin(line, page)).map(shapeOf)))
      counts.set(shape, (counts.get(shape) ?? 0) + 1)
  const enough = Math.max(3, pages.length * 0.1)
  return new Set([...counts].filter(([, count]) => count >= enough).map(([shape]) => shape))
}

/** In which most of the text is set. */
function usualSize(pages: readonly PageLines[]): number {
  const letters = new Map<number, number>()
  for (const { size, text } of pages.flatMap(({ lines }) => lines))
    letters.set(Math.round(size), (letters.get(Math.round(size)) ?? 0) + text.length)
  return [...letters].sort(([, one], [, other]) => other - one)[0]?.[0] ?? 0
}

function groupsOf({ lines }: PageLines): Line[][] {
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
    if (!group || !last || beginsAnew(line, last, group, { usualStep, right })) groups.push([line])
    else group.push(line)
  }
  return groups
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
