import assert from 'node:assert/strict'
import { test } from 'node:test'
import { linesToRead } from './running_heads.ts'

/** A stroke ends a line, and a bar parts it. The first and the last one stand at the edges, and "#" makes one large. */
function toRead(...pages: readonly string[]) {
  const written = pages.map((page) => page.split('/').map((line) => line.trim()))
  const places = linesToRead(
    written.map((lines, page) => ({
      number: page + 1,
      lines: lines.map((line, at) => ({
        cells: line.replace('#', '').split('|'),
        edge: at === 0 ? 'top' : at === lines.length - 1 ? 'bottom' : undefined,
        isLarge: line.startsWith('#'),
      })),
    })),
  )
  return places.map((lines, page) => lines.map((at) => written[page]?.[at]).join('/'))
}

const cases: [what: string, pages: readonly string[], read: readonly string[]][] = [
  [
    'heads that repeat a title of the text, and numbers',
    [
      '#The Mill/It was/old/i',
      'Chapter 1: The Mill|7/and stood/over/ii',
      'Chapter 1: The Mill|8/the sea./So/iii',
      '9|Boats/all/fell.',
    ],
    ['#The Mill/It was/old', 'and stood/over', 'the sea./So', '9|Boats/all/fell.'],
  ],
  [
    'words that stand nowhere else are kept once',
    ['Reed & Co./The sea/is', 'Reed & Co./wide and/it', 'Reed & Co./falls/twice.'],
    ['Reed & Co./The sea/is', 'wide and/it', 'falls/twice.'],
  ],
  [
    'numbers that count on are left out, those of cases are not',
    ['Case 101/A mill./Page 1', 'Case 102/A boat./Page 2', 'Case 103/A net./Page 3'],
    ['Case 101/A mill.', 'Case 102/A boat.', 'Case 103/A net.'],
  ],
  [
    'dates and signatures',
    [
      '14 March 1887/A mill./Signed: Reed',
      '15 March 1887/A boat./Signed: Reed',
      '16 March 1887/A net./Signed: Reed',
    ],
    [
      '14 March 1887/A mill./Signed: Reed',
      '15 March 1887/A boat./Signed: Reed',
      '16 March 1887/A net./Signed: Reed',
    ],
  ],
  [
    'a head that differs waits for the end of a sentence',
    ['Line 6/The sea/is', 'Line 7/wide./It falls/and', 'Line 9/rises./Twice/a day.'],
    ['Line 6/The sea/is', 'wide./Line 7/It falls/and', 'rises./Line 9/Twice/a day.'],
  ],
  [
    'two may say the same by chance',
    ['The Mill/It was', 'The Mill/old.'],
    ['The Mill/It was', 'The Mill/old.'],
  ],
]

test('only what says nothing on its page is left out, and no sentence is cut', () => {
  for (const [what, pages, read] of cases) assert.deepEqual(toRead(...pages), read, what)
})
