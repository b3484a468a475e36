import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MemoryCloud } from '../../sync/memory_cloud.ts'
import { syncAll, TestDevice } from '../../sync/test_device.ts'

function install({ db }: TestDevice, id: string): void {
  db.run(
    `INSERT INTO extension (id, version, key, folder, manifest, name, description, icon, enabled, private_browsing,
      permissions, origins) VALUES (?, '1', '', '', '{}', '', 'Keeps them', x'', 1, 0, '[]', '[]')`,
    id,
  )
  db.run(
    `INSERT INTO extension_catalog (engine, id, name, enabled, private_browsing, installed, granted_permissions)
      VALUES ('crx', ?, ?, 1, 0, 1, '[]')`,
    ...[id, `The ${id}`],
  )
}

test('what a person wants of an extension is wanted everywhere, and each device tells what it has and had', async () => {
  const cloud = new MemoryCloud()
  const [one, two] = [new TestDevice(cloud), new TestDevice(cloud)]
  install(one, 'notes')
  await syncAll([one, two])
  const wanted = 'SELECT id, name, enabled, installed FROM extension_catalog'
  assert.deepEqual(
    { ...(two.db.get(wanted) as object) },
    { id: 'notes', name: 'The notes', enabled: 1, installed: 1 },
  )

  install(one, 'blocker')
  two.db.run('UPDATE extension_catalog SET enabled = 0')
  one.db.run("DELETE FROM extension WHERE id = 'notes'")
  await syncAll([one, two])
  assert.equal(one.db.get<{ enabled: number }>(`${wanted} WHERE id = 'notes'`)?.enabled, 0)
  const devices = two.db
    .all('SELECT installed, had, about FROM extension_device')
    .map((row) => ({ ...(row as object) }))
  assert.deepEqual(devices, [
    {
      installed: '["blocker"]',
      had: '["notes"]',
      about: '[{"id":"blocker","version":"1","description":"Keeps them"}]',
    },
  ])
})
