import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { SupportFiles } from './support_files.ts'

/** In a data folder that does not exist yet. */
function newFolder(): string {
  return join(mkdtempSync(join(tmpdir(), 'support-')), 'vexlan', 'support')
}

test('of overlapping writes the newest stays, and no reader meets a part', async () => {
  const folder = newFolder()
  const files = new SupportFiles(folder)
  const texts = Array.from({ length: 20 }, (_, index) => String(index).repeat(20_000 - index * 900))
  const reads = texts.map((text) => {
    void files.write('a.txt', text)
    return files.read('a.txt')
  })
  assert.deepEqual(await Promise.all(reads), texts)
  assert.deepEqual(readdirSync(folder), ['a.txt'])
})

test('what is missing or no text reads as nothing', async () => {
  const folder = newFolder()
  const files = new SupportFiles(folder)
  assert.equal(await files.read('a.txt'), undefined)
  await files.write('a.txt', 'x')
  writeFileSync(join(folder, 'a.txt'), Uint8Array.of(0xff, 0xfe, 0x00))
  assert.equal(await files.read('a.txt'), undefined)
})

test('a name never leads out of the folder', async () => {
  const files = new SupportFiles(newFolder())
  for (const name of ['../a.txt', 'a/b.txt', 'vexlan.sqlite', '']) {
    await assert.rejects(files.read(name))
    assert.throws(() => files.write(name, ''))
  }
})
