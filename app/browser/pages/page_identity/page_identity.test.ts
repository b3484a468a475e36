import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readFetchedCover, readFetchedIcon } from './page_identity.ts'
import { buildPageMetadata, coverUrlOf, parseIconCandidates } from './read_snapshot.ts'

test('icons are read from whatever a page reports, and those without an address are dropped', () => {
  const icons = [
    { href: ' /a.svg ', kind: ' mask-icon ', maskColor: ' ', isVector: 'true', source: ' fallback' },
    { href: '/b.png', kind: 'Mask-Icon', colorScheme: 'dark', source: 'fallback', sizes: 16 },
    { href: '  ' },
    { href: 7 },
    'c.png',
    null,
  ]
  const told = parseIconCandidates(icons).map(
    ({ url, kind, colorScheme, maskColor, isVector, isFallback, sizes }) => [
      url,
      kind,
      colorScheme,
      maskColor,
      isVector,
      isFallback,
      sizes,
    ],
  )
  assert.deepEqual(told, [
    ['/a.svg', 'maskIcon', 'any', undefined, false, false, undefined],
    ['/b.png', 'icon', 'dark', undefined, false, true, undefined],
  ])
  assert.deepEqual(parseIconCandidates({ href: '/a.png' }), [])
})

test('a page names its own address in vain, and its first theme colour of a scheme decides', () => {
  const metadata = buildPageMetadata('https://held.by/tab', {
    url: 'https://told.by/page',
    applicationName: ' ',
    openGraph: { siteName: ' Site ', imageWidth: 300, imageHeight: null },
    themeColors: [
      { colorScheme: 'light' },
      { colorScheme: 'light', color: 'red' },
      { colorScheme: 'any', color: 'blue' },
    ],
  })
  const {
    pageUrl,
    applicationName,
    openGraphImageWidth,
    openGraphImageHeight,
    themeColorLight,
    themeColorDark,
  } = metadata ?? assert.fail('no metadata')
  assert.deepEqual(
    [pageUrl, applicationName, openGraphImageWidth, openGraphImageHeight, themeColorLight, themeColorDark],
    ['https://held.by/tab', 'Site', 300, undefined, 'blue', undefined],
  )
})

test('a snapshot with a broken image size is worth nothing', () => {
  for (const imageWidth of ['300', 300.5]) {
    assert.equal(buildPageMetadata('https://a.b/', { openGraph: { imageWidth } }), undefined)
  }
})

test('the cover is the Open Graph image, else the Twitter one', () => {
  assert.equal(coverUrlOf({ openGraph: { imageUrl: ' ' }, twitter: { imageUrl: '/t.png' } }), '/t.png')
})

test('an icon is used whenever its bytes can be read; a cover is given up only for good', () => {
  const answer = (value: unknown) => ({ ok: true as const, value })
  const bytes = new Uint8Array([1, 2, 3])
  assert.deepEqual(readFetchedIcon(answer({ ok: false, base64: 'AQID', mimeType: ' ' })), {
    bytes,
    mimeType: undefined,
  })
  assert.equal(readFetchedIcon(answer({ base64: '?' })), undefined)
  assert.deepEqual(
    [
      { ok: true, base64: 'AQID' },
      { ok: true, base64: '?' },
      { ok: false, reason: 'http_error' },
      { ok: false, reason: 'timeout' },
      null,
    ].map((value) => readFetchedCover(answer(value))),
    [bytes, undefined, 'givenUp', undefined, undefined],
  )
})
