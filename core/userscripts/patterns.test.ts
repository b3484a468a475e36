import assert from 'node:assert/strict'
import { test } from 'node:test'
import { PatternError, readMatchPattern } from '../../protocol/match_patterns.ts'
import { isNewer, parseHeader } from './header.ts'
import { covers, readGlob, readSites, testExpressions } from './patterns.ts'

const all = [
  'https://example.com/',
  'http://example.com/a/b?c=d',
  'https://www.example.com/a',
  'https://www.example.com:8443/a',
  'https://notexample.com/a',
  'https://evil.test/?u=https://example.com/a',
  'https://example.com.evil.test/a',
] as const

const matchCases: [pattern: string, matched: readonly number[]][] = [
  ['<all_urls>', [0, 1, 2, 3, 4, 5, 6]],
  ['*://*/*', [0, 1, 2, 3, 4, 5, 6]],
  ['https://example.com/', [0]],
  ['*://example.com/*', [0, 1]],
  ['http*://EXAMPLE.com/*', [0, 1]],
  ['*://*.example.com/*', [0, 1, 2, 3]],
  ['https://*.example.com:8443/*', [3]],
  ['https://*.example.com:443/*', [0, 2]],
  ['http://example.com:80/a/*=d', [1]],
  ['*://*/a', [2, 3, 4, 6]],
]

const globCases: [pattern: string, matched: readonly number[]][] = [
  ['*', [0, 1, 2, 3, 4, 5, 6]],
  ['https://example.com/', [0]],
  ['https://example.com', [0]],
  ['*://example.com/*', [0, 1]],
  ['*://*.example.com/*', [2]],
  ['http*://*example.com/*', [0, 1, 2, 4]],
  ['https://www.example.com*', [2, 3]],
  ['*notexample*', [4]],
  ['http://*/b?c=*', [1]],
]

test('a pattern means the pages of its site and no others', () => {
  for (const [read, cases] of [
    [readMatchPattern, matchCases],
    [readGlob, globCases],
  ] as const) {
    const met = cases.map(([pattern]) => {
      const isMet = read(pattern)
      return [pattern, all.flatMap((url, index) => (isMet(new URL(url)) ? [index] : []))]
    })
    assert.deepEqual(met, cases)
  }
  for (const pattern of [
    'example.com',
    '*://example.com',
    'ftp://a.test/*',
    'https://a*.test/*',
    '*://u@a.test/*',
  ])
    assert.throws(() => readMatchPattern(pattern), PatternError, pattern)
})

test('an expression that never ends stops no other', () => {
  const url = new URL(`https://example.com/${'a'.repeat(60)}!#end`)
  const endless = '(a+)+$'
  const { met, endless: found } = testExpressions(['EXAMPLE\\.com', endless, 'end', '!$'], url)
  assert.deepEqual([[...met], [...found]], [['EXAMPLE\\.com', '!$'], [endless]])
})

test('a header ends where it says, and its exclusions hold', () => {
  const header = parseHeader(`\uFEFF// a licence\r
// ==UserScript==\r
// @name      Better pages \r
// @name:zh-CN 更好的网页
// @match     https://example.com/*
// @match     *://www.example.*/shown*
// @include   /^https:\\/\\/other\\.test/
// @exclude   *secret*
// @grant     GM_getValue
// @grant     GM_getValue
// @connect   API.test
// @resource  look https://a.test/look.css#sha256=00
// @run-at    document-start
// @noframes
// @updateURL https://a.test/only-the-header.meta.js
// ==/UserScript==
// @match     https://code.test/*`)
  assert.ok(header)
  assert.equal(header.downloadUrl, undefined)
  const { name, names, matches, grants, connects, resources, runAt } = header
  assert.deepEqual(
    { name, names, matches, grants, connects, resources, runAt },
    {
      name: 'Better pages',
      names: { 'zh-cn': '更好的网页' },
      matches: ['https://example.com/*', '*://www.example.*/shown*'],
      grants: ['GM_getValue'],
      connects: ['api.test'],
      resources: [{ name: 'look', url: 'https://a.test/look.css#sha256=00' }],
      runAt: 'documentStart',
    },
  )
  const sites = readSites(header)
  const isCovered = (address: string) => {
    const url = new URL(address)
    const { met } = testExpressions([...sites.includedExpressions, ...sites.excludedExpressions], url)
    return covers(sites, url, (each) => met.has(each))
  }
  const addresses = [
    'https://example.com/a',
    'https://example.com/secret',
    'https://other.test/',
    'https://code.test/',
    'https://www.example.net/shown?a',
    'https://evil.test/www.example.net/shown',
  ]
  assert.deepEqual(addresses.map(isCovered), [true, false, true, false, true, false])
  assert.equal(parseHeader('// ==UserScript==\n// @name Unfinished'), undefined)
})

test('versions are compared number by number', () => {
  const cases: [string, string, boolean][] = [
    ['1.10', '1.9', true],
    ['1.0', '1', false],
    ['1', '1.0.1', false],
    ['2.0', '2.0beta', true],
    ['2.0b', '2.0a', true],
    ['2.0', '2.0', false],
    ['', '1', false],
  ]
  assert.deepEqual(
    cases.map(([version, than]) => [version, than, isNewer(version, than)]),
    cases,
  )
})
