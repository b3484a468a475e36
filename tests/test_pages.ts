import { rmSync } from 'node:fs'
import { after } from 'node:test'
import type { JSHandle, Page } from 'puppeteer-core'
import type { WebViewParams } from '../app/webview/page_view.ts'
import type { WebViewEvents } from '../app/webview/web_view_events.ts'
import type { Browser } from '../host/browser.ts'
import { buildTestWindow } from './build_test_window.ts'
import type { OpenPage, TestPages } from './page_window.ts'
import { openTestBrowser } from './test_browser.ts'

declare const testPages: TestPages

/**
 * The real browser with a window that shows pages and nothing else; the tests of a file share it. Another program in
 * its place imports `page_window.ts`.
 */
export async function openPageWindow(program = 'tests/page_window.ts'): Promise<PageWindow> {
  const folder = await buildTestWindow(program)
  after(() => rmSync(folder, { recursive: true }))
  return new PageWindow(await openTestBrowser({ after }, { folder }))
}

class PageWindow {
  readonly browser: Browser

  constructor(browser: Browser) {
    this.browser = browser
  }

  async open(params: WebViewParams = {}): Promise<TestPage> {
    const handle = await this.browser.window.evaluateHandle((given) => testPages.open(given), params)
    return new TestPage(this.browser, handle)
  }
}

export class TestPage {
  readonly #browser: Browser
  readonly #page: JSHandle<OpenPage>

  constructor(browser: Browser, page: JSHandle<OpenPage>) {
    this.#browser = browser
    this.#page = page
  }

  /** Runs in the window, with the view. */
  run<A extends unknown[], R>(
    work: (page: OpenPage, ...details: A) => R,
    ...details: A
  ): Promise<Awaited<R>> {
    return this.#page.evaluate(work as never, ...(details as unknown[] as never[])) as Promise<Awaited<R>>
  }

  /** Resolves when the page has ended loading. */
  async load(url: string): Promise<void> {
    await this.run(({ view, recorded }, address) => {
      // It may have been there before.
      for (let at = recorded.length - 1; at >= 0; at--)
        if (recorded[at]?.[0] === 'onLoadStop' && recorded[at]?.[1] === address) recorded.splice(at, 1)
      void view.loadUrl({ url: address })
    }, url)
    await this.event('onLoadStop', url)
  }

  /** Resolves when the page hears keys: it gets them with its first frame. */
  focus(): Promise<void> {
    return this.run(async ({ view }) => {
      view.focus()
      while (!view.hasKeyboard) await new Promise(requestAnimationFrame)
    })
  }

  /** Waits for an event, takes it from the record and gives its details. */
  async event(name: keyof WebViewEvents, firstDetail?: unknown): Promise<readonly unknown[]> {
    return this.run(
      async ({ recorded }, event, detail) => {
        const wanted = JSON.stringify(detail)
        const givesUpAt = performance.now() + 60_000
        for (;;) {
          const found = recorded.findIndex(
            ([each, first]) => each === event && (wanted === undefined || JSON.stringify(first) === wanted),
          )
          if (found >= 0) return recorded.splice(found, 1)[0]?.slice(1) ?? []
          if (performance.now() > givesUpAt)
            throw new Error(`no ${event} ${wanted ?? ''} among ${JSON.stringify(recorded)}`)
          await new Promise((resolve) => setTimeout(resolve, 5))
        }
      },
      name,
      firstDetail,
    )
  }

  forgetEvents(): Promise<void> {
    return this.run(({ recorded }) => void recorded.splice(0))
  }

  /** The page itself, as the developer protocol sees it. */
  async web(url: string): Promise<Page> {
    const target = await this.#browser.chromium.waitForTarget((candidate) => candidate.url() === url)
    return target.asPage()
  }
}
