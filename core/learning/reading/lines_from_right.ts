import { fromRight, inReadingOrder, type PrintedWord } from '../../../protocol/reading_order.ts'

interface Turned<Word> {
  readonly texts: readonly Word[]
  readonly isMirrored: boolean
}

/**
 * Whoever looks for paragraphs and columns expects lines that begin on the left. Those with Hebrew or Arabic are laid
 * down that way, and where most are like that, their page is turned round as in a mirror.
 */
export function withLinesFromLeft(
  printed: readonly PrintedWord[],
  [from = 0, , to = 0]: readonly number[],
): Turned<PrintedWord> {
  const words = inReadingOrder(printed)
  if (words === printed) return { texts: words, isMirrored: false }
  const lines: PrintedWord[][] = [[]]
  for (const word of words) {
    lines.at(-1)?.push(word)
    if (word.hasEOL) lines.push([])
  }
  const isTurned = (line: readonly PrintedWord[]) => line.some(({ str }) => fromRight.test(str))
  const isMirrored = lines.filter(isTurned).length > lines.length / 2
  const texts = lines.flatMap((line) => {
    const left = Math.min(...line.map(leftOf))
    const right = Math.max(...line.map((word) => leftOf(word) + word.width))
    const start = isMirrored ? from + to - right : left
    let at = start
    return line.map((word) => {
      const place = isTurned(line) ? at : start + leftOf(word) - left
      at += word.width
      return { ...word, transform: word.transform.with(4, place) }
    })
  })
  return { texts, isMirrored }
}

const leftOf = ({ transform }: PrintedWord) => transform[4] ?? 0
