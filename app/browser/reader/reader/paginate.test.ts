import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type BlockLines, paginateReaderDocument, readerPageOfOffset } from './paginate.ts'
import { DocumentWriter, type ReaderBlockKind } from './reader_document.ts'

/** Ten characters to a line, lines of 10 pixels, and gaps of as much. */
const lineHeight = 10
const measures = { width: 100, height: 50, fontSize: lineHeight / 0.55 }

function linesOf(text: string): BlockLines {
  let end = 0
  return {
    take(height) {
      const lines = Math.min(Math.floor(height / lineHeight), Math.ceil((text.length - end) / 10))
      end = Math.min(end + lines * 10, text.length)
      return { end, height: lines * lineHeight }
    },
  }
}

function pagesOf(blocks: readonly [kind: ReaderBlockKind, lines: number][], height = measures.height) {
  const writer = new DocumentWriter()
  for (const [kind, lines] of blocks) {
    const image = kind === 'image' ? { imageUrl: 'https://a.example/', aspectRatio: 100 / (lines * 10) } : {}
    writer.add(kind, [{ text: 'x'.repeat(lines * 10) }], image)
  }
  const document = writer.finish({} as never)
  const pages = paginateReaderDocument(document, { ...measures, height }, (index) =>
    linesOf(document.blocks[index]?.text ?? ''),
  )
  return [...pages]
}

const cases: [name: string, blocks: [ReaderBlockKind, number][], pages: string[]][] = [
  [
    'a paragraph that is too long goes on after its last line, and has its gap only at its end',
    [
      ['paragraph', 7],
      ['paragraph', 1],
    ],
    ['0-50 50+0', '50-70 20+10, 0-10 10+10'],
  ],
  [
    'a gap is no larger than what is left',
    [
      ['paragraph', 5],
      ['paragraph', 1],
    ],
    ['0-50 50+0', '0-10 10+10'],
  ],
  [
    'a heading stands on the page of its text',
    [
      ['paragraph', 3],
      ['heading', 1],
      ['paragraph', 2],
    ],
    ['0-30 30+10', '0-10 10+10, 0-20 20+10'],
  ],
  [
    'an image is no higher than most of a page, and begins a new one when it does not fit',
    [
      ['paragraph', 2],
      ['image', 9],
    ],
    ['0-20 20+10', '0-90 32.5+10'],
  ],
]
for (const [name, blocks, expected] of cases) {
  test(name, () => {
    const pages = pagesOf(blocks).map((page) =>
      page.map(({ start, end, height, gapAfter }) => `${start}-${end} ${height}+${+gapAfter.toFixed(3)}`),
    )
    assert.deepEqual(
      pages.map((page) => page.join(', ')),
      expected,
    )
  })
}

test('a page that holds no line is refused', () => {
  assert.throws(() => pagesOf([['paragraph', 1]], 9), /cannot fit one line of text/)
})

test('a place in the text is on the last page that begins before it', () => {
  const pages = pagesOf([['paragraph', 12]])
  assert.deepEqual(
    [0, 49, 50, 99, 100, 500].map((offset) => readerPageOfOffset(pages, offset)),
    [0, 0, 1, 1, 2, 2],
  )
  assert.equal(readerPageOfOffset([], 3), 0)
})
