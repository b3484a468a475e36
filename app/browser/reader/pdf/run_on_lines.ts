import { beginsClause } from '../../../../protocol/clause_start.ts'
import { plainSigns } from '../../../../protocol/plain_signs.ts'

/** What the library finds in one go. */
interface PrintedPiece {
  readonly str: string
  readonly transform: readonly number[]
  readonly width: number
  readonly height: number
}

interface PrintedLine {
  readonly text: string
  readonly left: number
  readonly right: number
  readonly bottom: number
  /** Of its letters. The lengths below are parts of it. */
  readonly size: number
}

const leastWidth = 15
const widestStep = 2.2
const widestGap = 1
/** More than on the left: the next sign had no room. */
const widestMargin = 1.5
const widestWord = 12
const slack = 0.3
/** In a table of contents. */
const leadsToPage = /(?:[.…·]\s*){4}[\divxlc]{1,4}$/
const endsSentence = /[.:;!?]$/
const point = /^(?:•|\d{1,2}[.)] )/
const hasChinese = /\p{sc=Han}/u
/** So many lines end together only where the paper does. */
const leastFull = 3

const chineseEnd = /[\p{sc=Han}，、）》]$/u
const chineseStart = /^[\p{sc=Han}《（]/u
/** What stands in texts of other languages too. */
const otherEnd = /[A-Za-z%℃”]$/
/** A number needs its unit: it might be a date, a telephone or what the next line is about. */
const otherStart = /^(?:[A-Za-z“]|\d[\d.-]*[A-Za-z%°℃])/
/** Behind the number of a paragraph, and where an answer is to be written, lies more room than between words. */
const beforeRoom = /^\s*[[（(]?\d+[\]）).．、]\s*$|[（(]\s*$/

/** Whether only the width of the paper has made it, or the author wants it. None where that can't be told. */
export type LineEnd = 'wrapped' | 'meant' | undefined

/**
 * The end of each line of a page: only around Chinese signs, between which no blank is missing then. A line is wrapped where
 * the next word had no room in a column of full lines. Headings, lists, tables and addresses stay as they stand.
 */
export function lineEnds(
  lines: readonly (readonly PrintedPiece[])[],
  paper: { readonly left: number; readonly right: number },
): readonly LineEnd[] {
  const texts = lines.map(textOf)
  const printed = lines.map((pieces, at) => lineOf(pieces, texts[at] ?? ''))
  return printed.map((line, at) => {
    const [text = '', below = ''] = texts.slice(at, at + 2)
    if (leadsToPage.test(text) || beginsClause(below, text) || (endsSentence.test(text) && point.test(below)))
      return 'meant'
    const next = printed[at + 1]
    if (!line || !next) return undefined
    const { room, isCertain } = roomBehind(line, next, printed, paper)
    if (room > 0 && hasChinese.test(line.text + next.text)) return 'meant'
    return isCertain && isSameText(line, next) ? 'wrapped' : undefined
  })
}

const textOf = (pieces: readonly PrintedPiece[]) => plainSigns(pieces.map(({ str }) => str).join('')).trim()

/** None where nothing stands, or lies in several columns or on its side. */
function lineOf(pieces: readonly PrintedPiece[], text: string): PrintedLine | undefined {
  const words = pieces.filter(({ str }) => str.trim() !== '')
  const [first] = words
  let [right, before] = [Number.POSITIVE_INFINITY, '']
  for (const { str, transform, width, height } of words) {
    const [, slope, , , left = 0] = transform
    if (slope !== 0 || (left - right > widestGap * height && !beforeRoom.test(before))) return undefined
    right = left + width
    before += str
  }
  if (!first) return undefined
  const [, , , , left = 0, bottom = 0] = first.transform
  return { text, left, right, bottom, size: first.height }
}

function isSameText(line: PrintedLine, next: PrintedLine): boolean {
  const { text, left, bottom, size } = line
  const goesOn = chineseStart.test(next.text)
    ? chineseEnd.test(text) || otherEnd.test(text)
    : chineseEnd.test(text) && otherStart.test(next.text)
  const step = bottom - next.bottom
  return (
    goesOn &&
    !beginsClause(next.text, text) &&
    isAsLarge(line, next) &&
    step > 0 &&
    step < widestStep * size &&
    next.left < left + slack * size
  )
}

/** What the next word left of the line, and whether the edge it didn't reach is that of the text. */
function roomBehind(
  line: PrintedLine,
  next: PrintedLine,
  lines: readonly (PrintedLine | undefined)[],
  paper: { readonly left: number; readonly right: number },
) {
  const { left, right, size } = line
  const column = lines.filter(
    (each) => each && isAsLarge(each, line) && each.left < right && left < each.right,
  ) as PrintedLine[]
  const ends = column.map((each) => each.right).sort((one, other) => other - one)
  const [farthest = right] = ends
  const margin = Math.min(...column.map((each) => each.left)) - paper.left
  // Letters have few full lines, but mostly margins of the same width.
  const isAtMargin = Math.abs(paper.right - margin - farthest) < widestMargin * size
  // A single line may stand out further than the text.
  const full = ends.find((end) => ends.filter((other) => Math.abs(other - end) < size).length >= leastFull)
  const edge = isAtMargin ? farthest : full
  const reach = right + (widthOfFirstWord(next.text) + slack) * size
  return {
    room: (edge ?? farthest) - reach,
    isCertain: right - left > leastWidth * size && edge !== undefined && reach > edge,
  }
}

function isAsLarge(one: PrintedLine, other: PrintedLine): boolean {
  return Math.abs(one.size - other.size) < 0.1 * one.size
}

/** With the signs that no line begins with. */
function widthOfFirstWord(text: string): number {
  const [word = ''] = /^(?:[!-~°℃ﬀ-ﬆ]+|.)[，。、；：！？）》”]*/u.exec(text) ?? []
  return Math.min(word.replace(/[!-~]{2}/g, '.').length, widestWord)
}
