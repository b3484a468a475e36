import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  buildPageRequest,
  classifyAddressInput,
  joinBrokenLink,
  mayBeSearch,
  preferTypedHost,
} from './address_input.ts'
import { isLocalNetworkHost } from './local_network.ts'
import { loadSiteNames } from './site_names.ts'

/** Where a typed or pasted text leads. */
function wayOf(text: string): string {
  const typed = joinBrokenLink(text).trim()
  if (!classifyAddressInput(typed)) return 'search'
  const { url, fallbackUrl } = buildPageRequest(typed)
  if (fallbackUrl === undefined) return url
  assert.equal(fallbackUrl, url.replace('https:', 'http:'))
  return mayBeSearch(typed) ? `${url} or http or search` : `${url} or http`
}

const waysOf = (texts: readonly string[]) => Object.fromEntries(texts.map((text) => [text, wayOf(text)]))

test('typed addresses lead to their pages', async () => {
  await loadSiteNames()
  const ways = {
    'example.org': 'https://example.org or http',
    'Example.org:443/A?b#c': 'https://Example.org:443/A?b#c or http',
    'example.org/login?next=https://a.test/': 'https://example.org/login?next=https://a.test/ or http',
    'example.org/路径': 'https://example.org/路径 or http',
    'example.org,': 'https://example.org or http',
    'www。example。org': 'https://www。example。org or http',
    'bbc.co.uk': 'https://bbc.co.uk or http',
    'asp.net': 'https://asp.net or http',
    '例子.测试': 'https://例子.测试 or http',
    '你好.com': 'https://你好.com or http',
    'пример.рф': 'https://пример.рф or http',
    '127.1:8080/path': 'https://127.1:8080/path or http',
    '8.8.8.8': 'https://8.8.8.8 or http',
    '1.1.1.1/dns-query': 'https://1.1.1.1/dns-query or http',
    'nas.local:5000': 'https://nas.local:5000 or http',
    '[2001:db8::1]': 'https://[2001:db8::1] or http',
    '[::1]:8080': 'http://[::1]:8080',
    localhost: 'http://localhost',
    'localhost:5173/#/login': 'http://localhost:5173/#/login',
    'localhost:8931/docs/Building code.pdf': 'http://localhost:8931/docs/Building%20code.pdf',
    'example.org/Plan EG.pdf': 'https://example.org/Plan%20EG.pdf or http',
    'app.localhost/a': 'http://app.localhost/a',
    'localhost：3000': 'http://localhost:3000',
    '192.168.1.1': 'http://192.168.1.1',
    'http://intranet/wiki': 'http://intranet/wiki',
    'example.org:99999': 'https://example.org:99999',
    'somebody@example.org/files': 'https://somebody@example.org/files',
    'mailto:somebody@example.org?subject=Two words': 'mailto:somebody@example.org?subject=Two words',
    'tel:+49 30 123456': 'tel:+49 30 123456',
    'magnet:?xt=urn:btih:abc': 'magnet:?xt=urn:btih:abc',
    'some-program://a': 'some-program://a',
    'vexlan://home': 'vexlan://home',
    'view-source:https://a.test/': 'view-source:https://a.test/',
    'file:///home/My Letter.pdf': 'file:///home/My Letter.pdf',
    '/home/me/50% Rent?.pdf': 'file:///home/me/50%25%20Rent%3F.pdf',
    '"C:\\Users\\me\\a.pdf"': 'file:///C%3A/Users/me/a.pdf',
    'https://a.test/x y': 'https://a.test/x y',
    'https://a.test/web/https://b.test/': 'https://a.test/web/https://b.test/',
    'node.js': 'https://node.js or http or search',
    'package.json': 'https://package.json or http or search',
    'java.lang.NullPointerException': 'https://java.lang.NullPointerException or http or search',
  }
  assert.deepEqual(waysOf(Object.keys(ways)), ways)
})

test('words with dots, colons and versions are searched for', async () => {
  await loadSiteNames()
  const searches = [
    ...[
      'how to cook',
      'example.org/a what is it',
      'what is example.org',
      'router',
      'intranet:8080',
      'intranet/wiki.html',
      'about:blank',
    ],
    ...['3.14', '圆周率3.14', '3.14*2', '99.9%', '$9.99', '2.39:1', '16:9', '2024.12.25', '12.25.2024'],
    ...['Node.js教程', '安装vue.js', '什么是asp.net', 'example.org怎么样', '图片.jpg', 'TypeScript5.4新功能'],
    ...['3.15晚会', '第3.2章', '2.4GHz', '1.5倍速', '时间:12.30', '你好。', '好的。谢谢', '泰勒.斯威夫特'],
    ...['somebody@example.org', 'c28@shop.example.test'],
    ...['hello...', '...', '。', 'e.g.', 'U.S.A', 'Ph.D.', 'M.I.T.', 'No.1', 'А.С.Пушкин'],
    ...['v1.2.3', '1.2.3-beta.4', 'python3.11', 'react@18.2.0', 'nginx:1.25.3', '10.0.19045.4291'],
    ...['192.168.0.0/24', '192.168.1.256', '2301.00001', '10.1000/182', 'doi:10.1000/182'],
    ...['site:example.org', 'cache:example.org/a', 'filetype:pdf', 'TODO:fix.me', 'some-program:a.b'],
    ...['std::string.find', 'foo::bar', 'console.log("x")', 'C#.net', 'TCP/IP', 'and/or.not', '.gitignore'],
    ...[
      'path/to/file.txt',
      '/etc/hosts.conf',
      'C:\\Users\\me\\a.txt',
      'look in /home/me/a.pdf',
      'git@example.org:user/a.git',
      '*.example.org',
    ],
    ...['javascript:alert(document.title)', 'https://a b', 'what does https:// mean'],
  ]
  assert.deepEqual(waysOf(searches), Object.fromEntries(searches.map((text) => [text, 'search'])))
})

test('a pasted text opens the one link that it brings along', () => {
  const link = 'https://a.test/b_(c)'
  const texts = [
    ...[
      `(${link})`,
      `"${link}"`,
      `“${link}”`,
      `<${link}>`,
      `「${link}」`,
      `«${link}»`,
      `‚${link}‘`,
      `（${link}）`,
      `**${link}**`,
    ],
    ...[
      `[Title](${link})`,
      `【标题】${link}`,
      `《三体》${link}`,
      `标题：${link}`,
      `URL: ${link}`,
      `- ${link}`,
    ],
    ...[
      `Great article: ${link}.`,
      `Title | Site\n${link}`,
      `${link}\nis a page`,
      `${link}，很好看`,
      `${link}。`,
    ],
    ...[
      `链接: ${link} 提取码: abcd`,
      `快来看吧！😆 ${link}，复制本条信息，打开App查看`,
      `Join\n${link}\n\nPasscode: 1`,
      `7.43 复制打开某音，看看【某人的作品】 ${link} a@B.cd 01/02 :3pm`,
    ],
    ...[`\u200b${link}\u200b`, link.replace('://', '：//'), link.slice(1), `http://${link}`],
  ]
  assert.deepEqual(waysOf(texts), Object.fromEntries(texts.map((text) => [text, link])))
  const searches = [
    `see ${link} please`,
    `${link}\nhttp://b.test`,
    `TypeError: Failed to fetch ${link}`,
    `npm ERR! 404 Not Found - GET ${link}`,
    `错误：无法访问 ${link}`,
    `${'A long page. '.repeat(30)}${link}`,
  ]
  assert.deepEqual(waysOf(searches), Object.fromEntries(searches.map((text) => [text, 'search'])))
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
