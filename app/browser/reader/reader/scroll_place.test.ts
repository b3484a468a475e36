import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ReaderLayout } from './lay_out_article.ts'
import { DocumentWriter } from './reader_document.ts'
import { heightAbove, offsetAt } from './scroll_place.ts'

test('the words at the top of a column are found again at the same height', () => {
  const writer = new DocumentWriter()
  for (const length of [100, 60]) writer.add('paragraph', [{ text: 'x'.repeat(length) }])
  const [first, second] = writer.finish({} as never).blocks
  const pages = [
    [{ block: first, start: 0, end: 80, height: 64, gapAfter: 0 }],
    [
      { block: first, start: 80, end: 100, height: 20, gapAfter: 10 },
      { block: second, start: 0, end: 60, height: 30, gapAfter: 4 },
    ],
  ]
  const layout = {
    pages,
    format: { height: 64, textScale: 1, look: { fontSize: 10, lineHeight: 1 } },
  } as unknown as ReaderLayout
  const places: [height: number, offset: number][] = [
    [0, 0],
    [30, 37],
    [100, 80],
    [110, 90],
    [130, 101],
    [150, 141],
  ]
  for (const [height, offset] of places) {
    assert.deepEqual([offsetAt(layout, height), heightAbove(layout, offset)], [offset, height])
  }
})
