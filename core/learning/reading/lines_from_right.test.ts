import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { PrintedWord } from '../../../protocol/reading_order.ts'
import { withLinesFromLeft } from './lines_from_right.ts'
import { linesOfPage } from './pdf_lines.ts'
import { paragraphsOf } from './pdf_paragraphs.ts'

/** Its words as they stand on the paper, which ends at 550. */
function printed(line: string, bottom: number): PrintedWord[] {
  let left = 550 - line.length * 5
  return line.split(/(?= )|(?<= )|(?<=^\.)/).map((str, at, all) => {
    const dir = /\p{Script=Hebrew}/u.test(str) ? 'rtl' : 'ltr'
    const width = str.length * 5
    const word = { str, dir, width, height: 10, transform: [10, 0, 0, 10, left, bottom], fontName: '' }
    left += width
    return { ...word, hasEOL: at === all.length - 1 }
  })
}

test('Hebrew is read from the right, and its paragraphs end on the left', () => {
  const words = [
    ...printed('הארץ צידי משני המים את מושך והירח ביום פעמיים עולה הגאות', 700),
    ...printed('כולו החוף לאורך נמלים 12 כעת שוב אותה ימדדו 2027 ובשנת', 686),
    ...printed('.אז עד', 672),
    ...printed('הגאות עולה והירח מושך את המים והרוח נושבת מן הצפון', 658),
  ]
  const { texts, isMirrored } = withLinesFromLeft(words, [0, 0, 600, 800])
  const shape = { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800], isMirrored }
  const blocks = paragraphsOf([{ number: 1, ...linesOfPage(texts, shape) }])
  assert.deepEqual(
    blocks.map(({ text, area }) => [text, Math.round((area?.right ?? 0) * 600)]),
    [
      [
        'הגאות עולה פעמיים ביום והירח מושך את המים משני צידי הארץ ובשנת 2027 ימדדו אותה שוב כעת 12 נמלים לאורך החוף כולו עד אז.',
        550,
      ],
      ['הצפון מן נושבת והרוח המים את מושך והירח עולה הגאות', 550],
    ],
  )
})
