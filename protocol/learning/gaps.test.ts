import assert from 'node:assert/strict'
import { test } from 'node:test'
import { gapFor, withChosenWords } from './gaps.ts'

test('a chosen word takes the place of its number and hint', () => {
  const english = `The ${gapFor(1, 'which (one)?', 'en')} one ${gapFor(2, '', 'en')}.`
  assert.equal(english, 'The (1: which one?) one (2).')
  assert.equal(withChosenWords(english, ['$1', undefined]), 'The ($1) one (2).')
  const chinese = `按${gapFor(1, '', 'zh-CN')}折算，得到${gapFor(2, '大于零', 'zh-CN')}。`
  assert.equal(withChosenWords(chinese, [undefined, '净现值']), '按【1】折算，得到【净现值】。')
})
