import assert from 'node:assert/strict'
import { test } from 'node:test'
import { DocumentWriter } from './reader_document.ts'
import { readerQuoteAt, resolveReaderEntry, samePlaceIn } from './reading_place.ts'

test('a place is kept with its words, within the text', () => {
  assert.deepEqual(readerQuoteAt('0123456789', 40), { offset: 9, quote: '9' })
  assert.deepEqual(readerQuoteAt('0123456789', 0), { offset: 0, quote: '0123456789' })
  assert.deepEqual(readerQuoteAt('', 3), { offset: 0, quote: '' })
  assert.equal(readerQuoteAt('x'.repeat(100), 10).quote.length, 48)
})

const text = 'one two one two'
const found: [name: string, entry: { offset: number; quote: string } | undefined, offset: number][] = [
  ['nothing kept', undefined, 0],
  ['the same words before it', { offset: 8, quote: 'one' }, 8],
  ['words that have moved', { offset: 1, quote: 'two' }, 4],
  ['words that stand nearest', { offset: 9, quote: 'one' }, 8],
  ['words that are gone', { offset: 5, quote: 'three' }, 5],
  ['an end that is gone', { offset: 99, quote: 'three' }, 14],
]
for (const [name, entry, offset] of found) {
  test(`a place is found again with ${name}`, () => assert.equal(resolveReaderEntry(text, entry), offset))
}

test('who reads an article in another language goes on in the same sentence', () => {
  const written = (...texts: readonly string[]) => {
    const writer = new DocumentWriter()
    for (const text of texts) writer.add('paragraph', [{ text }])
    return writer.finish({} as never)
  }
  const german = written('Eins', 'Zwei und drei', 'Vier')
  const english = written('The first one', 'Two', 'Four')
  const places = [0, 5, 12, 19].map((offset) => samePlaceIn(english, german, offset))
  assert.deepEqual(places, [0, 14, 16, 18])
  // Of one that has become another, nobody knows more than how far it was read.
  assert.equal(samePlaceIn(written('Two'), german, 12), 2)
})
