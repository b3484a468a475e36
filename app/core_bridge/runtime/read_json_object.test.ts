import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readJsonObject } from './read_json_object.ts'

test('an answer in JSON must be an object', () => {
  assert.deepEqual(readJsonObject('{"a":[1]}'), { a: [1] })
  for (const text of ['[1]', 'null', '"a"'])
    assert.throws(() => readJsonObject(text), { name: 'FormatError' })
})
