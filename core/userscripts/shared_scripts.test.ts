import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MemoryCloud } from '../sync/memory_cloud.ts'
import { syncAll, TestDevice } from '../sync/test_device.ts'

test('a script that two devices know by two ids is one, and once it is removed no device brings it back', async () => {
  const cloud = new MemoryCloud()
  const [one, two, later] = [new TestDevice(cloud), new TestDevice(cloud), new TestDevice(cloud)]
  const install = "INSERT INTO user_script (id, identity, enabled, source) VALUES (?, 'same', 1, ?)"
  one.db.run(install, 'a', 'one')
  two.db.run(install, 'b', 'two')
  await syncAll([one, two])
  const read = ({ db }: TestDevice) =>
    db.all<{ id: string }>('SELECT id FROM user_script').map(({ id }) => id)
  assert.deepEqual([read(one), read(two)], [['b'], ['b']])
  two.db.run("DELETE FROM user_script WHERE id = 'b'")
  await syncAll([two, one, later])
  assert.deepEqual([read(one), read(two), read(later)], [[], [], []])
})
