import assert from 'node:assert/strict'
import { test } from 'node:test'
import { resolveInternalPage } from './internal_pages.ts'
import { cleanNavigationText, isSameNavigationTarget } from './navigation_targets.ts'

test('two addresses lead to the same page when only the place in it differs', () => {
  const same: [string | undefined, string | undefined][] = [
    ['https://A.test/x?y#z', 'https://a.test:443/x?y'],
    ['http://a.test', 'http://a.test/'],
    ['', undefined],
    [' vexlan://home ', 'vexlan://home'],
  ]
  const different: typeof same = [
    ['https://a.test/?x', 'https://a.test/?y'],
    ['http://a.test/', 'https://a.test/'],
    ['https://me@a.test/', 'https://a.test/'],
    ['vexlan://home', 'vexlan://home#x'],
    ['', 'https://a.test/'],
    ['no address', 'https://a.test/'],
  ]
  assert.deepEqual(
    same.filter(([one, other]) => !isSameNavigationTarget(one, other)),
    [],
  )
  assert.deepEqual(
    different.filter(([one, other]) => isSameNavigationTarget(one, other)),
    [],
  )
})

test('a title that only repeats the address is none', () => {
  const url = 'https://www.a.test/page'
  const titles = [' undefined ', 'WWW.A.test', 'a.test', url, ' ', undefined, ' A page ']
  const kept = titles.map((title) => cleanNavigationText(title, url))
  assert.deepEqual(kept, [...Array(6).fill(undefined), 'A page'])
  assert.equal(cleanNavigationText(' a.test ', 'no address'), 'a.test')
})

test('our own pages are known by their host alone', () => {
  const pages = [' vexlan://pdf-viewer?source=x ', 'vexlan://nothing', 'https://home/', 'no address'].map(
    resolveInternalPage,
  )
  assert.deepEqual(pages, ['pdfViewer', 'unknownInternal', 'webView', 'webView'])
})
