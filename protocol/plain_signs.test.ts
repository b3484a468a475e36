import assert from 'node:assert/strict'
import { test } from 'node:test'
import { plainSigns } from './plain_signs.ts'

test('a radical that a document has in the place of a word becomes the word that people write', () => {
  assert.equal(plainSigns('⽤⼾⻓⼤⻘a'), '用户长大青a')
})
