import assert from 'node:assert/strict'
import { test } from 'node:test'
import { keepStill } from './keep_still.ts'

test('below a mouse, tabs come and go only where the person wants it', () => {
  const shown = { tabIds: ['a', 'b', 'c', 'd'], activeTabId: 'b' }
  const cases = {
    'one comes behind the others': [['a', 'b', 'new', 'c', 'd'], 'b', ['a', 'b', 'c', 'd']],
    'one goes behind the others': [['b', 'c', 'd'], 'b', ['a', 'b', 'c', 'd']],
    'one has been closed in the strip': [['a', 'b', 'c'], 'b', ['a', 'b', 'c']],
    'the one in front closes': [['a', 'c', 'd'], 'c', ['a', 'c', 'd']],
    'one comes to the front': [['a', 'b', 'c', 'new'], 'new', ['a', 'b', 'c', 'new']],
  } as const
  for (const [name, [tabIds, activeTabId, wanted]] of Object.entries(cases))
    assert.deepEqual(keepStill(shown, { tabIds, activeTabId }, new Set(['d'])), wanted, name)
})
