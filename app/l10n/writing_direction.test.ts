import assert from 'node:assert/strict'
import { test } from 'node:test'
import { turnedLines, withoutTurns } from './writing_direction.ts'

test('a stranger’s text neither turns the words around it nor reads otherwise than it runs', () => {
  assert.equal(withoutTurns('report \u202efdp.exe\u2066'), 'report fdp.exe')
  assert.deepEqual(turnedLines('a\n\u202eb\u202c\r\nc\nd\u2067'), [2, 4])
  assert.deepEqual(turnedLines('שלום\nمرحبا\u200f'), [])
})
