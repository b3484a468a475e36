import { endsSentence, goesOn, linesToRead } from '../../../../protocol/running_heads.ts'
import type { PageText, PrintedLine } from './page_texts.ts'

type WrittenPage = Pick<PageText, 'text' | 'lines'>

/** Lines at one edge of a page. */
const mostApart = 2
/** Of the usual step from line to line. */
const widestStep = 1.4
const larger = 1.15
/** Of a table. */
const fewestCells = 3

/**
 * The texts of the pages as they are read on, without running heads. Empty lines stand around what stands apart, such as a
 * heading.
 */
export function textToRead(pages: readonly WrittenPage[]): readonly string[] {
  const sizes = pages.flatMap(({ lines }) => lines.filter(({ height }) => height !== undefined))
  const usualSize = middle(sizes.map(({ size }) => size))
  const steps = pages.map(({ lines }) => usualStepOf(lines))
  const toRead = linesToRead(
    pages.map(({ lines }, page) => {
      const edgeOf = edgeFinder(lines, steps[page] ?? 0)
      return {
        number: page + 1,
        lines: lines.map((line) => ({
          cells: line.cells,
          edge: edgeOf(line),
          isLarge: line.size > usualSize * larger,
        })),
      }
    }),
  )
  return pages.map(({ text, lines }, page) => {
    if (lines.length === 0) return text
    const written = text.split('\n')
    const isApart = (one = 0, other = 0) =>
      Math.abs((lines[one]?.height ?? 0) - (lines[other]?.height ?? 0)) > (steps[page] ?? 0) * widestStep
    return (toRead[page] ?? [])
      .map((at, index, all) => {
        const above = all[index - 1]
        if (above === undefined) return written[at]
        const [line = '', before = ''] = [written[at], written[above]]
        const end = above === at - 1 ? lines[above]?.end : undefined
        if (end === 'wrapped') return line
        const hasRow = [above, at].some((each) => (lines[each]?.cells.length ?? 0) >= fewestCells)
        const isNew = end === 'meant' || hasRow || (isApart(above, at) && !goesOn(before, line))
        return `${isNew ? '\n\n' : '\n'}${line}`
      })
      .join('')
  })
}

const beginsWithHeading = /^\P{Ll}.*\n\n/u

/** One below the other, with an empty line between them unless a sentence goes on. */
export function joinedPages(texts: readonly string[]): string {
  return texts.reduce((before, next) => {
    const isOpen = goesOn(before, next) || !(endsSentence.test(before) || beginsWithHeading.test(next))
    return `${before}${isOpen ? '\n' : '\n\n'}${next}`
  })
}

const middle = (values: readonly number[]) =>
  values.toSorted((one, other) => one - other)[(values.length - 1) >> 1] ?? 0

/** From line to line, as they are read: beside each other, columns have their own. */
function usualStepOf(lines: readonly PrintedLine[]): number {
  const heights = lines.flatMap(({ height }) => height ?? [])
  return middle(heights.map((height, at) => (heights[at - 1] ?? 0) - height).filter((step) => step > 0))
}

/** There is more room before the text than from line to line. */
function edgeFinder(lines: readonly PrintedLine[], usualStep: number) {
  const heights = lines.flatMap(({ height }) => (height === undefined ? [] : [Math.round(height)]))
  const upwards = [...new Set(heights)].sort((one, other) => one - other)
  const lastApart = (from: readonly number[]) =>
    from
      .slice(0, mostApart)
      .findLast((height, at) => Math.abs((from[at + 1] ?? height) - height) > usualStep * widestStep)
  const below = lastApart(upwards) ?? Number.NEGATIVE_INFINITY
  const above = lastApart(upwards.toReversed()) ?? Number.POSITIVE_INFINITY
  return ({ height }: PrintedLine) => {
    if (height === undefined) return undefined
    return Math.round(height) >= above ? 'top' : Math.round(height) <= below ? 'bottom' : undefined
  }
}
