import { hasWord, hasWords, type PdfText } from './pdf_lines.ts'
import type { PdfBlock } from './pdf_paragraphs.ts'

interface Box {
  readonly left: number
  readonly right: number
  readonly base: number
  readonly size: number
}

interface Row {
  readonly texts: PdfText[]
  readonly boxes: Box[]
  /** Something was put in between. */
  isMended: boolean
  /** The next line has begun. The end of a formula stands level with its beginning, too, after a fraction. */
  isLeftBehind: boolean
}

const bullet = /^\s*[·•◦▪‣●○■□–-]\s*$/
const word = /\p{Ll}{4}|\p{Script=Han}{2}/u

/** Of a formula that begins a line, the end finds its place first. */
const mostRounds = 4

/** Some programs write a page first and its formulas and bullets last. They belong into the gaps that were left for them. */
export function withLateFormulas(texts: readonly PdfText[]): readonly PdfText[] {
  let placed = texts
  for (let round = 0; round < mostRounds; round++) {
    const rows = rowsOf(placed)
    if (!rows.some(({ isMended }) => isMended)) return placed
    placed = rows.flatMap((row) => (row.isMended ? fromLeft(row.texts) : row.texts))
  }
  return placed
}

const fromLeft = (texts: readonly PdfText[]) =>
  texts.filter(({ str }) => str.trim() !== '').toSorted((one, other) => boxOf(one).left - boxOf(other).left)

function rowsOf(texts: readonly PdfText[]): readonly Row[] {
  const rows: Row[] = []
  const byHeight = new Map<number, Row[]>()
  let row: Row | undefined
  let before: Box | undefined
  for (const text of texts) {
    const box = boxOf(text)
    const last = row?.boxes.at(-1)
    const isBeside = before && touches(before, box)
    if (text.str.trim() !== '') before = box
    if (row && (text.str.trim() === '' || (last && goesOn(last, box)))) {
      row.texts.push(text)
      if (text.str.trim() !== '') row.boxes.push(box)
      continue
    }
    const height = Math.round(box.base / heightStep)
    const near = [height - 1, height, height + 1].flatMap((each) => byHeight.get(each) ?? [])
    const home = !isBeside && near.find((other) => hasPlaceFor(other, box, text.str))
    if (home) {
      home.texts.push(text)
      home.boxes.push(box)
      home.isMended = true
      continue
    }
    for (const other of rows) other.isLeftBehind ||= box.left < endOf(other) - sizeOf(other) * 2
    row = { texts: [text], boxes: text.str.trim() === '' ? [] : [box], isMended: false, isLeftBehind: false }
    rows.push(row)
    byHeight.set(height, [...(byHeight.get(height) ?? []), row])
  }
  return rows
}

/** No letter of a line stands so far above or below it. */
const heightStep = 12

function boxOf({ transform, width }: PdfText): Box {
  const [a = 1, b = 0, c = 0, d = 1, left = 0, base = 0] = transform
  return { left, right: left + width, base, size: Math.hypot(c, d) || Math.hypot(a, b) }
}

const isLevel = (one: Box, other: Box) =>
  Math.abs(one.base - other.base) < 0.5 * Math.max(one.size, other.size)

const goesOn = (last: Box, box: Box) => isLevel(last, box) && box.left > last.left - box.size * 0.5

const endOf = ({ boxes }: Row) => Math.max(...boxes.map(({ right }) => right))
const sizeOf = ({ boxes }: Row) => Math.max(...boxes.map(({ size }) => size))

/** As the large bracket of a formula, which is written from its top. */
const touches = (one: Box, other: Box) =>
  Math.abs(other.left - one.right) < other.size * 0.5 && Math.abs(other.base - one.base) < other.size * 2

function hasPlaceFor(row: Row, box: Box, text: string): boolean {
  const { boxes } = row
  const [first] = boxes
  if (!first || !isLevel(first, box) || !row.isLeftBehind || !row.texts.some(({ str }) => word.test(str)))
    return false
  const slack = box.size * 0.2
  if (boxes.some(({ left, right }) => box.left < right - slack && box.right > left + slack)) return false
  const from = Math.min(...boxes.map(({ left }) => left))
  const to = endOf(row)
  if (box.left > from && box.right < to) return true
  const isBullet = bullet.test(text) && box.right <= from && from - box.right < box.size * 2.5
  const gap = Math.max(box.left - to, from - box.right)
  return isBullet || (!word.test(text) && gap >= -slack && gap < box.size * 0.7)
}

/** Else it may belong to a picture. */
const relation = /[=<>≤≥≠≈∼→]/
/** Of the page. Within a formula, too, a part may stand above another one. */
const leastRoom = 0.01

/** Those that stand by themselves and are written after all text go before what is below them on their page. */
export function withFormulasInPlace(blocks: readonly PdfBlock[]): readonly PdfBlock[] {
  const count = blocks.findLastIndex(({ text }) => hasWords.test(text)) + 1
  const placed = blocks.slice(0, count)
  for (const formula of blocks.slice(count)) {
    const end = (formula.area?.bottom ?? 1) + leastRoom
    const isBelow = ({ text, area }: PdfBlock) => (area?.top ?? 0) > end && hasWord.test(text)
    const below = relation.test(formula.text) ? placed.findIndex(isBelow) : -1
    placed.splice(below < 0 ? placed.length : below, 0, formula)
  }
  return placed
}
