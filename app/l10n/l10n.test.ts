import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { en } from './en.ts'
import { zh } from './zh.ts'

const device = new EventTarget()
globalThis.addEventListener = device.addEventListener.bind(device)
// The texts start listening to the device when they load.
const { currentTranslations, englishTexts, lookupTranslation, pair, setAppLocale, useDeviceLocale } =
  await import('./l10n.ts')

function deviceSpeaks(...languages: string[]): void {
  Object.defineProperty(navigator, 'languages', { configurable: true, value: languages })
}

beforeEach(() => setAppLocale('zh'))

test('every text follows the chosen language', async () => {
  assert.equal(currentTranslations(), zh)
  assert.equal(pair('下载失败', 'Download failed'), '下载失败')
  await setAppLocale('en')
  assert.equal(currentTranslations(), en)
  assert.equal(pair('下载失败', 'Download failed'), 'Download failed')
})

test('after a failed load the texts stay, and the next choice loads again', async (t) => {
  const load = t.mock.method(englishTexts, 'load')
  load.mock.mockImplementationOnce(() => Promise.reject(new Error('the file is gone')))
  await assert.rejects(setAppLocale('en'), /the file is gone/)
  assert.equal(currentTranslations(), zh)
  await setAppLocale('en')
  assert.equal(currentTranslations(), en)
})

test('the newest choice wins, whichever load ends last', async (t) => {
  const loads: PromiseWithResolvers<typeof en>[] = []
  t.mock.method(englishTexts, 'load', () => {
    const load = Promise.withResolvers<typeof en>()
    loads.push(load)
    return load.promise
  })
  const english = setAppLocale('en')
  await setAppLocale('zh')
  loads[0]?.resolve(en)
  await english
  assert.equal(currentTranslations(), zh)
})

test('only the choice of the device language follows the device', async () => {
  deviceSpeaks('en-GB')
  await useDeviceLocale()
  assert.equal(currentTranslations(), en)

  deviceSpeaks('zh-CN', 'en-GB')
  device.dispatchEvent(new Event('languagechange'))
  assert.equal(currentTranslations(), zh)

  await setAppLocale('en')
  device.dispatchEvent(new Event('languagechange'))
  assert.equal(currentTranslations(), en)
})

test('a key finds a text, a routine or an entry of a list', () => {
  const { wallpapers } = en.browser.bookmarkHome
  assert.equal(lookupTranslation(zh, 'browserImport.title'), '导入浏览器数据')
  assert.equal(lookupTranslation(en, 'errors.browser.notFound'), en.errors.browser.notFound)
  assert.equal(lookupTranslation(en, 'browser.bookmarkHome.wallpapers.8'), wallpapers[8])
})

test('a key that names no text finds nothing', () => {
  const list = 'browser.bookmarkHome.wallpapers'
  const keys = [
    'browserImport',
    'browserImport.title.',
    'BrowserImport.title',
    `${list}.9`,
    `${list}.length`,
    '',
  ]
  assert.deepEqual(
    keys.filter((key) => lookupTranslation(en, key) !== undefined),
    [],
  )
})

test('English counts one apart from all others, Chinese does not', () => {
  const forms = ({ browser }: typeof zh) =>
    [0, 1, 2].map((count) => browser.extensions.permissionItems({ count }))
  assert.deepEqual(forms(en), ['0 items', '1 item', '2 items'])
  assert.deepEqual(forms(zh), ['0 项', '1 项', '2 项'])
})
