import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readDeviceText } from './device_text.ts'

test('a device is described in short plain texts or not at all', () => {
  const facts = {
    model: ' X1 ',
    long: '安'.repeat(43),
    fits: '安'.repeat(42),
    blank: ' ',
    tab: 'a\tb',
    c1: 'a\u0085',
  }
  const read = Object.keys(facts).filter((name) => readDeviceText(facts, name) !== undefined)
  assert.deepEqual(read, ['model', 'fits'])
  assert.equal(readDeviceText(facts, 'model'), ' X1 ')
})
