import assert from 'node:assert/strict'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import * as calls from '../../protocol/history.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { testCore } from '../runtime/test_core.ts'

const history = Handle.standing('BrowserHistory')
const minuteMs = 60_000

async function testHistory() {
  const core = testCore()
  await core.open()
  const { call } = core
  return {
    ...core,
    visit: (url: string, title: string, minutesAgo: number) =>
      core.core
        .db()
        .run(
          'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)',
          url,
          title,
          Date.now() - minutesAgo * minuteMs,
        ),
    read: async (offset = 0, limit = 50) =>
      (await call(calls.getBrowserHistory, { history, offset, limit })).map(({ title }) => title),
    find: async (query: string, limit = 50, offset = 0) =>
      (await call(calls.searchHistoryPage, { history, query, offset, limit })).map(({ title }) => title),
    clear: (timeRange: string, categories = ['history']) =>
      call(calls.clearBrowserData, { history, timeRange, categories }),
  }
}

test('the history comes newest first and in pages, and is searched in titles and addresses', async () => {
  const { visit, read, find } = await testHistory()
  visit('https://a.test/wiki', 'Photosynthesis', 30)
  visit('https://b.test/', '学习笔记：光合作用', 10)
  visit('https://c.test/100%25', '100% sure', 20)
  assert.deepEqual(await read(), ['学习笔记：光合作用', '100% sure', 'Photosynthesis'])
  assert.deepEqual(await read(1, 1), ['100% sure'])
  assert.deepEqual(await find('光合'), ['学习笔记：光合作用'])
  // Nobody types blanks between Chinese words.
  assert.deepEqual(await find('光合笔记'), ['学习笔记：光合作用'])
  assert.deepEqual(await find('光合笔记', 50, 1), [])
  assert.deepEqual(await find('WIKI photo'), ['Photosynthesis'])
  visit('https://d.test/', 'Ägypten – Погода в Осло', 40)
  assert.deepEqual(await find('agypten - осло'), ['Ägypten – Погода в Осло'])
  assert.deepEqual(await find('0% '), ['100% sure'])
  assert.deepEqual(await find('test', 1, 2), ['Photosynthesis'])
  await assert.rejects(find('  '), /invalidInput/)
})

test('a range, one visit and all visits of an address on one day are deleted, and nothing else', async () => {
  const { visit, read, clear, call } = await testHistory()
  const day = 24 * 60
  for (const [title, minutesAgo] of [
    ['now', 1],
    ['hours', 5 * 60],
    ['days', 3 * day],
    ['long', 30 * day],
  ] as const) {
    visit(`https://${title}.test/`, title, minutesAgo)
  }
  await assert.rejects(clear('last_year'), /invalidTimeRange/)
  await assert.rejects(clear('all', ['passwords']), /invalidInput/)
  for (const [range, left] of [
    ['last_hour', ['hours', 'days', 'long']],
    ['last_day', ['days', 'long']],
    ['last_week', ['long']],
    ['all', []],
  ] as const) {
    await clear(range)
    assert.deepEqual(await read(), left)
  }

  for (const minutesAgo of [1, 2, 3, 2000]) visit('https://often.test/', `often ${minutesAgo}`, minutesAgo)
  visit('https://other.test/', 'other', 2)
  const untilMs = Date.now() + minuteMs
  const fromMs = untilMs - 100 * minuteMs
  await call(calls.deleteHistoryVisits, { history, url: 'https://often.test/', fromMs, untilMs })
  assert.deepEqual(await read(), ['other', 'often 2000'])
  const [newest] = await call(calls.getBrowserHistory, { history, offset: 0, limit: 1 })
  const entryId = newest?.id ?? ''
  await call(calls.deleteHistoryEntry, { history, entryId })
  assert.deepEqual(await read(), ['often 2000'])
  await assert.rejects(call(calls.deleteHistoryEntry, { history, entryId }), /notFound/)
})

test('no file holds an address that was deleted', async () => {
  const { visit, clear, folder } = await testHistory()
  const holdsSecret = () =>
    readdirSync(folder).some((name) => readFileSync(join(folder, name)).includes('secret'))
  for (let page = 0; page < 200; page++) visit(`https://secret.test/${page}`, 'A secret', 1)
  assert.ok(holdsSecret())
  await clear('last_hour')
  assert.ok(!holdsSecret())
})
