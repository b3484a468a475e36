import assert from 'node:assert/strict'
import { test } from 'node:test'
import { buildPageRequest, classifyAddressInput, joinBrokenLink, preferTypedHost } from './address_input.ts'
import { isLocalNetworkHost } from './local_network.ts'

/** Where a typed text leads: two addresses when https has http behind it. */
function wayOf(text: string): string {
  if (!classifyAddressInput(text)) return 'search'
  const { url, fallbackUrl } = buildPageRequest(text)
  return fallbackUrl === undefined ? url : `${url} or ${fallbackUrl}`
}

test('typed text is an address or a search', () => {
  const ways = {
    'example.org': 'https://example.org or http://example.org',
    'Example.org:443/A?b#c': 'https://Example.org:443/A?b#c or http://Example.org:443/A?b#c',
    'example.org/login?next=https://a.test/': 'https://example.org/login?next=https://a.test/',
    '127.1:8080/path': 'https://127.1:8080/path or http://127.1:8080/path',
    '8.8.8.8': 'https://8.8.8.8 or http://8.8.8.8',
    '例子.测试': 'https://例子.测试 or http://例子.测试',
    localhost: 'http://localhost',
    'localhost:3000': 'http://localhost:3000',
    'app.localhost/a': 'http://app.localhost/a',
    '192.168.1.1': 'http://192.168.1.1',
    '[::1]:8080': 'http://[::1]:8080',
    '[2001:db8::1]': 'https://[2001:db8::1] or http://[2001:db8::1]',
    'somebody@example.org': 'https://somebody@example.org',
    'mailto:somebody@example.org': 'mailto:somebody@example.org',
    'vexlan://home': 'vexlan://home',
    'ftp://a': 'ftp://a',
    'file:///home/My Letter.pdf': 'file:///home/My Letter.pdf',
    'https://a.test/x y': 'https://a.test/x y',
    router: 'search',
    'intranet:8080': 'search',
    'how to cook': 'search',
    'what is example.org': 'search',
    'https://a b': 'search',
    'error: ENOENT http://a.b/c': 'search',
    'see http://x/y please': 'search',
    'about:blank': 'search',
    '3.14': 'search',
    '圆周率3.14': 'search',
    '3.14*2': 'search',
  }
  assert.deepEqual(Object.fromEntries(Object.keys(ways).map((text) => [text, wayOf(text)])), ways)
})

test('hosts of this machine and its network need no encryption', () => {
  const local = [
    ...['localhost.', 'app.localhost', '[::1]', '10.1.2.3', '172.31.0.1', '192.168.0.1', '169.254.1.1'],
    ...['fd00::1', 'fe80::1', '::ffff:192.168.1.1'],
  ]
  const others = ['172.32.0.1', '192.169.0.1', 'fec0::1', '0.0.0.0', 'router', '10.1', '[::ffff:8.8.8.8]']
  assert.deepEqual([...local, ...others].filter(isLocalNetworkHost), local)
})

test('a completed address gives way to what was typed only when it says the same', () => {
  assert.equal(preferTypedHost(' example.org ', 'https://example.org/'), 'example.org')
  assert.equal(preferTypedHost('example.org#a', 'https://example.org/'), 'https://example.org/')
  assert.equal(preferTypedHost('example.o', 'https://example.org/'), 'https://example.org/')
  assert.equal(preferTypedHost('example.org', 'http://example.org/'), 'http://example.org/')
})

test('a link broken over several lines is put together, other lines are not', () => {
  const link = 'https://example.org/art\r\n  icle/31\n?a=b\n'
  assert.equal(joinBrokenLink(link), 'https://example.org/article/31?a=b')
  assert.equal(joinBrokenLink('example.org/art\nicle'), 'example.org/article')
  assert.equal(joinBrokenLink('\u200bhttps://example.org/\u200b'), 'https://example.org/')
  for (const text of [
    'Node.js\ntutorial',
    'and/or\nnot',
    'a.test/b\nis a page',
    'http://a.test\nhttp://b.test',
    'http://a.test/b\n密码1234',
  ]) {
    assert.equal(joinBrokenLink(text), text)
  }
})
