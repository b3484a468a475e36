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
    'engine/Default/Cache/data.db': 64,
    'temporary/part': 128,
    'support/glassStyle.txt': 256,
    'documents/notes.txt': 512,
  }
  for (const [name, bytes] of Object.entries(sizes)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), Buffer.alloc(bytes))
  }
  symlinkSync(folder, join(folder, 'support/round_again'))
  assert.deepEqual(scanLocalStorage(profile), {
    databases: 1 + 2 + 4,
    favicons: 0,
    screenshots: 32,
    webData: 64,
    temporary: 128,
    logs: 8 + 16,
    other: 256 + 512,
  })
})
