import assert from 'node:assert/strict'
import { test } from 'node:test'
import { typedBookmarkAddress } from './typed_address.ts'

test('the address of a bookmark is completed, and what leads to no page is none', () => {
  const cases = {
    ' example.com/a ': 'https://example.com/a',
    'localhost:8455/a': 'http://localhost:8455/a',
    'http://example.com': 'http://example.com',
    'file:///home/ann/notes.html': 'file:///home/ann/notes.html',
    'kein link': undefined,
    word: undefined,
    'javascript:alert(1)': undefined,
    'javascript://example.com/%0aalert(1)': undefined,
    'mailto:ann@example.com': undefined,
    'https://': undefined,
    '': undefined,
  }
  for (const [typed, address] of Object.entries(cases))
    assert.equal(typedBookmarkAddress(typed), address, typed)
})
