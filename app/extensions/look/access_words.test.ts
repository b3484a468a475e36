import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'

const { wordsForAccess } = await import('./access_words.ts')

test('many sites hide nothing else that an extension wants, and all can be read', () => {
  const sites = Array.from({ length: 3000 }, (_, index) => `https://site${index}.test/*`)
  const [onSites, ...others] = wordsForAccess([...sites, 'cookies'])
  assert.ok(onSites && onSites.text.length < 100)
  assert.match(onSites.text, /2,996/)
  assert.match(onSites.allSites ?? '', /site2999\.test/)
  assert.equal(others.length, 1)
  assert.equal(wordsForAccess(sites.slice(0, 6))[0]?.allSites, undefined)
})
