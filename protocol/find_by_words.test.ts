import assert from 'node:assert/strict'
import { test } from 'node:test'
import { findByWords, haveWords } from './find_by_words.ts'

const pages: readonly (readonly [title: string, address: string])[] = [
  ['Café de Zürich', 'https://cafe.test/menu'],
  ['Page 17', 'https://book.test/a'],
  ['Page 117 of 200', 'https://book.test/b'],
  ['秋季课程', 'https://school.test/%E8%AF%BE%E8%A1%A8'],
]

test('a list is searched by words as they are typed, in its own order', () => {
  const cases = {
    '': [0, 1, 2, 3],
    ZURICH: [0],
    'menu  cafe': [0],
    'page 17': [1],
    '17 page': [1, 2],
    课程: [3],
    课表: [3],
    '课表 秋季': [3],
    课程秋季: [3],
    秋季的课程: [3],
    秋季课文: [],
    的的: [],
    'page zurich': [],
  }
  const found = Object.keys(cases).map((words) => [
    words,
    findByWords(pages, words, (page) => page).map((page) => pages.indexOf(page)),
  ])
  assert.deepEqual(Object.fromEntries(found), cases)
  assert.deepEqual(
    pages.map((page) => haveWords(page, ' page  17')),
    [false, true, true, false],
  )
})
