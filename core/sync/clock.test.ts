import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readPreference, writePreference } from '../preferences/preferences.ts'
import { MemoryCloud } from './memory_cloud.ts'
import { nextMoment, syncAll, TestDevice } from './test_device.ts'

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
