import assert from 'node:assert/strict'
import { test } from 'node:test'
import { compileRules } from '../../../../engine/extension_runtime/filter_rules/compile_rules.ts'
import type { FilterRule } from '../../../../protocol/filter_rules.ts'
import { ExtensionFilter, FilteredRequest } from './extension_filter.ts'
import { admitSource } from './page_policy.ts'
import { RuleList } from './rule_list.ts'

function filterOf(...rules: readonly Omit<FilterRule, 'id'>[]): ExtensionFilter {
  const compiled = compileRules(rules.map((rule, index) => ({ id: index + 1, ...rule })))
  const extension = {
    id: 'a',
    isAllowedInPrivate: false,
    sites: ['*://*.example.com/*'],
    filesAt: 'https://files.invalid/',
    needsSites: false,
    lists: [],
  }
  return new ExtensionFilter(extension, [new RuleList(compiled.slice(), [])])
}

const requestTo = (
  url: string,
  { type = 'script', initiator = 'https://news.example', method = 'GET' } = {},
) => new FilteredRequest({ url, type, method, initiator, documents: [] })

test('filters of addresses hold where they should', () => {
  const cases: readonly [filter: string, met: readonly string[], unmet: readonly string[]][] = [
    [
      '||ads.net^',
      ['https://ads.net/', 'http://a.ads.net:8080/x'],
      ['https://bads.net/', 'https://ads.net.org/'],
    ],
    ['||ads.net', ['https://ads.net.org/'], ['https://x.org/ads.net']],
    ['|https://x.org/a', ['https://x.org/abc'], ['http://x.org/a', 'https://y.org/?https://x.org/a']],
    ['banner*.gif|', ['https://x.org/Banner/1.gif'], ['https://x.org/banner/1.gif?2']],
    [
      '^track^',
      ['https://x.org/track', 'https://x.org/?track&1'],
      ['https://x.org/tracks', 'https://x.org/a-track'],
    ],
    ['*a*b*c*', ['https://x.org/a/b/c'], ['https://x.org/c/b/']],
    ['/ads.', ['https://x.org/ads.js'], ['https://x.org/loads.js']],
    [`||x.org^${'*a'.repeat(40)}`, [], [`https://x.org/${'a'.repeat(39)}`]],
  ]
  for (const [urlFilter, met, unmet] of cases) {
    const filter = filterOf({ action: { type: 'block' }, condition: { urlFilter } })
    for (const url of met) assert.equal(filter.decide(requestTo(url)), 'block', `${urlFilter} ${url}`)
    for (const url of unmet) assert.equal(filter.decide(requestTo(url)), undefined, `${urlFilter} ${url}`)
  }
})

test('expressions hold, whatever stands in them', () => {
  const cases: readonly [regexFilter: string, met: string][] = [
    ['ads?/banners+\\.js', 'https://x.org/ad/bannersss.js'],
    ['(popup|overlay)s{0,1}\\.js$', 'https://x.org/overlay.js'],
    ['^https:\\/\\/[a-c|]+\\.org/x*/end', 'https://abc.org//end'],
  ]
  for (const [regexFilter, met] of cases) {
    const filter = filterOf({ action: { type: 'block' }, condition: { regexFilter } })
    assert.equal(filter.decide(requestTo(met)), 'block', regexFilter)
    assert.equal(filter.decide(requestTo('https://x.org/other')), undefined)
  }
})

test('the strongest rule decides, for the sites and kinds of requests that it names', () => {
  const filter = filterOf(
    { action: { type: 'block' }, condition: { domainType: 'thirdParty', resourceTypes: ['script'] } },
    { priority: 2, action: { type: 'allow' }, condition: { initiatorDomains: ['friend.org'] } },
    { priority: 3, action: { type: 'block' }, condition: { requestDomains: ['ads.net', 'bad.net'] } },
    { priority: 3, action: { type: 'upgradeScheme' }, condition: { urlFilter: '|http://' } },
    {
      priority: 4,
      action: { type: 'redirect', redirect: { regexSubstitution: 'https://www.example.com/\\1' } },
      condition: { regexFilter: '^https://go\\.example\\.com/to/(\\w+)$', requestMethods: ['get'] },
    },
    {
      priority: 5,
      action: {
        type: 'redirect',
        redirect: { transform: { queryTransform: { removeParams: ['utm'] } } },
      },
      condition: { urlFilter: 'utm=', resourceTypes: ['main_frame'] },
    },
    {
      priority: 5,
      action: { type: 'redirect', redirect: { regexSubstitution: 'chrome-extension://a/stop.html?\\0' } },
      condition: { regexFilter: '^.*/game$', resourceTypes: ['main_frame'] },
    },
  )
  const decide = (url: string, details = {}) => filter.decide(requestTo(url, details))
  assert.equal(decide('https://cdn.org/a.js'), 'block')
  assert.equal(decide('https://cdn.org/a.js', { initiator: 'https://www.cdn.org' }), undefined)
  assert.equal(decide('https://cdn.org/a.js', { initiator: 'https://a.friend.org' }), undefined)
  assert.equal(decide('https://x.bad.net/a.js', { initiator: 'https://friend.org' }), 'block')
  assert.deepEqual(decide('http://cdn.org/a.png', { type: 'image' }), { redirect: 'https://cdn.org/a.png' })
  assert.deepEqual(decide('https://go.example.com/to/there', { type: 'image' }), {
    redirect: 'https://www.example.com/there',
  })
  assert.equal(decide('https://go.example.com/to/there', { type: 'image', method: 'POST' }), undefined)
  assert.deepEqual(decide('https://example.com/?utm=1&page=2', { type: 'main_frame' }), {
    redirect: 'https://example.com/?page=2',
  })
  assert.deepEqual(decide('https://example.com/game', { type: 'main_frame' }), {
    redirect: 'https://files.invalid/stop.html?https://example.com/game',
  })
  // It has no right to that site.
  assert.equal(decide('https://elsewhere.org/?utm=1', { type: 'main_frame' }), undefined)
})

test('a strict policy lets in the files of extensions, and nothing else changes', () => {
  const headers = new Headers({
    'Content-Security-Policy': "default-src 'none'; img-src a.org; sandbox, script-src b.org",
  })
  assert.equal(admitSource(headers, 'https://x'), true)
  assert.equal(
    headers.get('content-security-policy'),
    'default-src https://x;img-src a.org https://x; sandbox,script-src b.org https://x',
  )
})
