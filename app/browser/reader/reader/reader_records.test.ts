import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../../tests/test_window.ts'

const { nativeCoreService } = await import('../../../core_bridge/runtime/native_core_service.ts')
const { store } = await import('../../../platform/store.ts')
const { loadPreferenceValue } = await import('../../../settings/preferences/preference_store.ts')
const { preferenceTable } = await import('../../../settings/preferences/preference_table.ts')
const records = await import('./reader_records.ts')
await nativeCoreService.ensureInitialized()

const entry = (offset: number) => ({ offset, quote: `at ${offset}` })
const recordOf = (url: string, isPrivate = false) => records.articleRecordOf(store.get, url, isPrivate)
const stored = async () => {
  const result = await loadPreferenceValue('reader')
  assert.equal(result.outcome, 'success')
  return result.outcome === 'success' ? result.value : preferenceTable.reader.default
}

test('readers of two articles keep each other’s bookmarks, and private ones are stored nowhere', async () => {
  await Promise.all([
    records.changeArticleRecord('one', false, { bookmarks: [entry(1)] }),
    records.changeArticleRecord('two', false, { bookmarks: [entry(2)], position: entry(3) }),
    records.changeArticleRecord('one', true, { bookmarks: [entry(1), entry(4)] }),
    records.changeReaderPreferences((known) => ({ ...known, fontSize: 24 })),
  ])
  const { bookmarks, positions, fontSize } = await stored()
  assert.deepEqual(Object.fromEntries(bookmarks), { one: [entry(1)], two: [entry(2)] })
  assert.deepEqual([Object.fromEntries(positions), fontSize], [{ two: entry(3) }, 24])
  assert.deepEqual(recordOf('one', true).bookmarks, [entry(1), entry(4)])
})

test('what could not be saved is seen all the same, and saved with the next change', async (t) => {
  const failing = t.mock.method(preferenceTable.reader, 'write', async () => {
    throw new Error('the disk is full')
  })
  await assert.rejects(records.changeArticleRecord('three', false, { position: entry(5) }), /disk is full/)
  assert.deepEqual(recordOf('three').position, entry(5))
  assert.match(String(store.get(records.readerSaveFailureProvider)), /disk is full/)
  failing.mock.restore()
  await records.changeArticleRecord('four', false, { position: entry(6) })
  assert.equal(store.get(records.readerSaveFailureProvider), undefined)
  const { positions } = await stored()
  assert.deepEqual([positions.get('three'), positions.get('four')], [entry(5), entry(6)])
})
