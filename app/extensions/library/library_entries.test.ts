import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'
import type { ExtensionCatalogRecord, ExtensionRecoveryRecord } from '../../../protocol/extensions.ts'

const { devicesWithSome, libraryEntries, librarySections, missingHere, passesFilter } = await import(
  './library_entries.ts'
)

const id = (letter: string) => letter.repeat(32)
const chrome = (letter: string) => `https://chromewebstore.google.com/detail/extension/${id(letter)}`
const record = (letter: string, change: Partial<ExtensionCatalogRecord> = {}): ExtensionCatalogRecord => ({
  ...{ id: id(letter), name: letter, sourceUrl: chrome(letter), enabled: true, privateBrowsing: false },
  ...{ installed: true, grantedPermissions: [], ...change },
})
const failed: ExtensionRecoveryRecord = { id: id('d'), state: 'failed', reason: 'permissionRequired' }
const library = {
  deviceId: 'here',
  catalog: [
    record('a'),
    record('b'),
    record('c'),
    record('d'),
    record('e', { installed: false }),
    record('f', { sourceUrl: 'https://addons.mozilla.org/en-US/firefox/addon/ads/' }),
    record('g', { sourceUrl: undefined }),
    record('h', { sourceUrl: undefined, name: ' B' }),
    record('i'),
  ],
  devices: [
    { deviceId: 'here', installed: [id('a')], previouslyInstalled: [id('i')], about: [] },
    { deviceId: 'desk', installed: [id('b'), id('g'), id('h')], previouslyInstalled: [], about: [] },
  ],
  recovery: [failed, { ...failed, id: id('e') }],
  installedIds: new Set([id('a')]),
}

test('each extension of the account stands where it says what can be done with it here', () => {
  const entries = libraryEntries(library)
  const letters = (list: readonly (typeof entries)[number][]) =>
    list.map((entry) => entry.record.id[0]).join('')
  const { onDevices, ...sections } = librarySections(entries)
  assert.deepEqual(
    Object.fromEntries(Object.entries(sections).map(([name, list]) => [name, letters(list)])),
    {
      pending: 'd',
      available: 'cei',
      installed: 'a',
      others: 'fg',
    },
  )
  assert.deepEqual(
    [...onDevices].map(([device, list]) => [device, letters(list)]),
    [['desk', 'b']],
  )
  assert.equal(letters(entries.filter((entry) => passesFilter(entry, 'history'))), 'ei')
})

test('a device fetches what others have, and nothing that was tried or removed', () => {
  assert.deepEqual(
    missingHere(library).map(({ record }) => record.id[0]),
    ['b', 'c'],
  )
})

test('this device counts by what is on it, before and after it has told the account', () => {
  const [here, desk] = library.devices
  const cases = [
    [{}, 2],
    [{ devices: [desk] }, 2],
    [{ devices: [here, desk], installedIds: new Set<string>() }, 1],
  ] as const
  for (const [change, count] of cases)
    assert.equal(devicesWithSome({ ...library, ...(change as Partial<typeof library>) }), count)
})
