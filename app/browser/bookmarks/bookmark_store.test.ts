import assert from 'node:assert/strict'
import { test } from 'node:test'
import { testWindow } from '../../../tests/test_window.ts'

const { store } = await import('../../platform/store.ts')
const { nativeCoreService } = await import('../../core_bridge/runtime/native_core_service.ts')
const bookmarks = await import('./bookmarks.ts')

const { browserBookmarkProvider, childrenOf } = bookmarks
const tree = () => store.get(browserBookmarkProvider)
const titles = () =>
  childrenOf(tree(), undefined)
    .map(({ title }) => title)
    .join(' ')
const idOf = (title: string) => tree().nodes.find((node) => node.title === title)?.id ?? ''

/** Only these are left at the top, as pages. */
async function start(...names: readonly string[]): Promise<void> {
  await nativeCoreService.ensureInitialized()
  await bookmarks.refreshBookmarks()
  for (const { id } of childrenOf(tree(), undefined)) await bookmarks.removeNode(id)
  for (const name of names) await bookmarks.addBookmark({ title: name, url: `https://${name}.test/` })
}

test('of commands that overtake each other, each is stored, answered and shown', async () => {
  await start('a', 'b', 'c', 'd')
  const [first, second, third] = await Promise.all([
    bookmarks.placeNode(idOf('d'), idOf('a')),
    bookmarks.renameNode(idOf('b'), 'B'),
    bookmarks.toggleBookmark({ title: 'e', url: ' https://c.test/ ' }),
  ])
  assert.deepEqual([first, second.outcome, third?.outcome], [true, 'success', 'success'])
  assert.equal(titles(), 'd a B')
  assert.equal((await bookmarks.groupBookmarks(idOf('d'), idOf('B'), 'Both')).outcome, 'success')
  assert.equal(titles(), 'a Both')
})

test('what the core refuses changes nothing, and what it can not read takes nothing away', async () => {
  await start('a', 'b')
  const grouped = await bookmarks.groupBookmarks(idOf('a'), 'gone', 'Both')
  assert.equal(grouped.outcome, 'failure')
  assert.equal(await bookmarks.placeNode('gone'), false)
  assert.equal((await bookmarks.renameNode(idOf('a'), '  ')).outcome, 'failure')
  const db = testWindow.core.db()
  db.run('ALTER TABLE bookmark_node RENAME TO elsewhere')
  assert.equal((await bookmarks.removeNode(idOf('a'))).outcome, 'failure')
  assert.deepEqual([tree().phase, titles()], ['loaded', 'a b'])
})
