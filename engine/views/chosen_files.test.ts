import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { ChosenFiles } from './chosen_files.ts'
import type { LiveView } from './live_view.ts'

const folder = mkdtempSync(join(tmpdir(), 'vexlan-chosen-'))
after(() => rmSync(folder, { recursive: true }))
const file = join(folder, 'photo.jpg')
writeFileSync(file, 'picture')
const { size, mtimeMs } = statSync(file)
const photo = { size, lastModified: Math.trunc(mtimeMs) }

/** Whose process says that the file in question is this one. */
const pageWith = ({ incognito = false } = {}) =>
  ({
    settings: { current: { incognito } },
    worlds: {
      askForElements: async () => ({ session: { send: async () => ({ path: file }) }, objectIds: ['1'] }),
    },
  }) as unknown as LiveView
const frameOf = (origin: string) => ({ frameId: 'main', isMainFrame: true, url: `${origin}/`, origin })
const shop = frameOf('https://shop.example')

test('a site gets back only files that it has had, also from the next start on', async () => {
  const keyFile = join(folder, 'support', 'key')
  const files = new ChosenFiles(keyFile)
  const [place = ''] = await files.note(pageWith(), [photo], shop)
  const next = new ChosenFiles(keyFile)
  const given = (place: string, origin = shop.origin) => next.give(pageWith(), [place], frameOf(origin))
  assert.deepEqual(await given(place), [place])
  assert.deepEqual(await given(place, 'https://other.example'), [])
  assert.deepEqual(await given(place.replace('photo.jpg', 'support/key')), [])
  assert.deepEqual(await given(file), [])
  assert.deepEqual(await next.give(pageWith({ incognito: true }), [place], shop), [])
})

test('a place is noted only for a page that knows the file', async () => {
  const files = new ChosenFiles(join(folder, 'key'))
  const noted = (told: typeof photo, frame = shop) => files.note(pageWith(), [told], frame)
  assert.equal((await noted(photo)).length, 1)
  assert.deepEqual(await noted({ ...photo, size: size + 1 }), [])
  assert.deepEqual(await noted({ ...photo, lastModified: photo.lastModified - 1000 }), [])
  assert.deepEqual(await noted(photo, frameOf('null')), [])
  assert.deepEqual(await files.note(pageWith(), [], shop), [])
})
