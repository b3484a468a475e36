import assert from 'node:assert/strict'
import { test } from 'node:test'
import { longest } from '../protocol/page_lengths.ts'
import { withoutLongTexts } from './long_texts.ts'

const read = (message: object) =>
  JSON.parse(withoutLongTexts(Buffer.from(JSON.stringify(message))).toString()) as unknown

test('a history of endless addresses is read without them, and what we have asked for comes whole', () => {
  const address = `https://a.test/#${'\\"'.repeat(3_000_000)}`
  const entry = { id: 1, url: 'https://a.test/', title: 'A "title" \\' }
  const history = (url: string) => ({
    id: 7,
    result: { currentIndex: 1, entries: [{ ...entry, url }, entry, { ...entry, url, title: '' }] },
    sessionId: 'A',
  })
  assert.deepEqual(read(history(address)), history(''))
  const picture = { id: 8, result: { data: 'A'.repeat(5_000_000) } }
  assert.deepEqual(read(picture), picture)

  const navigated = (name: string, url: string) => ({
    method: 'Page.frameNavigated',
    params: { frame: { id: 'A', name, url } },
  })
  const long = `https://a.test/#${'a'.repeat(longest.address - 100)}`
  assert.deepEqual(read(navigated('n'.repeat(5_000_000), long)), navigated('', long))
})
