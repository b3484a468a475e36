import assert from 'node:assert/strict'
import { mkdtempDisposableSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { MemoryCloud } from '../sync/memory_cloud.ts'
import { nextMoment, syncAll, TestDevice } from '../sync/test_device.ts'
import { readPreference, writePreference } from './preferences.ts'
import { ReaderRecord } from './reader_record.ts'
import { restoreHere } from './setting_files.ts'
import { changeSiteSettings, readSiteSettings } from './site_settings.ts'

function twoDevices() {
  const cloud = new MemoryCloud()
  return [new TestDevice(cloud), new TestDevice(cloud)] as const
}

test('settings travel one by one; the layout, sync itself and pictures of this computer stay', async () => {
  const [one, two] = twoDevices()
  writePreference(one.db, 'themeMode', 'dark')
  writePreference(one.db, 'layoutMode', 'force_mobile')
  writePreference(
    one.db,
    'startPage',
    JSON.stringify({ wallpaper: 'rose', imagePath: '/one.png', useCustomImage: true }),
  )
  changeSiteSettings(one.db, 'https://a.test', {
    union: 'BrowserSiteSettingsChange',
    tag: 'camera',
    permission: 'allow',
  })
  await nextMoment()
  writePreference(two.db, 'userAgent', 'desktop')
  writePreference(
    two.db,
    'startPage',
    JSON.stringify({ wallpaper: 'dusk', imagePath: '/two.png', useCustomImage: false }),
  )
  changeSiteSettings(two.db, 'https://a.test', {
    union: 'BrowserSiteSettingsChange',
    tag: 'location',
    permission: 'block',
  })
  await syncAll([one, two])
  for (const { db } of [one, two]) {
    assert.deepEqual([readPreference(db, 'themeMode'), readPreference(db, 'userAgent')], ['dark', 'desktop'])
    const { camera, location } = readSiteSettings(db, 'https://a.test')
    assert.deepEqual([camera, location], ['allow', 'block'])
  }
  assert.equal(readPreference(two.db, 'layoutMode'), undefined)
  const pages = [one, two].map(({ db }) => JSON.parse(readPreference(db, 'startPage') as string))
  assert.deepEqual(
    pages.map(({ wallpaper, imagePath }) => [wallpaper, imagePath]),
    [
      ['dusk', '/one.png'],
      ['dusk', '/two.png'],
    ],
  )
})

test('a picture of one device gives the others no background, and theirs don’t take its place', async () => {
  const [one, two] = twoDevices()
  const write = ({ db }: TestDevice, page: object) => writePreference(db, 'startPage', JSON.stringify(page))
  const read = ({ db }: TestDevice) => JSON.parse(readPreference(db, 'startPage') as string)
  const plain = { hidden: [], backgroundEnabled: false, wallpaper: 'dawn', useCustomImage: false }
  write(two, plain)
  await syncAll([two, one])
  const own = { ...plain, backgroundEnabled: true, useCustomImage: true, imagePath: '/one.png' }
  write(one, own)
  await syncAll([one, two])
  assert.deepEqual(read(two), plain)
  write(two, { ...plain, hidden: ['privacy'] })
  await syncAll([two, one])
  assert.deepEqual(read(one), { ...own, hidden: ['privacy'] })
})

test('settings restored on one device stay as they are on the others, and in the cloud', async (t) => {
  const [one, two] = twoDevices()
  const { path, remove } = mkdtempDisposableSync(join(tmpdir(), 'vexlan-'))
  t.after(remove)
  one.supportFolder = path
  const choose = (language: string, theme: string) => {
    writeFileSync(join(path, 'app_locale_preference.txt'), language)
    writePreference(one.db, 'themeMode', theme)
  }
  const read = ({ db }: TestDevice) => [
    db.get<{ text: string }>('SELECT text FROM setting_file')?.text,
    readPreference(db, 'themeMode'),
    readPreference(db, 'userAgent'),
  ]
  choose('zh', 'dark')
  await syncAll([one, two])

  writePreference(one.db, 'userAgent', 'desktop')
  // Nobody has heard of these either.
  choose('en', 'light')
  const end = restoreHere(one.db, one)
  choose('system', 'system')
  writePreference(one.db, 'userAgent', 'mobile')
  end()
  // As if the cloud had been written anew meanwhile.
  one.db.run('DELETE FROM sync_place')
  const later = new TestDevice(one.cloud)
  await syncAll([one, two, later])
  assert.deepEqual(read(one), ['system', 'system', 'mobile'])
  for (const device of [two, later]) assert.deepEqual(read(device), ['zh', 'dark', undefined])

  await nextMoment()
  choose('en', 'light')
  writePreference(two.db, 'userAgent', 'compatible')
  await syncAll([one, two])
  for (const device of [one, two]) assert.deepEqual(read(device), ['en', 'light', 'compatible'])
})

test('articles read on two devices are on both, also when the window writes before it has heard', async () => {
  const [one, two] = twoDevices()
  const [first, second] = [one, two].map(({ db }) => new ReaderRecord(() => db)) as [
    ReaderRecord,
    ReaderRecord,
  ]
  const place = { offset: 1, quote: 'There' }
  first.write(JSON.stringify({ fontSize: 24, positions: { 'https://a.test/': place }, bookmarks: {} }))
  second.write(JSON.stringify({ positions: {}, bookmarks: { 'https://b.test/': [place] } }))
  await syncAll([one, two])
  second.write(
    JSON.stringify({ positions: { 'https://c.test/': place }, bookmarks: { 'https://b.test/': [place] } }),
  )
  await syncAll([one, two])
  const expected = {
    positions: { 'https://a.test/': place, 'https://c.test/': place },
    bookmarks: { 'https://b.test/': [place] },
  }
  for (const reader of [first, second]) {
    const { positions, bookmarks } = JSON.parse(reader.read() ?? '')
    assert.deepEqual({ positions, bookmarks }, expected)
  }
})
