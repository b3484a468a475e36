import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { type Browser, openBrowser } from '../host/browser.ts'
import { buildTestWindow } from './build_test_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/tabs_window.ts')
after(() => rmSync(folder, { recursive: true }))

/** The browser with its workspace; opened again on the same profile, it shows what the first one left. */
class TabsWindow {
  readonly browser: Browser

  constructor(browser: Browser) {
    this.browser = browser
  }

  static async open(t: TestContext, profile = newProfile(), urls: string[] = []): Promise<TabsWindow> {
    const browser = await openBrowser(
      { headless: true, urls, profile, size: { width: 1000, height: 800 } },
      folder,
    )
    if (!browser) throw new Error('another browser has this profile')
    t.after(() => browser.close())
    await browser.window.waitForSelector('[data-startup="ready"]')
    return new TabsWindow(browser)
  }

  run<A extends unknown[], R>(work: (...details: A) => R, ...details: A): Promise<Awaited<R>> {
    return this.browser.window.evaluate(work as never, ...(details as unknown[] as never[])) as Promise<
      Awaited<R>
    >
  }

  /** The live page in front, once it shows the address and has ended loading. */
  async page(url: string): Promise<Page> {
    await this.until(url)
    const target = await this.browser.chromium.waitForTarget((candidate) => candidate.url() === url)
    return target.asPage()
  }

  async until(url: string): Promise<void> {
    await this.browser.window.waitForFunction(
      (wanted) => {
        const { state, page } = testTabs.tabInFront()
        return !state.isLoading && page?.getUrl() === wanted && testTabs.effectiveUrl(state) === wanted
      },
      { polling: 20, timeout: 20_000 },
      url,
    )
  }

  /** Where the tab in front has been, the current entry in brackets, as the window shows it and the core stores it. */
  async history(origin: string): Promise<string> {
    const [shown, stored] = await this.run(async () => {
      const tab = testTabs.tabInFront()
      await tab.navigation.stored.written()
      const record = await testTabs.tabServiceClient.getTab(tab.id)
      if (record.outcome !== 'success') throw new Error('the tab is not stored')
      const print = (entries: readonly { url: string }[], current: number | undefined) =>
        entries.map(({ url }, index) => (index === current ? `[${url}]` : url)).join(' ')
      const { entries, currentIndex } = tab.state.history
      return [
        print(entries, currentIndex),
        print(record.value.navigationEntries, record.value.currentHistoryIndex),
      ]
    })
    assert.equal(shown, stored)
    return shown.replaceAll(origin, '')
  }
}

const pages = {
  '/a': '<title>Page A</title><a id="link" href="/b">b</a><a id="redirect" href="/redirect">r</a>',
  '/b': '<title>Page B</title><a id="fragment" href="#part">p</a><a id="script" href="/replaces">s</a>',
  '/redirect': (_: unknown, response: import('node:http').ServerResponse) =>
    void response.writeHead(302, { location: '/b' }).end(),
  '/replaces': '<script>location.replace("/a")</script>',
}

test('the way back leads through links, redirects, fragments and steps of scripts, also after a restart', async (t) => {
  const site = await startTestSite(t, pages)
  const profile = newProfile()
  const window = await TabsWindow.open(t, profile)
  assert.deepEqual(await window.run(() => testTabs.summary()), ['normal [vexlan://home]', 'private'])

  await window.run((url) => void testTabs.tabInFront().navigation.load({ url }), site.url('/a'))
  await (await window.page(site.url('/a'))).click('#redirect')
  await (await window.page(site.url('/b'))).click('#fragment')
  const fragment = await window.page(site.url('/b#part'))
  await fragment.evaluate(() => history.pushState({}, '', '/pushed'))
  await (await window.page(site.url('/pushed'))).click('#script')
  await window.until(site.url('/a'))
  assert.equal(await window.history(site.origin), 'vexlan://home /a /b /b#part /pushed [/a]')

  const go = (steps: -1 | 1) => window.run((count) => testTabs.tabInFront().navigation.go(count), steps)
  await go(-1)
  await window.until(site.url('/pushed'))
  await go(-1)
  await window.until(site.url('/b#part'))
  await go(1)
  await window.until(site.url('/pushed'))
  await go(-1)
  await window.until(site.url('/b#part'))
  assert.equal(await window.history(site.origin), 'vexlan://home /a /b [/b#part] /pushed /a')

  await window.browser.close()
  const again = await TabsWindow.open(t, profile)
  await again.until(site.url('/b#part'))
  assert.equal(await again.history(site.origin), 'vexlan://home /a /b [/b#part] /pushed /a')
  const goAgain = (steps: -1 | 1) => again.run((count) => testTabs.tabInFront().navigation.go(count), steps)
  await goAgain(-1)
  await again.until(site.url('/b'))
  await goAgain(-1)
  await again.until(site.url('/a'))
  await goAgain(1)
  await again.until(site.url('/b'))
  assert.equal(await again.history(site.origin), 'vexlan://home /a [/b] /b#part /pushed /a')
  await goAgain(-1)
  await (await again.page(site.url('/a'))).click('#link')
  await again.until(site.url('/b'))
  assert.equal(await again.history(site.origin), 'vexlan://home /a [/b]')
  await goAgain(-1)
  await again.until(site.url('/a'))
  await goAgain(-1)
  assert.equal(await again.history(site.origin), '[vexlan://home] /a /b')
  await goAgain(1)
  await again.until(site.url('/a'))
})
