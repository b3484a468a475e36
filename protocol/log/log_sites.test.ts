import assert from 'node:assert/strict'
import { test } from 'node:test'
import { siteForLog, withoutAddresses } from './log_sites.ts'

test('an address is known by the number of its site, and others by their kind alone', () => {
  const addresses = [
    'http://a.example/b?q=c',
    'https://ann:pass@b.example:81',
    'https://a.example',
    'vexlan://open?url=https%3A%2F%2Fa.example',
    'mailto:ann@a.example',
    'a.example',
  ]
  assert.deepEqual(addresses.map(siteForLog), [
    'http://site-1',
    'https://site-2',
    'https://site-1',
    'vexlan:',
    '<other>',
    '<other>',
  ])
  assert.equal(
    withoutAddresses(
      'at f (https://a.example/b.js?v=1:12:3), at g (isolated-app://abc/main.js:1:2) of http://site-2',
    ),
    'at f (https://site-1:12:3), at g (isolated-app://abc/main.js:1:2) of http://site-2',
  )
})
