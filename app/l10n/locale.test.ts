import assert from 'node:assert/strict'
import { test } from 'node:test'
import { findDeviceLocale, parseAppLocale } from './locale.ts'

test('a tag that is not well-formed English gives Chinese', () => {
  const tags = [
    'en',
    'en-US',
    'en_GB',
    'en-Latn-001',
    'zh-Hant-TW',
    'zh_CN',
    'fr',
    'EN',
    'en-us',
    'english',
    '',
  ]
  assert.deepEqual(
    tags.filter((tag) => parseAppLocale(tag) === 'en'),
    ['en', 'en-US', 'en_GB', 'en-Latn-001'],
  )
})

const devices: [languages: string[], locale: string][] = [
  [['fr-FR', 'en-GB'], 'en'],
  [['zh-Hant-TW', 'en-US'], 'zh'],
  [['en-US-posix', 'zh-CN'], 'en'],
  [['fr-FR'], 'zh'],
  [[], 'zh'],
]
for (const [languages, locale] of devices) {
  test(`a device that speaks [${languages}] gets ${locale}`, () =>
    assert.equal(findDeviceLocale(languages), locale))
}
