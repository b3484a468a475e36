import assert from 'node:assert/strict'
import type { IncomingMessage } from 'node:http'
import { test } from 'node:test'
import { callerOf } from './callers.ts'

test('a caller is known by its network, and only by the word of the proxy that the settings name', () => {
  const call = (remoteAddress: string, headers: object, proxy = '') =>
    callerOf({ headers, socket: { remoteAddress } } as unknown as IncomingMessage, proxy)
  const told = { 'x-forwarded-for': '9.9.9.9, 203.0.113.7' }
  const cases: [ReturnType<typeof call>, ReturnType<typeof call>][] = [
    [call('127.0.0.1', {}), { name: '127.0.0.1', isHere: true }],
    [call('::ffff:127.0.0.1', told), { name: '127.0.0.1', isHere: false }],
    [call('::ffff:127.0.0.1', told, '127.0.0.1'), { name: '203.0.113.7', isHere: false }],
    [call('198.51.100.1', told, '127.0.0.1'), { name: '198.51.100.1', isHere: false }],
    [call('2001:db8:1:2:3:4:5:6', {}), { name: '2001:db8:1:2::', isHere: false }],
    [call('2001:db8::5', {}), { name: '2001:db8:0:0::', isHere: false }],
    [call('127.0.0.1', { origin: 'https://evil.example' }), undefined],
    [call('127.0.0.1', { 'sec-fetch-site': 'none' }), undefined],
  ]
  for (const [found, wanted] of cases) assert.deepEqual(found, wanted)
})
