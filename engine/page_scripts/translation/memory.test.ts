import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Memory } from './memory.ts'

test('texts that differ only in their numbers share a translation where its words fit all of them', () => {
  const memory = new Memory()
  memory.learn('Vor 4 Stunden · <m1>12 Kommentare</m1>', '<m1>12 comments</m1> · 4 hours ago')
  memory.learn('31.12.2026', 'Dec 31, 2026')
  memory.learn('2 von 2', '2 of 2')
  memory.learn('1,5 Millionen', '1.5 million')
  memory.learn('1条评论', '1 comment')
  memory.learn('第1名选手', '1st place')
  memory.learn('第4名选手', '4th place')
  memory.learn('5分钟视频', 'A 5-minute video')
  memory.learn('9 Uhr', '9 AM')
  const recalled = {
    'Vor 4 Stunden · <m1>12 Kommentare</m1>': '<m1>12 comments</m1> · 4 hours ago',
    'Vor 12 Stunden · <m1>140 Kommentare</m1>': '<m1>140 comments</m1> · 12 hours ago',
    'Vor 12 Stunden · <m1>1.400 Kommentare</m1>': undefined,
    'Vor 4 Tagen': undefined,
    '30.12.2026': undefined,
    '1 von 2': undefined,
    '2,5 Millionen': undefined,
    '25条评论': undefined,
    第2名选手: undefined,
    第21名选手: undefined,
    第14名选手: '14th place',
    '8分钟视频': undefined,
    '15分钟视频': 'A 15-minute video',
    '15 Uhr': undefined,
  }
  const found = Object.keys(recalled).map((text) => [text, memory.recall(text)])
  assert.deepEqual(Object.fromEntries(found), recalled)
})
