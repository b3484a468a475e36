import assert from 'node:assert/strict'
import { test } from 'node:test'
import { completeAddress, continueAddress } from './address_completion.ts'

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
    ['loc', 'http://localhost:3000/', 'localhost:3000'],
  ]
  for (const [typed, address, text] of cases) assert.equal(completeAddress(typed, address), text, typed)
})

test('to a whole address nothing is added', () => {
  const cases: [typed: string, address: string][] = [
    ['example.org', 'https://example.org/page'],
    ['example.org', 'https://example.org:8443/'],
    ['https://example.org', 'https://example.org/page'],
    ['example.org/article/7', 'https://example.org/article/76'],
    ['example.org/gone', 'https://example.org/gone?n=1'],
    ['localhost', 'http://localhost:3000/'],
    ['localhost:80', 'http://localhost:8080/'],
    ['192.168.1.1', 'http://192.168.1.10/'],
  ]
  for (const [typed, address] of cases) {
    assert.equal(completeAddress(typed, address), undefined, typed)
    assert.notEqual(continueAddress(typed, address), undefined, typed)
  }
})
