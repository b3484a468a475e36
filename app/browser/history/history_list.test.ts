import assert from 'node:assert/strict'
import { test } from 'node:test'
import { testWindow } from '../../../tests/test_window.ts'

const { store } = await import('../../platform/store.ts')
const { nativeCoreService } = await import('../../core_bridge/runtime/native_core_service.ts')
const { deleteVisits, HistoryList, refreshHistory } = await import('./history_list.ts')
const { groupHistoryByDay } = await import('./history_days.ts')

const sql = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
const visit = (name: string, minutesAgo: number) =>
  testWindow.core.db().run(sql, `https://${name}.test/`, name, Date.now() - minutesAgo * 60_000)

/** Resolves with the list's state once it is as wanted. */
async function until(list: InstanceType<typeof HistoryList>, isWanted: () => boolean): Promise<void> {
  while (!isWanted()) {
    await new Promise<void>((resolve) => {
      const stop = store.sub(list.provider, () => {
        stop()
        resolve()
      })
    })
  }
}

test('a list keeps its search and its length when the history changes, and a deleted row takes all its visits along', async (t) => {
  await nativeCoreService.ensureInitialized()
  for (let number = 0; number < 120; number++) visit(number % 2 ? 'odd' : 'even', number / 10)
  const list = new HistoryList()
  const stop = store.sub(list.provider, () => {})
  await until(list, () => list.state.phase === 'loaded')
  assert.deepEqual([list.state.entries.length, list.state.hasMore], [50, true])
  await list.loadMore()
  await list.loadMore()
  assert.deepEqual([list.state.entries.length, list.state.hasMore], [120, false])

  await list.search(' odd ')
  assert.deepEqual([list.state.entries.length, list.state.query], [50, 'odd'])
  await list.loadMore()
  visit('odd', 0)
  refreshHistory()
  await until(list, () => list.state.entries.length === 60 && list.state.hasMore)
  assert.equal(list.state.query, 'odd')

  // A page has come, and the list is read again while the answer is still on its way.
  const idle = (run: () => void) => {
    void list.search('even')
    run()
  }
  t.mock.method(globalThis, 'requestIdleCallback', idle, { times: 1 })
  refreshHistory()
  await until(list, () => list.state.query === 'even')

  await list.search('')
  const rows = () => groupHistoryByDay(list.state.entries).flatMap(({ groups }) => groups)
  for (const row of rows()) if (row.newest.title === 'odd') await deleteVisits(row)
  await until(list, () => rows().every(({ newest }) => newest.title === 'even'))
  const left = testWindow.core.db().all("SELECT id FROM visit WHERE title = 'odd'")
  assert.equal(left.length, 0)
  stop()
})

test('no row moves while a pointer holds the list: a deleted one goes, and visits that came meanwhile wait', async () => {
  testWindow.core.db().run('DELETE FROM visit')
  for (let number = 1; number <= 60; number++) visit(`page${number}`, number)
  const list = new HistoryList()
  const stop = store.sub(list.provider, () => {})
  const titles = () => list.state.entries.map(({ title }) => title)
  const pages = (from: number, to: number) =>
    Array.from({ length: to - from + 1 }, (_, at) => `page${from + at}`)
  await until(list, () => list.state.phase === 'loaded')
  list.hold()
  visit('new', 0)
  const second = groupHistoryByDay(list.state.entries).flatMap(({ groups }) => groups)[1]
  await deleteVisits(second ?? assert.fail('no second row'))
  await until(list, () => !titles().includes('page2'))
  assert.deepEqual([titles(), list.state.hasMore], [['page1', ...pages(3, 51)], true])
  await list.loadMore()
  assert.deepEqual(titles(), ['page1', ...pages(3, 60)])
  list.release()
  await until(list, () => titles()[0] === 'new')
  stop()

  // Whoever comes back to the list sees what came meanwhile, wherever their pointer rests.
  visit('newest', -1)
  refreshHistory()
  const stopAgain = store.sub(list.provider, () => {})
  list.hold()
  await until(list, () => titles()[0] === 'newest')
  stopAgain()
})

test('a search that fails says so in place of rows that answer another one, and is tried again', async () => {
  const list = new HistoryList()
  await list.search('')
  assert.equal(list.state.phase, 'loaded')
  testWindow.core.db().run('ALTER TABLE visit RENAME TO elsewhere')
  await list.search('')
  assert.equal(list.state.phase, 'loaded')
  await list.search('even')
  assert.deepEqual([list.state.phase, list.state.entries.length], ['failed', 0])
  // Whoever comes back to the list later has it.
  testWindow.core.db().run('ALTER TABLE elsewhere RENAME TO visit')
  const stop = store.sub(list.provider, () => {})
  await until(list, () => list.state.phase === 'loaded')
  stop()
})
