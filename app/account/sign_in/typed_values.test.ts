import assert from 'node:assert/strict'
import { test } from 'node:test'
import { codeIn } from './typed_values.ts'

for (const [text, code] of [
  ['012345', '012345'],
  ['12a4', '124'],
  ['1234567', '123456'],
  [' 123 456\n', '123456'],
  ['123-456', '123456'],
  ['１２３４５６', '123456'],
  ['Your code: 482913. It is good for 10 minutes.', '482913'],
] as const) {
  test(`"${text.trim()}" is the code ${code}`, () => {
    assert.equal(codeIn(text), code)
  })
}
