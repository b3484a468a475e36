import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readableAddress } from './readable_address.ts'

test('an address is shown in letters wherever it leads to the same page', () => {
  const shown = {
    'https://zh.wiki.test/wiki/%E7%8C%AB?q=%E7%8C%AB#%E7%8C%AB': 'https://zh.wiki.test/wiki/猫?q=猫#猫',
    'https://xn--bcher-kva.test/%C3%A4%20b%2Fc%3F': 'https://bücher.test/ä%20b%2Fc%3F',
    // 猫 in GBK, half a letter, a blank of another width, and a sign that turns the text around.
    'https://a.test/%C3%A8%E7': 'https://a.test/%C3%A8%E7',
    'https://a.test/%E3%80%80%E2%80%AE': 'https://a.test/%E3%80%80%E2%80%AE',
    // A letter that is drawn as a gap.
    'https://a.test/a%E3%85%A4b': 'https://a.test/a%E3%85%A4b',
    // Looks like a Latin a.
    'https://xn--80ak6aa92e.com/': 'https://xn--80ak6aa92e.com/',
    'vexlan://pdf-viewer/local?source=file%3A%2F%2F%2Fhome%2F%25E7%258C%25AB.pdf&title=a':
      'file:///home/猫.pdf',
    'how to cook': 'how to cook',
  }
  const found = Object.keys(shown).map((address) => [address, readableAddress(address)])
  assert.deepEqual(Object.fromEntries(found), shown)
})
