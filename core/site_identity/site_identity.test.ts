import assert from 'node:assert/strict'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { addBookmark, removeBookmark } from '../../protocol/bookmarks.ts'
import { clearBrowserData } from '../../protocol/history.ts'
import { makePngChunk } from '../../protocol/pictures/png_chunks.ts'
import { clearImageCache, getStorageUsage } from '../../protocol/runtime.ts'
import * as calls from '../../protocol/site_identity.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { testCore } from '../runtime/test_core.ts'

const siteIdentity = Handle.standing('BrowserSiteIdentity')
const history = Handle.standing('BrowserHistory')
const bookmarks = Handle.standing('BrowserBookmarks')

/** As much of a PNG as tells its size, with a mark to know it by. */
function png(pixels: number, mark = 0): Uint8Array {
  const size = new Uint8Array(13)
  new DataView(size.buffer).setUint32(0, pixels)
  new DataView(size.buffer).setUint32(4, pixels)
  const chunks = [
    makePngChunk('IHDR', size),
    makePngChunk('IDAT', new Uint8Array([mark])),
    makePngChunk('IEND', new Uint8Array()),
  ]
  return Buffer.concat([new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10]), ...chunks])
}

type Declared = Pick<calls.IconCandidate, 'url'> & Partial<calls.IconCandidate>
const candidate = (icon: Declared): calls.IconCandidate => ({
  kind: 'icon',
  colorScheme: 'any',
  isVector: false,
  isFallback: false,
  ...icon,
})

async function testSites() {
  const core = testCore()
  await core.open()
  const { call } = core
  const db = () => core.core.db()
  const plan = async (declared: readonly Declared[], colorScheme: calls.IconColorScheme = 'light') => {
    const declaredIcons = declared.map(candidate)
    const planned = await call(calls.planIconFetches, {
      siteIdentity,
      declaredIcons,
      iconPixels: 192,
      colorScheme,
    })
    return planned.map(({ url }) => url)
  }
  return {
    ...core,
    db,
    plan,
    /** As the window does it: what is planned is loaded, unless the site lacks it. */
    async observe(
      pageUrl: string,
      declared: readonly Declared[],
      { missing = [], aliasUrls = [] }: { missing?: string[]; aliasUrls?: string[] } = {},
    ) {
      const planned = await plan(declared)
      const fetchedIcons = declared
        .map(candidate)
        .flatMap((icon, mark) =>
          planned.includes(icon.url) && !missing.includes(icon.url)
            ? { ...icon, bytes: png(icon.kind === 'icon' ? 64 : 180, mark + 1) }
            : [],
        )
      const observation = {
        pageUrl,
        aliasUrls,
        metadata: { pageUrl, openGraphImageUrl: `${pageUrl}cover`, coreStamp: 0 },
        declaredIcons: declared.map(candidate),
        fetchedIcons,
        iconKinds: [],
        iconPixels: 192,
        colorScheme: 'light' as const,
      }
      await call(calls.observeSite, { siteIdentity, observation })
      return planned
    },
    visit: (url: string) => db().run('INSERT INTO visit (url, visited_at_ms) VALUES (?, ?)', url, Date.now()),
    /** The mark of the picture; none for a letter. */
    async shown(url: string, size: 'sign' | 'tile' = 'sign', colorScheme: calls.IconColorScheme = 'light') {
      const [pixelSize, minimumPixelSize] = size === 'sign' ? [32, 16] : [128, 96]
      const use = { siteIdentity, url, pixelSize, minimumPixelSize, colorScheme }
      return (await call(calls.getIconDisplay, use)).iconBytes?.[41]
    },
  }
}

test('of many icons only those are loaded that are the best for something', async () => {
  const { plan } = await testSites()
  const touch = { url: 'touch', kind: 'appleTouchIcon' } as const
  const cases: [readonly Declared[], readonly string[]][] = [
    [
      [{ url: 'ico', sizes: '16x16 48x48' }, { url: 'big', sizes: '96x96' }, touch],
      ['ico', 'touch'],
    ],
    [
      [
        { url: 'svg', isVector: true },
        { url: 'ico', sizes: '32x32' },
      ],
      ['svg'],
    ],
    [
      [
        { url: 'light', colorScheme: 'light' },
        { url: 'dark', colorScheme: 'dark' },
      ],
      ['light', 'dark'],
    ],
    [[{ url: 'badge', kind: 'manifestIcon', purpose: 'monochrome' }], []],
    [[{ url: '/favicon.ico', isFallback: true }], ['/favicon.ico']],
  ]
  for (const [declared, planned] of cases) assert.deepEqual(await plan(declared), planned)
  assert.deepEqual(await plan(cases[2]?.[0] ?? [], 'dark'), ['dark', 'light'])
})

test("a site's other pages load no icon again and show it, each scheme and size its own", async () => {
  const { observe, shown } = await testSites()
  const icons = [
    { url: 'https://a.test/light.png', colorScheme: 'light', sizes: '48x48' },
    { url: 'https://a.test/dark.png', colorScheme: 'dark', sizes: '48x48' },
    { url: 'https://a.test/touch.png', kind: 'appleTouchIcon' },
  ] as const
  const planned = await observe('https://a.test/', icons, { aliasUrls: ['http://short.test/'] })
  assert.deepEqual(planned.toSorted(), icons.map(({ url }) => url).toSorted())
  assert.deepEqual(await observe('https://a.test/second', icons), [])
  const seen = ['https://a.test/', 'https://a.test/never-seen', 'http://short.test/'].map((url) => shown(url))
  assert.deepEqual(await Promise.all(seen), [1, 1, 1])
  assert.equal(await shown('https://a.test/', 'sign', 'dark'), 2)
  assert.equal(await shown('https://a.test/', 'tile', 'dark'), 3)
  assert.equal(await shown('http://a.test/'), undefined)
})

test('an icon that can not be had is not asked for by every page, and the next best takes its place', async () => {
  const { observe, shown } = await testSites()
  const icons = [
    { url: 'broken', sizes: '48x48' },
    { url: 'whole', sizes: '16x16' },
  ]
  assert.deepEqual(await observe('https://a.test/', icons, { missing: ['broken'] }), ['broken'])
  assert.deepEqual(await observe('https://a.test/', icons), ['whole'])
  assert.equal(await shown('https://a.test/'), 2)
})

test('a page that names only a small icon has the large one of its site', async () => {
  const { observe, shown } = await testSites()
  const large = { url: 'large', kind: 'manifestIcon' } as const
  await observe('https://a.test/', [{ url: 'small' }, large])
  for (const page of ['https://a.test/', 'https://a.test/second']) {
    await observe(page, [{ url: 'small' }])
    assert.deepEqual([await shown(page), await shown(page, 'tile')], [1, 2])
  }
  await observe('https://a.test/shop', [{ url: 'other' }])
  assert.equal(await shown('https://a.test/shop', 'tile'), 1)
})

test('a page without an icon has none from another page of its host', async () => {
  const { observe, shown } = await testSites()
  const [manual, wiki] = ['https://a.test/manual/', 'https://a.test/wiki/']
  await observe(manual, [{ url: 'manual' }])
  assert.equal(await shown(wiki), 1)
  await observe(wiki, [{ url: '/favicon.ico', isFallback: true }], { missing: ['/favicon.ico'] })
  assert.deepEqual([await shown(manual), await shown(wiki)], [1, undefined])
})

test('a letter stands on the same colour for every page of a site', async () => {
  const { call } = await testSites()
  const use = { siteIdentity, pixelSize: 32, minimumPixelSize: 16, colorScheme: 'dark' } as const
  const [one, other] = await Promise.all(
    ['https://www.a.test/x', 'http://a.test/'].map((url) => call(calls.getIconDisplay, { ...use, url })),
  )
  assert.deepEqual(one, other)
  assert.deepEqual([one?.fallbackLabel, one?.iconBytes], ['a.test', undefined])
})

test('with its last use everything about a site is gone from the files', async () => {
  const { call, core, folder, observe, visit, shown } = await testSites()
  const clear = () => call(clearBrowserData, { history, timeRange: 'all', categories: ['history'] })
  const [secret, kept] = ['https://secret.test/', 'https://kept.test/']
  for (const site of [secret, kept]) {
    visit(`${site}page`)
    const icons = [{ url: `${site}icon` }, { url: `${site}missing`, kind: 'appleTouchIcon' }] as const
    await observe(`${site}page`, icons, { missing: [`${site}missing`] })
    const cover = { siteIdentity, pageUrl: `${site}page`, coverUrl: `${site}cover`, isPinned: false }
    await call(calls.observeCover, { ...cover, image: new Uint8Array(9) })
  }
  const { id } = await call(addBookmark, { bookmarks, url: `${kept}other`, title: 'Kept' })
  await clear()
  assert.deepEqual([await shown(`${secret}page`), await shown(`${kept}other`)], [undefined, 1])
  assert.equal(await call(calls.getPageMetadata, { siteIdentity, pageUrl: `${kept}page` }), undefined)
  assert.equal(await call(calls.hasFreshCover, { siteIdentity, coverUrl: `${kept}cover` }), false)
  const holds = (name: string) =>
    readdirSync(folder).filter((file) => readFileSync(join(folder, file)).includes(name))
  assert.deepEqual(holds('secret.test'), [])

  await call(removeBookmark, { bookmarks, nodeId: id })
  // Whoever quits at once leaves nothing either.
  core.close()
  assert.deepEqual(holds('kept.test'), [])
})

test('covers are kept for bookmarks; of the others the oldest go', async () => {
  const { call, db } = await testSites()
  const observe = (coverUrl: string, image?: Uint8Array) => {
    const cover = { siteIdentity, pageUrl: 'https://a.test/', coverUrl, isPinned: false, image }
    return call(calls.observeCover, cover)
  }
  await observe('pinned', new Uint8Array(9))
  assert.equal(await call(calls.setCoverPinned, { siteIdentity, coverUrl: 'pinned', isPinned: true }), true)
  assert.equal(await call(calls.setCoverPinned, { siteIdentity, coverUrl: 'none', isPinned: true }), false)
  for (const [minute, name] of ['old', 'middle', 'new'].entries()) {
    const fetchedAtMs = Date.now() - (9 - minute) * 60_000
    db().run(
      `INSERT INTO site_cover (url, page_url, image, is_pinned, fetched_at_ms)
        VALUES (?, '', zeroblob(8000000), 0, ?)`,
      name,
      fetchedAtMs,
    )
  }
  await observe('missing')
  const left = db().all<{ url: string }>('SELECT url FROM site_cover ORDER BY url')
  assert.deepEqual(
    left.map(({ url }) => url),
    ['middle', 'missing', 'new', 'pinned'],
  )
})

test('clearing the cache removes the pictures, and they count as what they are', async () => {
  const { call, observe, shown } = await testSites()
  await observe('https://a.test/other', [{ url: 'icon' }])
  await observe('https://a.test/', [{ url: 'icon' }])
  assert.equal((await call(getStorageUsage)).iconBytes1, BigInt(png(1).length))
  await call(clearImageCache)
  assert.deepEqual(
    [(await call(getStorageUsage)).iconBytes1, await shown('https://a.test/')],
    [0n, undefined],
  )
  assert.deepEqual(await observe('https://a.test/', [{ url: 'icon' }]), ['icon'])
  assert.equal(await shown('https://a.test/other'), 1)
})
