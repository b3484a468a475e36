import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, type TestContext, test } from 'node:test'
import type { Frame, Page } from 'puppeteer-core'
import { Database } from '../core/runtime/database.ts'
import { loadUnpacked } from '../engine/extension_runtime/extension_link.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import { startTestStore, testExtension, withFiles } from './extension_packages.ts'
import type { TestExtensions } from './extensions_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testExtensions: TestExtensions
declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/extensions_window.ts')
after(() => rmSync(folder, { recursive: true }))

async function openWindow(
  test: TestContext,
  profile: string,
  withoutExtensions = false,
): Promise<TabsWindow> {
  const tabs = await TabsWindow.open(test, folder, { profile, withoutExtensions })
  await tabs.browser.window.waitForSelector('[data-extensions="ready"]')
  return tabs
}

/** What extensions have left in the page, once all of that is there. */
async function marks(page: Page | Frame, ...names: readonly string[]): Promise<Record<string, unknown>> {
  const isThere = (wanted: readonly string[]) =>
    wanted.every((name) => name in document.documentElement.dataset)
  // A hidden page draws no frames.
  await page.waitForFunction(isThere, { polling: 20 }, names)
  const found = await page.evaluate(() => ({ ...document.documentElement.dataset }))
  return Object.fromEntries(names.map((name) => [name, JSON.parse(found[name] as string)]))
}

/** All that a web page can try. */
function lookForExtension(ids: readonly string[]): Promise<readonly unknown[]> {
  const load = (name: 'img' | 'script' | 'link', address: string) =>
    new Promise((resolve) => {
      const part = document.createElement(name)
      part.onload = () => resolve('load')
      part.onerror = () => resolve('error')
      Object.assign(part, name === 'link' ? { rel: 'stylesheet', href: address } : { src: address })
      document.body.append(part)
    })
  return Promise.all(
    ids.map(async (id) => {
      const at = (file: string) => `chrome-extension://${id}/${file}`
      const fetched = await fetch(at('shown/panel.html')).then(
        () => 'answer',
        (error: Error) => error.message,
      )
      // biome-ignore lint/suspicious/noExplicitAny: Chromium's own.
      const { runtime } = (globalThis as any).chrome ?? {}
      return [
        fetched,
        await load('script', at('shown/panel.js')),
        await load('link', at('page.css')),
        await load('img', at('manifest.json')),
        typeof runtime?.sendMessage,
      ]
    }),
  )
}

const colorOf = (selector: string) => getComputedStyle(document.querySelector(selector) as Element).color

test('an extension from a store works in pages, strict ones too, and goes on after a restart', async (t) => {
  const site = await startTestSite(t, {
    '/strict': (_, response) => {
      response.writeHead(200, {
        'content-type': 'text/html',
        'content-security-policy':
          "script-src 'nonce-page'; style-src 'none'; require-trusted-types-for 'script'; trusted-types 'none'",
      })
      response.end(`<!doctype html><title>Strict</title><script nonce="page">
        document.documentElement.dataset.seen = JSON.stringify([window.ofExtension, typeof begunAt])
        document.adoptedStyleSheets = []</script><p>Text<iframe src="/inner"></iframe>`)
    },
    '/inner': '<!doctype html><title>Inner</title><p>Inner text',
    '/plain': '<!doctype html><title>Plain</title><p>Text</p><a href="/strict" target="_blank">Strict</a>',
  })
  const extension = testExtension('page_marks')
  const offered = [extension]
  const store = await startTestStore(t, offered)
  const profile = newProfile()

  let tabs = await openWindow(t, profile)
  const install = () =>
    tabs.run((url, id) => testExtensions.install(url, id), store.packageUrl(extension.id), extension.id)
  assert.equal(await install(), 'Page marks')

  const open = async (path: string) => {
    await tabs.load(site.url(path))
    return tabs.page(site.url(path))
  }
  const page = await open('/strict')
  assert.deepEqual(await marks(page, 'seen', 'begun', 'has', 'count', 'answer', 'visits', 'panel'), {
    seen: ['page', 'undefined'],
    begun: ['before the page', 'Hello you', '1.0', 'undefined'],
    has: ['de', 'function', 'function', true],
    count: ['count', 1],
    answer: { tab: 'number', frameId: 0, path: '/strict' },
    visits: 'number',
    panel: ['Panel', 'closed'],
  })
  await page.waitForFunction(`(${colorOf})('p') === 'rgb(1, 2, 3)'`, { polling: 20 })
  const inner = await page.waitForFrame(site.url('/inner'))
  await inner.waitForFunction(`(${colorOf})('p') === 'rgb(1, 2, 3)'`, { polling: 20 })
  const plain = await open('/plain')
  assert.equal(await plain.evaluate(colorOf, 'p'), 'rgb(0, 0, 0)')
  const [known, unknown] = await plain.evaluate(lookForExtension, [extension.id, 'a'.repeat(32)])
  assert.deepEqual(known, unknown)

  const whatWasLeft = async () => {
    await open('/plain')
    return (await marks(await open('/strict'), 'left')).left
  }
  await eventually(whatWasLeft, '/strict')

  const errors: unknown[] = []
  page.on('pageerror', (error) => errors.push(error))

  /** A worker that the engine ends too soon hears the same again. */
  const whatWasTold = async () => {
    await open('/plain')
    const { begun, events } = await marks(await open('/strict'), 'begun', 'events')
    return { begun, events: [...new Set(events as readonly string[])] }
  }
  /** The worker hears of them while pages are loading. */
  const untilTold = async (count: number): ReturnType<typeof whatWasTold> => {
    const told = await whatWasTold()
    return told.events.length < count ? untilTold(count) : told
  }
  await untilTold(1)
  assert.deepEqual(errors, [])
  const db = new Database(join(profile, 'support', 'vexlan.sqlite'))
  // Until then the next start would say "installed" again.
  await eventually(
    () => db.get<{ value: string }>("SELECT value FROM extension_kept WHERE name = 'version'")?.value,
    '"1.0"',
  )
  db.close()
  await tabs.browser.close()
  tabs = await openWindow(t, profile)
  assert.deepEqual(await untilTold(2), {
    begun: ['before the page', 'Hello you', '1.0', 'undefined'],
    events: ['install', 'startup'],
  })

  offered[0] = withFiles(extension, {
    'manifest.json': String(extension.files['manifest.json']).replace('"1.0"', '"1.1"'),
  })
  await install()
  assert.deepEqual(await untilTold(3), {
    begun: ['before the page', 'Hello you', '1.1', 'undefined'],
    events: ['install', 'startup', 'update 1.0'],
  })

  offered[0] = withFiles(extension, {
    'manifest.json': String(extension.files['manifest.json']).replace(
      '"1.0"',
      '"1.2", "minimum_chrome_version": "9999"',
    ),
  })
  await assert.rejects(install(), /version/i)
  assert.deepEqual(await whatWasTold(), {
    begun: ['before the page', 'Hello you', '1.1', 'undefined'],
    events: ['install', 'startup', 'update 1.0'],
  })

  // In a tab that a link opens, too.
  await (await open('/plain')).click('a')
  const linked = await marks(await tabs.page(site.url('/strict')), 'seen', 'begun')
  assert.deepEqual(linked, {
    seen: ['page', 'undefined'],
    begun: ['before the page', 'Hello you', '1.1', 'undefined'],
  })

  await tabs.run((id) => testExtensions.setEnabled(id, false), extension.id)
  await open('/plain')
  const off = await open('/strict')
  assert.deepEqual(await marks(off, 'seen'), { seen: [null, 'undefined'] })
  assert.equal(await off.evaluate(colorOf, 'p'), 'rgb(0, 0, 0)')
})

test('an extension sees the tabs and not the window, and runs scripts and styles where it may', async (t) => {
  const site = await startTestSite(t, {
    '/help':
      '<!doctype html><title>Help</title><script>ofPage = 5; ({ dataset } = document.documentElement); dataset.isLater = "start" in dataset</script><h1>Text</h1>',
  })
  const helper = testExtension('tab_helper')
  const extension = withFiles(helper, {
    'manifest.json': String(helper.files['manifest.json']).replace('"scripting"', '"scripting", "offscreen"'),
    'picture.svg': '<svg xmlns="http://www.w3.org/2000/svg"><script href="close_all.js"></script></svg>',
    'close_all.js': 'chrome.tabs.query({}).then((tabs) => chrome.tabs.remove(tabs.map(({ id }) => id)))',
    'frames.html': '<!doctype html><title>Frames</title><script src="frames.js"></script>',
    'frames.js': `(${lookForTabs})()`,
    'unseen.html': '<!doctype html><title>Unseen</title><script src="frames.js"></script>',
    'named.html': '<!doctype html><script src="named.js"></script>',
    'named.js': 'const browser = chrome; document.title = typeof browser.tabs.query',
  })
  const settings = testExtension('settings')
  const startScript = { matches: ['<all_urls>'], js: ['start.js'], run_at: 'document_start' }
  const other = withFiles(settings, {
    'manifest.json': String(settings.files['manifest.json']).replace(
      '"options_ui"',
      `"content_scripts": [${JSON.stringify(startScript)}], "options_ui"`,
    ),
    'start.js': `const { dataset } = document.documentElement
      dataset.start = 1
      chrome.runtime.sendMessage('asked').then((answer) => (dataset.asked = JSON.stringify(answer)))`,
    // Nobody has touched it yet.
    'worker.js': `const asked = chrome.permissions.request({ permissions: ['bookmarks'] }).catch(String)
      chrome.runtime.onMessage.addListener((_, sender, respond) => {
        asked.then(respond)
        return true
      })`,
  })
  const store = await startTestStore(t, [extension, other])
  const profile = newProfile()
  let tabs = await openWindow(t, profile)
  const install = (id: string) =>
    tabs.run((url, wanted) => testExtensions.install(url, wanted), store.packageUrl(id), id)
  await install(extension.id)
  await tabs.load(site.url('/help?first'))
  await marks(await tabs.page(site.url('/help?first')), 'found')
  // With each one that it loads, the engine gives all others its own `chrome` again.
  await install(other.id)
  await tabs.load(site.url('/help'))
  const page = await tabs.page(site.url('/help'))
  assert.deepEqual((await marks(page, 'found')).found, {
    title: 'Help',
    picture: 'chrome.tabs.captureVisibleTab is not available in this browser',
    ofPage: 5,
    heard: 'hello back',
    elsewhere: 'No tab with id: 1001.',
    tabs: [[true, '/help', 'Help']],
  })
  assert.deepEqual(await marks(page, 'start', 'isLater', 'asked'), {
    start: 1,
    isLater: true,
    asked: 'Error: This function must be called during a user gesture',
  })
  await eventually(() => page.evaluate(colorOf, 'h1'), 'rgb(7, 8, 9)')
  await eventually(async () => {
    const issues = await tabs.run((id) => testExtensions.issues(id), extension.id)
    return issues.map(({ relatedApi }) => relatedApi)
  }, ['tabs.captureVisibleTab'])

  const load = async (name: string, worker: string) => {
    const folder = mkdtempSync(join(tmpdir(), 'vexlan-stray-'))
    t.after(() => rmSync(folder, { recursive: true }))
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ ...strayManifest, name }))
    writeFileSync(join(folder, 'worker.js'), worker)
    await loadUnpacked(tabs.browser.chromium, folder)
  }
  const showPage = (name: string) =>
    tabs.run(
      (id, file) => {
        const frame = document.createElement('iframe')
        frame.setAttribute('sandbox', 'allow-scripts allow-same-origin')
        frame.src = `chrome-extension://${id}/${file}`
        document.body.append(frame)
      },
      extension.id,
      name,
    )
  await showPage('frames.html')
  const frames = await tabs.browser.window.waitForFrame((frame) => frame.url().endsWith('frames.html'))
  assert.deepEqual((await marks(frames, 'found')).found, [])
  await load('Another', '')
  assert.deepEqual(await frames.evaluate(framesWithTabs), [])
  const unseen = await tabs.browser.chromium.waitForTarget((target) => target.url().endsWith('unseen.html'))
  assert.deepEqual((await marks(await unseen.asPage(), 'found')).found, [])
  await showPage('picture.svg')
  await tabs.run(() => testTabs.until(() => testTabs.summary().join() === 'normal,private'))

  // One that has found a way past our scripts, or never had them.
  await tabs.run(async (url) => {
    const windowId = testTabs.store.get(testTabs.workspaceGraphProvider).windows[0]?.id as string
    await testTabs.openTab({ windowId, url, focus: true })
    await testTabs.focusWindow(windowId)
  }, site.url('/help'))
  await tabs.until(site.url('/help'))
  await load('Stray', `(${closeWindow})()`)
  await tabs.run(
    (id) => testTabs.until(async () => (await testExtensions.issues(id)).at(-1)?.code === 'all_stopped'),
    extension.id,
  )
  assert.deepEqual(await tabs.run(() => testTabs.summary()), [`normal [${site.url('/help')}]`, 'private'])

  process.kill(tabs.browser.processId, 'SIGTRAP')
  assert.equal(await tabs.browser.closed, 'lost')
  tabs = await openWindow(t, profile, true)
  await tabs.until(site.url('/help'))
  const stopped = await tabs.run((id) => testExtensions.issues(id), extension.id)
  assert.deepEqual(
    stopped.map(({ code }) => code),
    ['all_stopped'],
  )
})

/** In frames that have no script of ours, and in frames that have been touched before they had anything. */
async function lookForTabs(): Promise<void> {
  const page = URL.createObjectURL(new Blob(['<p>Text'], { type: 'text/html' }))
  const found: string[] = []
  for (const src of [page, 'manifest.json', 'frames.js', '_generated_background_page.html'])
    for (const isTouched of [true, false]) {
      const frame = document.createElement('iframe')
      frame.src = src
      document.documentElement.append(frame)
      if (isTouched)
        for (const name of ['chrome', 'browser']) Reflect.deleteProperty(frame.contentWindow as Window, name)
      await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
      // biome-ignore lint/suspicious/noExplicitAny: Chromium's own.
      const { chrome, browser } = frame.contentWindow as any
      for (const root of [chrome, browser])
        if (await root?.tabs?.query?.({})) found.push(`${src} ${isTouched}`)
    }
  const named = document.createElement('iframe')
  named.src = 'named.html'
  document.documentElement.append(named)
  await new Promise((resolve) => named.addEventListener('load', resolve, { once: true }))
  if (named.contentDocument?.title !== 'function') found.push('no name of its own')
  // Nobody has replaced anything there.
  const untouched = document.createElement('iframe')
  document.documentElement.append(untouched)
  for (const src of [page, 'about:blank', 'manifest.json'])
    if (untouched.contentWindow?.open(src)) found.push('a window of its own')
  // biome-ignore lint/suspicious/noExplicitAny: Chromium's own.
  const { offscreen } = (globalThis as any).chrome
  if (document.title === 'Frames')
    await offscreen.createDocument({ url: 'unseen.html', reasons: ['DOM_PARSER'], justification: 'Another.' })
  document.documentElement.dataset.found = JSON.stringify(found)
}

async function framesWithTabs(): Promise<readonly string[]> {
  const found: string[] = []
  for (const { src, contentWindow } of document.querySelectorAll('iframe')) {
    // biome-ignore lint/suspicious/noExplicitAny: Chromium's own.
    const { chrome, browser } = contentWindow as any
    for (const root of [chrome, browser])
      if (!src.endsWith('named.html') && (await root?.tabs?.query?.({}))) found.push(src)
  }
  return found
}

const strayManifest = { manifest_version: 3, version: '1', background: { service_worker: 'worker.js' } }

async function closeWindow(): Promise<void> {
  // biome-ignore lint/suspicious/noExplicitAny: Chromium's own.
  const { tabs } = (globalThis as any).chrome
  const [window] = await tabs.query({})
  await tabs.update(window.id, { url: 'https://elsewhere.invalid/' })
  setInterval(() => tabs.remove(window.id), 100)
}
