import assert from 'node:assert/strict'
import { test } from 'node:test'
import { articleTitle, type NamesOfPage } from './article_title.ts'

const pages: [title: string, headings: readonly string[], expected: string, more?: Partial<NamesOfPage>][] = [
  ['河谷如何学会与洪水共处_新浪新闻', ['河谷如何学会与洪水共处'], '河谷如何学会与洪水共处'],
  ['河谷如何学会与洪水共处 - 河谷日报', ['河谷如何学会与洪水共处'], '河谷如何学会与洪水共处'],
  ['河谷如何学会与洪水共处 | 河谷日报', ['河谷如何学会与洪水共处'], '河谷如何学会与洪水共处'],
  ['河谷如何学会与洪水共处-虎嗅网', ['河谷如何学会与洪水共处'], '河谷如何学会与洪水共处'],
  [
    '河谷如何学会与洪水共处_国内新闻_河谷网',
    ['河谷网', '国内新闻', '河谷如何学会与洪水共处'],
    '河谷如何学会与洪水共处',
  ],
  ['【深度】河谷：与洪水共处的三十年_腾讯新闻', ['河谷：与洪水共处的三十年'], '河谷：与洪水共处的三十年'],
  ['泥沙 - 百科,自由的百科全书', ['泥沙', '形成', '参考资料'], '泥沙'],
  ['如何评价新的堤坝? - 知识问答', ['如何评价新的堤坝?'], '如何评价新的堤坝?'],
  [
    'River 3: how a valley learned to live with its floods – The Valley Post',
    ['River 3: how a valley learned to live with its floods'],
    'River 3: how a valley learned to live with its floods',
  ],
  [
    'River 3: how a valley learned to live with its floods – The Valley Post',
    ['How a valley learned to live with its floods (3)', 'Part 1'],
    'How a valley learned to live with its floods (3)',
  ],
  ['The Valley Post: The floods are back', ['The Valley Post', 'The floods are back'], 'The floods are back'],
  ['Sediment - Free Encyclopedia', ['Contents', 'Sediment', 'Transport'], 'Sediment'],
  ['Spider-Man: No Way Home (2021) | Films', ['Spider-Man: No Way Home'], 'Spider-Man: No Way Home'],
  [
    'Array.prototype.map() - JavaScript | Web Docs',
    ['Array.prototype.map()', 'Syntax'],
    'Array.prototype.map()',
  ],
  [
    'Why the farmers of the lower valley have gone to… | Post',
    ['Why the farmers of the lower valley have gone to court'],
    'Why the farmers of the lower valley have gone to court',
  ],
  [
    'Bug #1: Room 204 is booked twice - Exhibition - Tracker',
    ['Exhibition', 'Bug #1', 'Room 204 is booked twice'],
    'Room 204 is booked twice',
  ],
  // Nothing tells which part is the site's name, and a title with it is better than half a title.
  ['Rome – a travel diary: day 3', [], 'Rome – a travel diary: day 3'],
  ['The Valley Post', ['Today', 'Weather'], 'The Valley Post'],
  ['Floods - The Valley Post', ['The Valley Post'], 'Floods', { siteName: 'The Valley Post' }],
  ['洪水又来了_河谷网', [], '洪水又来了', { siteName: '河谷网' }],
  ['河谷网', ['首页'], '洪水又来了', { previewTitle: '洪水又来了_河谷网', siteName: '河谷网' }],
  ['', ['Floods'], '', {}],
]

test('an article is called as its page calls it, without the name of the site', () => {
  for (const [documentTitle, headings, expected, more] of pages) {
    assert.equal(articleTitle({ documentTitle, headings, ...more }), expected, documentTitle)
  }
})
