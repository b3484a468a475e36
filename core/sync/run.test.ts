import assert from 'node:assert/strict'
import { test } from 'node:test'
import { insertNode, readTree, removeNode, updateNode } from '../bookmarks/bookmark_tree.ts'
import { readPreference, writePreference } from '../preferences/preferences.ts'
import { MemoryCloud } from './memory_cloud.ts'
import { nextMoment, syncAll, TestDevice } from './test_device.ts'

test('what was changed again and again leaves the cloud, and a new device still learns all that holds', async () => {
  const cloud = new MemoryCloud()
  const [one, two, three] = [new TestDevice(cloud), new TestDevice(cloud), new TestDevice(cloud)]
  const sizeOf = () =>
    cloud.logs.get('bookmarks')?.frames.reduce((sum, { content }) => sum + content.length, 0) ?? 0
  const { id } = insertNode(one.db, { title: 'first', parentId: null })
  const removed = insertNode(one.db, { title: 'removed', parentId: null }).id
  await syncAll([one, two])
  removeNode(one.db, removed)
  let largest = 0
  for (const letter of 'abcdefgh') {
    updateNode(one.db, id, { title: letter.repeat(60_000) })
    await one.sync()
    largest = Math.max(largest, sizeOf())
  }
  assert(sizeOf() < largest)
  await syncAll([two, three])
  for (const { db } of [two, three])
    assert.deepEqual(
      readTree(db).map(({ title }) => title),
      ['h'.repeat(60_000)],
    )
})

test('what was chosen while a clock was set to next year gives way to what is chosen after it', async () => {
  const cloud = new MemoryCloud()
  const [one, two] = [new TestDevice(cloud), new TestDevice(cloud)]
  await syncAll([one, two])
  two.db.run('UPDATE sync_state SET ahead = 365 * 24 * 3600 * 1000000')
  writePreference(two.db, 'themeMode', 'light')
  writePreference(two.db, 'userAgent', 'mobile')
  await syncAll([two, one])
  await nextMoment()
  writePreference(one.db, 'themeMode', 'dark')
  writePreference(two.db, 'userAgent', 'desktop')
  await syncAll([one, two])
  for (const { db } of [one, two])
    assert.deepEqual([readPreference(db, 'themeMode'), readPreference(db, 'userAgent')], ['dark', 'desktop'])
})

test('a category that a newer browser has written waits for an update, and the others go on', async () => {
  const cloud = new MemoryCloud()
  const [one, two] = [new TestDevice(cloud), new TestDevice(cloud)]
  const place = {
    generation: (await cloud.device().pull('bookmarks', undefined)).readUpTo.generation,
    place: 0,
  }
  await cloud.device().push('bookmarks', place, [Buffer.from('{"version":99,"bookmark":[]}')])
  insertNode(one.db, { title: 'waits', parentId: null })
  writePreference(one.db, 'themeMode', 'dark')
  for (const device of [one, two]) await assert.rejects(device.sync(), /upgradeRequired.*bookmarks.*99/)
  assert.equal(readPreference(two.db, 'themeMode'), 'dark')
})
