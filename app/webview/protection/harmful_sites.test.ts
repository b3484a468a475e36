import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { test } from 'node:test'
import { hashHarmfulSites } from '../../../engine/protection/build_harmful_sites.ts'
import { HarmfulSites } from './harmful_sites.ts'

test('a listed site is harmful with all below it, a listed address alone', () => {
  const list =
    '! a comment\r\n||evil.example^$all\r\n||192.0.2.7^$all\r\n||files.example/Tools/setup.exe?id=7^$all'
  const sites = new HarmfulSites(hashHarmfulSites(list))
  const cases = {
    'https://evil.example/': true,
    'http://login.EVIL.example:8080/any?where#here': true,
    'http://evil.example./': true,
    'http://192.0.2.7/': true,
    'https://files.example/tools/Setup.exe?id=7': true,
    'https://files.example/tools/setup.exe?id=8': false,
    'https://files.example/': false,
    'https://notevil.example/': false,
    'https://example/evil.example/': false,
    'about:blank': false,
  }
  const found = Object.keys(cases).map((url) => [url, sites.has(url)])
  assert.deepEqual(Object.fromEntries(found), cases)
})

test('the list that the browser ships has the name that Safe Browsing can be tried with', () => {
  const sites = new HarmfulSites(readFileSync(new URL('./harmful_sites.bin', import.meta.url)))
  assert.deepEqual(
    ['http://harmful.test/x', 'http://harmless.test/x'].map((url) => sites.has(url)),
    [true, false],
  )
})
