import assert from 'node:assert/strict'
import { test } from 'node:test'
import { insertNode, readTree, removeNode, updateNode } from '../bookmarks/bookmark_tree.ts'
import { MemoryCloud } from './memory_cloud.ts'
import { syncAll, TestDevice } from './test_device.ts'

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
