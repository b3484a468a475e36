import assert from 'node:assert/strict'
import { test } from 'node:test'
import { domainToASCII } from 'node:url'
import { readableHost } from './readable_host.ts'

test('a host is shown in its own letters unless it could be taken for another', () => {
  const readable = [
    ...[
      'bücher.example',
      '例子.测试',
      'ドメイン名例.jp',
      '한국어.kr',
      'пример.рф',
      'www.παράδειγμα.gr',
      'вода.com',
    ],
    ...['łódź.pl', 'tiếngviệt.vn', 'مثال.إختبار', 'example.org', 'сосо.рф'],
  ]
  const deceptive = ['аррӏе.com', 'pаypal.com', 'example.comノa.org', 'ɑpple.com', 'οικια.com', 'ıx.com']
  const shown = [...readable, ...deceptive].map((host) => readableHost(domainToASCII(host)))
  assert.deepEqual(shown, [...readable, ...deceptive.map(domainToASCII)])
  for (const broken of ['xn--99999999', 'xn--', 'xn--a-ß']) assert.equal(readableHost(broken), broken)
})
