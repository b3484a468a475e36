import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'

const { nameInTitle, parseExtensionStoreUrl, storePageUrl } = await import('./extension_stores.ts')

const item = 'abcdefghijklmnopabcdefghijklmnop'
const chrome = 'https://chromewebstore.google.com'
const edge = 'https://microsoftedge.microsoft.com'
const firefox = 'https://addons.mozilla.org'

const cases: [url: string, store: string | undefined][] = [
  [`${chrome}/detail/any-name/${item}?hl=de#top`, 'chrome'],
  [`${chrome}:443/detail/any-name/${item}`, 'chrome'],
  [`${chrome}/detail/any-name/${item.slice(1)}`, undefined],
  [`${chrome}/detail/any-name/${item.slice(1)}q`, undefined],
  [`${chrome}/detail/any-name/${item.toUpperCase()}`, undefined],
  [`${chrome}/detail/${item}`, undefined],
  [`${chrome}:8443/detail/any-name/${item}`, undefined],
  [`http://chromewebstore.google.com/detail/any-name/${item}`, undefined],
  [`https://me@chromewebstore.google.com/detail/any-name/${item}`, undefined],
  [`${edge}/addons/detail/${item}`, 'edge'],
  [`${edge}/addons/detail/name/${item}`, 'edge'],
  [`${edge}/addons/detail/name/more/${item}`, undefined],
  [`${firefox}/de/android/addon/tab-list/`, 'firefox'],
  [`${firefox}/de/firefox/addon/_tabs/`, undefined],
  [`${firefox}/de/firefox/addon/${'a'.repeat(201)}/`, undefined],
  ['about:blank', undefined],
]

for (const [url, store] of cases)
  test(`${store ?? 'no store'}: ${url.slice(0, 90)}`, () => {
    const found = parseExtensionStoreUrl(url)
    assert.equal(found?.store, store)
    if (found) assert.deepEqual(parseExtensionStoreUrl(storePageUrl(found)), found)
  })

test('the name of an extension stands in the title of its page', () => {
  const ref = { store: 'chrome', item } as const
  assert.equal(nameInTitle('Dark pages - Chrome Web Store', ref), 'Dark pages')
  assert.equal(nameInTitle('Chrome Web Store', ref), undefined)
})
