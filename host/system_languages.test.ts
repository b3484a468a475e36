import assert from 'node:assert/strict'
import { test } from 'node:test'
import { systemLanguages } from './system_languages.ts'

const cases: [environment: Record<string, string>, languages: string][] = [
  [{ LANG: 'zh_CN.UTF-8' }, 'zh-CN zh en-US en'],
  [{ LANG: 'en_GB.UTF-8' }, 'en-GB en en-US'],
  [{ LANG: 'de_DE@euro', LANGUAGE: 'de_AT:fr' }, 'de-AT de fr en-US en'],
  [{ LANG: 'en_US.UTF-8', LC_ALL: 'C.UTF-8', LANGUAGE: 'fr' }, ''],
  [{ LANG: 'nonsense, --flag' }, ''],
  [{}, ''],
]
for (const [environment, languages] of cases) {
  test(`the languages of a system with ${JSON.stringify(environment)}`, () => {
    assert.equal(systemLanguages(environment).join(' '), languages)
  })
}
