import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { test } from 'node:test'
import { scanLocalStorage } from './local_storage.ts'
import { openProfile } from './profile.ts'

test('every file of the profile counts once, by its folder or as a database', (context) => {
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-storage-'))
  context.after(() => rmSync(folder, { recursive: true }))
  const profile = openProfile(folder)
  const sizes = {
    'support/vexlan.sqlite': 1,
    'support/vexlan.sqlite-wal': 2,
    'temporary/download.db': 4,
    'support/logs/events/events.jsonl': 8,
    'support/logs/old.db': 16,
    'support/hero_snapshots_v1/a/b.png': 32,
    'engine/Default/History.db': 64,
    'engine/Default/Cache/Cache_Data/0123456789abcdef_0': 1024,
    'engine/Default/Cache/Cache_Data/index': 2048,
    'engine/Default/Storage/ext/a/b/Code Cache/js/0123456789abcdef_0': 4096,
    'engine/Default/GPUCache/data_1': 8192,
    'documents/Cache/letter': 16384,
    'temporary/part': 128,
    'support/glassStyle.txt': 256,
    'documents/notes.txt': 512,
  }
  for (const [name, bytes] of Object.entries(sizes)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), Buffer.alloc(bytes))
  }
  symlinkSync(folder, join(folder, 'support/round_again'))
  const { usage, engineCaches } = scanLocalStorage(profile)
  assert.equal(engineCaches, 1024 + 4096)
  assert.deepEqual(usage, {
    databases: 1 + 2 + 4,
    favicons: 0,
    screenshots: 32,
    webData: 64 + 1024 + 2048 + 4096 + 8192,
    temporary: 128,
    logs: 8 + 16,
    other: 256 + 512 + 16384,
  })
})
