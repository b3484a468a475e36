import assert from 'node:assert/strict'
import { test } from 'node:test'
import { linesOfPage, type PdfText } from './pdf_lines.ts'
import { paragraphsOf } from './pdf_paragraphs.ts'

/** A letter is half as wide as it is high. */
function written(str: string, left: number, top: number, size = 10): PdfText {
  return { str, width: str.length * size * 0.5, height: size, transform: [size, 0, 0, size, left, 800 - top] }
}

function page(number: number, ...texts: readonly PdfText[]) {
  const header = [written(`Physics ${number}`, 50, 30), written(String(number), 300, 780)]
  return {
    number,
    ...linesOfPage([...header, ...texts], { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }),
  }
}

const column = (left: number, words: string) =>
  Array.from({ length: 8 }, (_, line) =>
    written(`${words} line ${line} goes on and on`, left, 100 + line * 12),
  )
const rows = Array.from({ length: 4 }, (_, row) =>
  ['mass', 'speed', 'energy'].map((name, cell) => written(`${name} ${row}`, 50 + cell * 120, 100 + row * 14)),
).flat()

test('columns are read one after the other, tables row by row, and what stands on every page is left out', () => {
  const pages = [
    page(1, ...column(50, 'Left'), ...column(320, 'Right')),
    page(2, ...rows),
    page(
      3,
      written('Waves', 50, 100, 18),
      written('Some are long, as in wa-', 50, 130),
      written('ter.', 50, 142),
    ),
  ]
  assert.deepEqual(
    pages.map(({ hasColumns, hasTable }) => [hasColumns, hasTable]),
    [
      [true, false],
      [false, true],
      [false, false],
    ],
  )
  const blocks = paragraphsOf(pages).map(({ text, level, page }) => [page, level, text])
  assert.equal(blocks.length, 5)
  assert.match(String(blocks[0]), /^1,,Left line 0.*Left line 7 goes on and on$/)
  assert.match(String(blocks[1]), /^1,,Right line 0/)
  assert.deepEqual(blocks.slice(2), [
    [2, undefined, [0, 1, 2, 3].map((row) => `mass ${row} | speed ${row} | energy ${row}`).join('\n')],
    [3, 1, 'Waves'],
    [3, undefined, 'Some are long, as in water.'],
  ])
})

test('running heads, contents and the letters of an index are no headings, and a long heading is one', () => {
  const size = { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }
  const text = (top: number) => written('Prices bring together what is asked for and what is there.', 50, top)
  const contents = ['Supply and Demand', 'Market Failure', 'Index'].map((title, at) =>
    written(`${title} . . . . . ${at + 1}`, 50, 130 + at * 14, 14),
  )
  const pages = [
    [written('Contents', 50, 100, 18), ...contents],
    [written('Chapter 1. Supply and', 50, 100, 18), written('Demand', 50, 122, 18), text(150)],
    [written('Chapter 1: Supply and Demand 2', 50, 30), text(100)],
    [written('Chapter 2. Market Failure', 50, 100, 18), text(130), written('3', 300, 780)],
    [written('Chapter 2: Market Failure 4', 50, 30), written('M', 50, 100, 14), text(130)],
  ].map((texts, at) => ({ number: at + 1, ...linesOfPage(texts, size) }))
  assert.deepEqual(
    paragraphsOf(pages).flatMap(({ text, level }) => (level === undefined ? [] : [text])),
    ['Chapter 1. Supply and Demand', 'Chapter 2. Market Failure'],
  )
})

test('what a browser prints around a page is no text of it, though it stands there once', () => {
  const texts = [
    written('12/31/26, 1:02 PM', 30, 20, 8),
    written('The tide comes twice a day.', 50, 130),
    written('https://sea.test/tides', 30, 785, 8),
    written('1/1', 560, 785, 8),
  ]
  const printed = {
    number: 1,
    ...linesOfPage(texts, { width: 600, height: 800, transform: [1, 0, 0, -1, 0, 800] }),
  }
  assert.deepEqual(
    paragraphsOf([printed]).map(({ text }) => text),
    ['The tide comes twice a day.'],
  )
})

test('radicals that stand for words are read as words', () => {
  const { lines } = linesOfPage([written('⼯作的⻚⾯', 50, 100)], {
    width: 600,
    height: 800,
    transform: [1, 0, 0, -1, 0, 800],
  })
  assert.equal(lines[0]?.text, '工作的页面')
})
