import assert from 'node:assert/strict'
import { test } from 'node:test'
import { SearchedText } from '../../../../protocol/searched_text.ts'
import { findInText } from './find_in_text.ts'
import type { PageText } from './page_texts.ts'

/** A bar ends a piece, a stroke a line. */
function pageOf(written: string): PageText {
  let text = ''
  const pieces = written.split('|').map((part) => {
    const piece = { start: text.length, length: part.replace('/', '').length, left: 0, top: 0, width: 0 }
    text += part.replace('/', '\n')
    return piece
  })
  const searched = new SearchedText(text, { isPrinted: true })
  return { text, printed: text, wraps: [], lines: [], searched, pieces }
}

const cases: [page: string, query: string, found: string][] = [
  ['ABab|aB', ' ab ', '0:0-2 0:2-4 1:0-2'],
  ['aaa', 'aa', '0:0-2'],
  ['in New/|York| |new | york', 'new york', '0:3-6+1:0-4 3:0-4+4:0-5'],
  ['查找|网页中的文字', '网页', '1:0-2'],
  ['a (b) c', '(b)', '0:2-5'],
  ['|deﬁned|x', 'fined', '1:2-6'],
  ['an exam-/|ple', 'example', '0:3-8+1:0-3'],
  ['abc', ' ', ''],
]
for (const [page, query, expected] of cases) {
  test(`"${query}" in "${page}"`, () => {
    const found = findInText(pageOf(page), query).map((match) =>
      match.map(({ piece, from, to }) => `${piece}:${from}-${to}`).join('+'),
    )
    assert.equal(found.join(' '), expected)
  })
}
