import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MemoryCloud } from '../sync/memory_cloud.ts'
import { syncAll, TestDevice } from '../sync/test_device.ts'
import { readOtherDeviceTabs } from './shared_tabs.ts'
import { forgetToldTabs } from './told_tabs.ts'

function openTab({ db }: TestDevice, url: string, type = 'normal'): number {
  const window = db.run("INSERT INTO browser_window (type, name) VALUES (?, '')", type).lastInsertRowid
  const tab = db.run(
    'INSERT INTO tab (window_id, position, created_at_ms, last_active_at_ms, history_index) VALUES (?, 0, 0, ?, 0)',
    ...[window, url.length],
  ).lastInsertRowid
  db.run(
    "INSERT INTO navigation_entry (tab_id, history_index, url, title, visited_at_ms) VALUES (?, 0, ?, 'A title', 0)",
    ...[tab, url],
  )
  return tab
}

test("each device sees the others' tabs as they were at their last run, and none of an assistant or our own pages", async () => {
  const cloud = new MemoryCloud()
  const [one, two] = [new TestDevice(cloud), new TestDevice(cloud)]
  const closed = openTab(one, 'https://a.test/page')
  openTab(one, 'vexlan://home')
  openTab(one, 'vexlan://bookmarks')
  openTab(one, 'file:///home/ann/letter.html')
  openTab(one, 'https://assistant.test/', 'agent')
  const read = ({ db }: TestDevice) =>
    readOtherDeviceTabs(db).map(({ tabs }) => tabs.map(({ url, title }) => [url, title]))
  await syncAll([one, two])
  assert.deepEqual([read(one), read(two)], [[], [[['https://a.test/page', 'A title']]]])

  one.db.run('DELETE FROM tab WHERE id = ?', closed)
  openTab(one, 'https://b.test/')
  await syncAll([one, two])
  assert.deepEqual(read(two), [[['https://b.test/', 'A title']]])

  one.db.run('DELETE FROM tab')
  forgetToldTabs(one.db)
  await syncAll([one, two])
  assert.deepEqual(read(two), [[]])
  const { frames = [] } = cloud.logs.get('tabs') ?? {}
  assert.doesNotMatch(frames.map(({ content }) => Buffer.from(content).toString()).join(), /b\.test/)

  two.account = '8'
  two.cloud = new MemoryCloud()
  await two.sync()
  assert.deepEqual(read(two), [])
})
