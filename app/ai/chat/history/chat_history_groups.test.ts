import assert from 'node:assert/strict'
import { test } from 'node:test'
import { firstChats, groupConversationHistory } from './chat_history_groups.ts'

test('chats stand by day, then by month, the latest first', () => {
  const now = new Date(2026, 4, 20, 12)
  const thread = (title: string, ...date: [number, number, number, number?]) =>
    ({ threadId: title, title, updatedAtMs: new Date(...date).getTime() }) as never
  const threads = [
    thread('April', 2026, 3, 2),
    thread('A week', 2026, 4, 13),
    thread('Midnight', 2026, 4, 19, 23),
    thread('Noon', 2026, 4, 20, 11),
    thread('Tomorrow', 2026, 4, 21),
    thread('Six days', 2026, 4, 14),
    thread('April too', 2026, 3, 20),
    thread('March', 2026, 2, 31),
  ]
  const groups = (query?: string) =>
    groupConversationHistory(threads, now, query).map(({ period, monthStart, entries }) => [
      period === 'earlier' ? monthStart.getMonth() : period,
      ...entries.map(({ title }) => title),
    ])
  assert.deepEqual(groups(), [
    ['today', 'Tomorrow', 'Noon'],
    ['yesterday', 'Midnight'],
    ['week', 'Six days'],
    ['month', 'A week'],
    [3, 'April too', 'April'],
    [2, 'March'],
  ])
  assert.deepEqual(groups(' aPRIL '), [[3, 'April too', 'April']])
  assert.deepEqual(groups('  ').length, 6)
  const first = firstChats(groupConversationHistory(threads, now), 3)
  assert.deepEqual(
    first.map(({ entries }) => entries.length),
    [2, 1],
  )
})
