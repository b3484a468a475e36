import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ExtensionMenuItem } from '../../../protocol/extension_menus.ts'
import '../../../tests/test_window.ts'

const { menuItemsFor } = await import('./menu_items.ts')

const item = (id: string, more: Partial<ExtensionMenuItem> = {}): ExtensionMenuItem => ({
  id,
  title: id,
  type: 'normal',
  contexts: ['page'],
  isChecked: false,
  isEnabled: true,
  isVisible: true,
  documentUrlPatterns: [],
  targetUrlPatterns: [],
  ...more,
})
const line = (id: string) => item(id, { type: 'separator' })
const onPage = { contexts: new Set(['page']), pageUrl: 'https://a.test/x' }
const onLink = {
  ...onPage,
  contexts: new Set(['link', 'selection']),
  linkUrl: 'https://b.test/',
  selectionText: 'you',
}

const cases: [name: string, items: ExtensionMenuItem[], context: typeof onPage, expected: string[]][] = [
  ['an item for pages is none for links', [item('a', { contexts: [] })], onLink, []],
  [
    'what is below another one carries its title',
    [item('a'), item('b', { parentId: 'a' })],
    onPage,
    ['a › b'],
  ],
  ['the selected text', [item('Find %s', { contexts: ['selection'] })], onLink, ['Find you']],
  [
    'lines stand only between two',
    [line('1'), item('a'), line('2'), line('3'), item('b'), line('4')],
    onPage,
    ['a', '—', 'b'],
  ],
  [
    'hidden and disabled ones',
    [item('a', { isVisible: false }), item('b', { isEnabled: false })],
    onPage,
    [],
  ],
  ['other sites', [item('a', { documentUrlPatterns: ['*://*.b.test/*'] })], onPage, []],
  [
    'the address of the link',
    [item('a', { contexts: ['all'], targetUrlPatterns: ['*://*.b.test/*'] })],
    onLink,
    ['a'],
  ],
  [
    'a button is no part of the page',
    [item('a', { contexts: ['all'] })],
    { ...onPage, contexts: new Set(['action']) },
    [],
  ],
]

for (const [name, items, context, expected] of cases)
  test(`entries of extensions: ${name}`, () => {
    assert.deepEqual(
      menuItemsFor(items, context).map((shown) => shown?.label ?? '—'),
      expected,
    )
  })
