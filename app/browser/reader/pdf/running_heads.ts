import type { PageText } from './page_texts.ts'

type WrittenPage = Pick<PageText, 'text' | 'heights'>

interface PrintedLine {
  readonly at: number
  readonly text: string
  readonly height: number
  readonly isAtTop: boolean
}

const fewPages = 3
/** Lines at one edge of a page. */
const mostApart = 2
/** Of the usual step from line to line. */
const widestStep = 1.4

const pageNumber = /^[-–—/|·\s]*\d{1,4}[-–—/|·\s]*(?:\d{1,4}[-–—/|·\s]*)?$/
/** Such as "Task 3", which may begin each page, or a question. */
const isForReading = /^(?!(?:page|seite)\b)[\p{L}.]+ ?\d+[\p{L}.:：]*$|[?？!！。]$/iu

/**
 * Page after page says the same at its top and bottom, and who reads on would meet it in the middle of a sentence. What
 * may be a title stays once.
 */
export function withoutRunningHeads(written: readonly WrittenPage[]): readonly string[] {
  const apart = written.map(linesApart)
  const counts = new Map<string, number>()
  for (const key of apart.flatMap((lines) => [...new Set(lines.map(keyOf))]))
    counts.set(key, (counts.get(key) ?? 0) + 1)
  const said = new Set<string>()
  const isSpare = (line: PrintedLine) => {
    const key = keyOf(line)
    if ((counts.get(key) ?? 0) < fewPages) return false
    const isNew = !said.has(key)
    said.add(key)
    return !isNew || !line.isAtTop || /\d/.test(line.text)
  }
  return written.map(({ text }, page) => {
    const spare = new Set(apart[page]?.filter(isSpare).map(({ at }) => at))
    return text
      .split('\n')
      .filter((_, at) => !spare.has(at))
      .join('\n')
  })
}

/** At an edge of the page, with more room before its text than from line to line. */
function linesApart({ text, heights }: WrittenPage): readonly PrintedLine[] {
  const upwards = [...new Set(heights.filter(Number.isFinite).map(Math.round))].sort(
    (one, other) => one - other,
  )
  const steps = upwards.slice(1).map((height, at) => height - (upwards[at] ?? 0))
  const usual = steps.toSorted((one, other) => one - other)[steps.length >> 1] ?? 0
  const lastApart = (from: readonly number[]) =>
    from
      .slice(0, mostApart)
      .findLast((height, at) => Math.abs((from[at + 1] ?? height) - height) > usual * widestStep)
  const below = lastApart(upwards) ?? Number.NEGATIVE_INFINITY
  const above = lastApart(upwards.toReversed()) ?? Number.POSITIVE_INFINITY
  return text.split('\n').flatMap((line, at) => {
    const height = Math.round(heights[at] ?? Number.NaN)
    const isAtTop = height >= above
    const mayRun = pageNumber.test(line) || (/\p{L}{2}/u.test(line) && !isForReading.test(line))
    return mayRun && (isAtTop || height <= below) ? [{ at, text: line, height, isAtTop }] : []
  })
}

/** The same on each page, but for its number. */
const keyOf = ({ text, height }: PrintedLine) => `${height} ${text.replace(/[\d\s]+/g, '')}`
