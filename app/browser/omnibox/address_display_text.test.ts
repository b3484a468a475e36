import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addressBarDisplayText, addressName } from './address_display_text.ts'
import { loadSiteNames } from './site_names.ts'

test('an address is shown by the name of its site', async () => {
  await loadSiteNames()
  const names = {
    '': '搜索或输入网址',
    'https://en.shop.example.co.uk/a?b': 'example.co.uk',
    'https://www.example.org:443/': 'example.org:443',
    'https://somebody.github.io/': 'somebody.github.io',
    'https://www.xn--bcher-kva.example/': 'bücher.example',
    'http://www.intranet/': 'intranet',
    'http://192.168.1.1:8080/a:5': '192.168.1.1:8080',
    'http://[::1]:3000/': '[::1]:3000',
    'http://www./': 'www.',
    'vexlan://history': '历史',
    'file:///home/me/My%20Rent.pdf': 'My Rent',
    'how to cook a very long and good dinner': 'how to cook a very long and good dinner',
    'http://abcdefghijklmnopqrstuvwxy/': 'abcdefghijklmnopqrstuvwxy',
    'http://abcdefghijklmnopqrstuvwxyz/': '…cdefghijklmnopqrstuvwxyz',
  }
  const shown = Object.keys(names).map((address) => [address, addressBarDisplayText(address)])
  assert.deepEqual(Object.fromEntries(shown), names)
})

test('a page without a title is called by its file or its site, also where its address never ends', () => {
  const names = {
    'https://a.test/files/%E7%8C%AB.txt?b': '猫.txt',
    'https://a.test/index.html': 'a.test',
    [`https://a.test/${'a'.repeat(2 ** 21)}`]: 'a.test',
    [`https://a.test/${'a'.repeat(2 ** 21)}.pdf`]: `…${'a'.repeat(55)}.pdf`,
  }
  assert.deepEqual(Object.keys(names).map(addressName), Object.values(names))
})
