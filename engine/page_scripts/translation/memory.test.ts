import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Memory } from './memory.ts'

test('texts that differ only in their numbers are translated once, where the numbers stay as they are', () => {
  const memory = new Memory()
  memory.learn('Vor 3 Stunden · <m1>12 Kommentare</m1>', '<m1>12 comments</m1> · 3 hours ago')
  memory.learn('31.12.2026', 'Dec 31, 2026')
  memory.learn('2 von 2', '2 of 2')
  memory.learn('1,5 Millionen', '1.5 million')
  const recalled = {
    'Vor 3 Stunden · <m1>12 Kommentare</m1>': '<m1>12 comments</m1> · 3 hours ago',
    'Vor 12 Stunden · <m1>140 Kommentare</m1>': '<m1>140 comments</m1> · 12 hours ago',
    'Vor 12 Stunden · <m1>1.400 Kommentare</m1>': undefined,
    'Vor 3 Tagen': undefined,
    '30.12.2026': undefined,
    '1 von 2': undefined,
    '2,5 Millionen': undefined,
  }
  const found = Object.keys(recalled).map((text) => [text, memory.recall(text)])
  assert.deepEqual(Object.fromEntries(found), recalled)
})
