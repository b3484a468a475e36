import type { Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import type { TestTabs } from './tabs_window.ts'
import { openTestBrowser } from './test_browser.ts'
import type { TestEnd } from './test_end.ts'

declare const testTabs: TestTabs

interface TabsWindowOptions {
  readonly profile?: string
  readonly urls?: readonly string[]
  readonly withoutExtensions?: boolean
}

/**
 * The real browser with its workspace and the program `tests/tabs_window.ts`, or one that imports it. Opened again on
 * the same profile, it shows what the first one left.
 */
export class TabsWindow {
  readonly browser: Browser

  constructor(browser: Browser) {
    this.browser = browser
  }

  static async open<W extends TabsWindow>(
    this: new (
      browser: Browser,
    ) => W,
    test: TestEnd,
    folder: string,
    options: TabsWindowOptions = {},
  ): Promise<W> {
    return new this(await openTestBrowser(test, { folder, ...options }))
  }

  /** Runs in the window. */
  run<A extends unknown[], R>(work: (...details: A) => R, ...details: A): Promise<Awaited<R>> {
    const given = details as unknown[] as never[]
    return this.browser.window.evaluate(work as never, ...given) as Promise<Awaited<R>>
  }

  /** In the tab in front; resolves when the page is there. */
  async load(url: string): Promise<void> {
    await this.run((address) => testTabs.tabInFront().navigation.load({ url: address }), url)
    await this.until(url)
  }

  /** The tab in front shows the address and has ended loading. */
  until(url: string): Promise<void> {
    return this.run((address) => testTabs.untilShown(address), url)
  }

  /** The page itself, as the developer protocol sees it. */
  async page(url: string): Promise<Page> {
    const target = await this.browser.chromium.waitForTarget((candidate) => candidate.url() === url)
    return target.asPage()
  }
}
