import assert from 'node:assert/strict'
import { test } from 'node:test'
import { completeAddress } from './address_completion.ts'

test('typed letters go on as an address, and stay as they were typed', () => {
  const cases: [typed: string, address: string, text: string | undefined][] = [
    ['exa', 'https://www.example.org/', 'example.org'],
    ['ExA', 'https://example.org/Path', 'ExAmple.org/Path'],
    ['www.e', 'https://www.example.org/', 'www.example.org'],
    ['HTTPS://w', 'https://www.example.org/a', 'HTTPS://www.example.org/a'],
    ['https://exa', 'https://www.example.org/', undefined],
    ['h', 'https://example.org/', undefined],
    ['http', 'http://http.test/', 'http.test'],
    ['https://', 'https://example.org/', undefined],
    ['vexlan', 'vexlan://history', undefined],
    ['example.org/', 'https://example.org/', 'example.org/'],
    ['vexlan://h', 'vexlan://history', 'vexlan://history'],
    ['a b', 'https://a b.test/', undefined],
    ['exa', 'ftp://example.org/', undefined],
    ['', 'https://example.org/', undefined],
  ]
  for (const [typed, address, text] of cases) assert.equal(completeAddress(typed, address), text, typed)
})
