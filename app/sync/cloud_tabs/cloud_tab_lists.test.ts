import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'
import type { CloudDevice } from './cloud_tabs.ts'

const { findTabs, previewOf } = await import('./cloud_tab_lists.ts')

const device = (name: string, ...titles: readonly string[]): CloudDevice => ({
  ...{ id: name, name, updatedAtMs: 0 },
  tabs: titles.map((title) => ({
    ...{ tabId: title, title, url: `https://${title}.test/`, isLocked: false, lastActiveAtMs: 0 },
    icon: undefined,
  })),
})
const devices = [device('Desk', 'a1', 'a2', 'a3', 'a4'), device('Laptop', 'b1', 'foo bar'), device('New')]

test('a preview takes turns among the devices', () => {
  assert.deepEqual(
    previewOf(devices).map(({ device, tab }) => `${device.name} ${tab.title}`),
    ['Desk a1', 'Laptop b1', 'Desk a2'],
  )
})

test('every word is looked for in device, title and address', () => {
  const found = (query: string) =>
    findTabs(devices, query).map(({ name, tabs }) => [name, ...tabs.map(({ title }) => title)])
  assert.deepEqual(found('  BAR   Foo '), [['Laptop', 'foo bar']])
  assert.deepEqual(found('laptop'), [['Laptop', 'b1', 'foo bar']])
  assert.deepEqual(found('laptop a1'), [])
  assert.equal(found(' ').length, 2)
})
