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
const widestWord = 8
const slack = 0.3
/** So many lines end together only where the paper does. */
const leastFull = 3

const chineseEnd = /[\p{sc=Han}，、）》]$/u
const chineseStart = /^[\p{sc=Han}《（]/u
/** What stands in texts of other languages too. */
const otherEnd = /[A-Za-z%℃”]$/
/** A number needs its unit: it might be a date, a telephone or what the next line is about. */
const otherStart = /^(?:[A-Za-z“]|\d[\d.-]*[A-Za-z%°℃])/
/** Behind it lies more room than between words. */
const paragraphNumber = /^\s*[[（(]?\d+[\]）).．、]\s*$/
const itemStart =
  /^(?:[（(]?[一二三四五六七八九十\d]+(?:[）)、．]|\.(?!\d))|[A-Za-z][.、)）]|第[\d一二三四五六七八九十百零〇]+[条章节款项])/u

/**
 * Which lines of a page run on in the next one, from zero: only around Chinese signs, between which no blank is missing
 * then, and only where the next word had no room in a column of full lines. Headings, lists, tables and addresses stay as
 * they stand.
 */
export function linesRunningOn(lines: readonly (readonly PrintedPiece[])[]): ReadonlySet<number> {
  const printed = lines.map(lineOf)
  return new Set(
    printed.keys().filter((at) => {
      const [line, next] = [printed[at], printed[at + 1]]
      return line && next && isSameText(line, next) && isFull(line, next, printed)
    }),
  )
}

/** None where nothing stands, or lies in several columns or on its side. */
function lineOf(pieces: readonly PrintedPiece[]): PrintedLine | undefined {
  const words = pieces.filter(({ str }) => str.trim() !== '')
  const [first] = words
  let [right, before] = [Number.POSITIVE_INFINITY, '']
  for (const { str, transform, width, height } of words) {
    const [, slope, , , left = 0] = transform
    if (slope !== 0 || (left - right > widestGap * height && !paragraphNumber.test(before))) return undefined
    right = left + width
    before += str
  }
  if (!first) return undefined
  const [, , , , left = 0, bottom = 0] = first.transform
  const text = plainSigns(pieces.map(({ str }) => str).join('')).trim()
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
    !itemStart.test(next.text) &&
    isAsLarge(line, next) &&
    step > 0 &&
    step < widestStep * size &&
    next.left < left + slack * size
  )
}

function isFull(line: PrintedLine, next: PrintedLine, lines: readonly (PrintedLine | undefined)[]): boolean {
  const { left, right, size } = line
  const column = lines.filter(
    (each) => each && isAsLarge(each, line) && each.left < right && left < each.right,
  ) as PrintedLine[]
  const edge = Math.max(...column.map((each) => each.right))
  const isWide = right - left > leastWidth * size
  return (
    isWide &&
    right + widthOfFirstWord(next.text) * size > edge - slack * size &&
    column.filter((each) => each.right > edge - size).length >= leastFull
  )
}

function isAsLarge(one: PrintedLine, other: PrintedLine): boolean {
  return Math.abs(one.size - other.size) < 0.1 * one.size
}

/** With the signs that no line begins with. */
function widthOfFirstWord(text: string): number {
  const [word = ''] = /^(?:[!-~°℃]+|.)[，。、；：！？）》”]*/u.exec(text) ?? []
  return Math.min(word.replace(/[!-~]{2}/g, '.').length, widestWord)
}
