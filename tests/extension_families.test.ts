import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { after, test } from 'node:test'
import type { PageLoadFailure } from '../app/browser/tabs/load_failure.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestPanels } from './extension_families_window.tsx'
import { startTestStore, testExtension } from './extension_packages.ts'
import type { TestExtensions } from './extensions_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testExtensions: TestExtensions
declare const testPanels: TestPanels
declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/extension_families_window.tsx')
after(() => rmSync(folder, { recursive: true }))

async function openWith(t: Parameters<typeof startTestStore>[0], ...names: readonly string[]) {
  const extensions = names.map(testExtension)
  const store = await startTestStore(t, extensions)
  const tabs = await TabsWindow.open(t, folder)
  await tabs.browser.window.waitForSelector('[data-extensions="ready"]')
  for (const { id } of extensions)
    await tabs.run((url, of) => testExtensions.install(url, of), store.packageUrl(id), id)
  return { tabs, ids: extensions.map(({ id }) => id) }
}

test('an extension works with windows, cookies, bookmarks, downloads and the rights that it asks for', async (t) => {
  const site = await startTestSite(t, {
    '/desk': (_, response) => {
      response.writeHead(200, {
        'content-type': 'text/html',
        'set-cookie': 'person=ann; HttpOnly; SameSite=Strict',
      })
      response.end(`<!doctype html><title>Work at the desk</title><iframe srcdoc="Note"></iframe><iframe id="made">
        </iframe><script>made.src = URL.createObjectURL(new Blob(['Made'], { type: 'text/html' }))</script>`)
    },
    '/me': ({ headers }, response) => response.end(headers.cookie),
    '/file': (_, response) => response.end('four'),
  })
  const { tabs, ids } = await openWith(t, 'workbench')
  const [id] = ids as [string]
  const ask = (step: string) => tabs.run((of, name) => testPanels.ask(of, name), id, step)
  assert.equal(await ask('cookieAlone'), 'kept')
  await tabs.load(site.url('/desk'))

  assert.equal(await ask('connect'), true)
  assert.deepEqual(await ask('windows'), [[[true, false, ['/desk']]], 1, 1, 'No browser window 1000001.'])
  assert.deepEqual(await ask('smallWindow'), ['popup', false, true])
  assert.deepEqual(await ask('tabs'), [[1, 0, 1, 0, 1], 'about:blank', false])
  assert.deepEqual(await ask('missing'), [
    'undefined',
    'undefined',
    1,
    'chrome.tabs.discard is not available in this browser',
    [],
  ])
  assert.equal(await ask('menus'), 'tools')
  assert.equal(await ask('file'), 200)
  assert.deepEqual(await ask('ownPage'), [
    'Workbench',
    [
      ['POPUP', false],
      ['TAB', true],
    ],
  ])
  assert.deepEqual(await ask('badge'), ['one', 'all'])
  await eventually(
    () => ask('frames'),
    ['about:', 'blob:', 'http:'].map((protocol) => [protocol, true]),
  )
  const page = await tabs.page(site.url('/desk'))
  await page.evaluate(() => history.pushState(0, '', '/next'))
  await tabs.until(site.url('/next'))
  await page.evaluate(() => history.back())
  await tabs.until(site.url('/desk'))
  await page.evaluate(() => void setTimeout(() => location.reload()))
  await eventually(
    () => ask('changes'),
    [
      ['loading', '/desk'],
      ['complete'],
      ['loading', '/next'],
      ['complete'],
      ['loading', '/desk'],
      ['complete'],
      ['loading'],
      ['complete'],
    ],
  )
  assert.deepEqual(await ask('cookies'), [
    'ann',
    true,
    'person=ann',
    ['note', 'person'],
    null,
    'No host permissions for cookies at url: "https://elsewhere.invalid/".',
  ])
  assert.deepEqual(await ask('bookmarks'), [
    1,
    ['Work at the desk'],
    'A nonempty bookmark folder requires removeTree',
    0,
    'Renamed',
  ])
  assert.deepEqual(await ask('downloads'), ['complete', 4, 'notes.txt', true])
  const allowing = tabs.browser.window.locator('[data-testid="browser-extension-permission-allow"]').click()
  assert.deepEqual(await ask('permissions'), [
    true,
    'Only permissions specified in the manifest may be requested.',
    true,
    true,
    true,
    false,
    'You cannot remove required permissions.',
  ])
  await allowing
})

test('an extension filters requests by its rules, and the person can change them at any time', async (t) => {
  const script = (name: string) => (_: unknown, response: ServerResponse) => {
    response.writeHead(200, { 'content-type': 'text/javascript' })
    response.end(`ran.push('${name}')`)
  }
  const page = `<!doctype html><title>Page</title><script>ran = []</script>
    <script src="/ads/banner.js?1"></script><script src="/ads/needed.js"></script><script src="/counter.js"></script>
    <script>
      const picture = new Image()
      const shown = new Promise((resolve) => {
        picture.onload = () => resolve('picture')
        picture.onerror = () => resolve('no picture')
      })
      picture.src = '/picture.svg'
      fetch('/data').then(async (answer) => {
        ran.push(await answer.text(), answer.headers.get('x-answer'), await shown)
        document.documentElement.dataset.ran = JSON.stringify(ran)
      })
    </script>`
  const site = await startTestSite(t, {
    '/page': page,
    '/page2': page,
    '/page3': page,
    '/forbidden': '<!doctype html><title>Forbidden</title>',
    '/ads/banner.js': script('banner'),
    '/ads/needed.js': script('needed'),
    '/counter.js': script('counter'),
    '/picture.svg': (_, response) => {
      response.writeHead(200, { 'content-type': 'image/svg+xml' })
      response.end('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>')
    },
    '/data': ({ headers }, response) => {
      response.writeHead(200, { 'x-answer': 'seen' })
      response.end(String(headers['x-person']))
    },
  })
  const { tabs, ids } = await openWith(t, 'blocker')
  const [id] = ids as [string]
  const ranIn = async (path: string) => {
    await tabs.load(site.url(path))
    const shown = await tabs.page(site.url(path))
    await shown.waitForFunction('document.documentElement.dataset.ran', { polling: 20 })
    return JSON.parse((await shown.evaluate('document.documentElement.dataset.ran')) as string)
  }
  const ask = (step: string) => tabs.run((of, name) => testPanels.ask(of, name), id, step)

  assert.deepEqual(await ranIn('/page'), ['needed', 'instead of the counter', 'hidden', null, 'picture'])
  await tabs.load(site.url('/forbidden'))
  const refused = () =>
    tabs.run(() => (testTabs.tabInFront().state.error as PageLoadFailure | undefined)?.request.url)
  await eventually(refused, site.url('/forbidden'))
  assert.deepEqual(await ask('letSiteThrough'), [
    1,
    'Rule with id 1 does not have a unique ID.',
    { isSupported: false, reason: 'syntaxError' },
  ])
  assert.deepEqual(await ranIn('/page2'), ['banner', 'needed', 'counter', 'undefined', 'seen', 'picture'])
  assert.deepEqual(await ask('blockPictures'), ['pictures'])
  assert.deepEqual(await ranIn('/page3'), ['banner', 'needed', 'counter', 'undefined', 'seen', 'no picture'])
  await eventually(async () => {
    const issues = await tabs.run((of) => testExtensions.issues(of), id)
    return issues.map(({ code, count }) => [code, count])
  }, [['rules_skipped', 1]])
})

test('a panel of an extension works in a page that lets in nothing of others', async (t) => {
  const site = await startTestSite(t, {
    '/strict': (_, response) => {
      response.writeHead(200, {
        'content-type': 'text/html',
        'content-security-policy': "default-src 'none'; frame-src 'self'; img-src 'none'",
      })
      response.end('<!doctype html><title>Strict</title><p style="position: fixed">Text')
    },
  })
  const { tabs } = await openWith(t, 'notes')
  await tabs.load(site.url('/strict'))
  const page = await tabs.page(site.url('/strict'))
  const wanted = [
    'Saved: milk Strict,chrome-extension:,true,12',
    'another tab',
    'echo of the port',
    'stored: milk',
    'the pen is there',
  ]
  const notes = async () => JSON.parse(String(await page.evaluate('document.documentElement.dataset.notes')))
  await eventually(notes, wanted)
  const shown = await page.evaluate(() => {
    const text = document.querySelector('div')?.shadowRoot?.querySelector('b') as Element
    const { position, opacity } = getComputedStyle(text)
    const ofPage = getComputedStyle(document.querySelector('p') as Element).position
    return { position, opacity, ofPage }
  })
  assert.deepEqual(shown, { position: 'fixed', opacity: '0.5', ofPage: 'static' })
})
