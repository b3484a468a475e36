import { rmSync } from 'node:fs'
import { after } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import { buildTestWindow } from './build_test_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { drawn, element, newProfile, openTestBrowser } from './test_browser.ts'
import type { TestEnd } from './test_end.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/page_prompts_window.tsx')
after(() => rmSync(folder, { recursive: true }))

export async function openWindow(test: TestEnd, profile = newProfile()): Promise<PromptsWindow> {
  return new PromptsWindow(await openTestBrowser(test, { folder, profile }))
}

class PromptsWindow {
  readonly browser: Browser
  readonly window: Page

  constructor(browser: Browser) {
    this.browser = browser
    this.window = browser.window
  }

  /** One new tab takes the place of all others. */
  async startAnew(): Promise<PromptsWindow> {
    await this.window.evaluate(async () => {
      const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
      const [window] = windows
      if (!window) throw new Error('there is no window')
      await testTabs.openTab({ windowId: window.id, url: 'vexlan://home', focus: true })
      await testTabs.closeTabs(window.tabIds)
    })
    return this
  }

  load(url: string): Promise<void> {
    return this.window.evaluate((address) => {
      testTabs.tabInFront().navigation.load({ url: address })
    }, url)
  }

  async open(url: string): Promise<Page> {
    await this.load(url)
    const target = await this.browser.chromium.waitForTarget((candidate) => candidate.url() === url)
    const page = await target.asPage()
    await page.waitForFunction(() => document.readyState === 'complete', { polling: 20 })
    return page
  }

  async untilShown(url: string): Promise<void> {
    await this.window.waitForFunction(
      (wanted) => {
        const { state, page } = testTabs.tabInFront()
        return !state.isLoading && !state.error && page?.getUrl() === wanted
      },
      { polling: 20 },
      url,
    )
  }

  /** The one in front. Until it has the keyboard, keys would go wherever that is. */
  async giveKeyboardTo(page: Page): Promise<void> {
    await this.window.evaluate(() => testTabs.tabInFront().page?.focus())
    await page.waitForFunction(() => document.hasFocus(), { polling: 20 })
  }

  async textOf(key: string): Promise<string> {
    return (await element(this.window, key))?.evaluate((found) => found.textContent) as Promise<string>
  }

  async pasted(): Promise<string> {
    const field = await this.window.evaluateHandle(() =>
      document.body.appendChild(document.createElement('input')),
    )
    for (;;) {
      // A dialog that has just closed gives the keyboard back to where it was.
      await field.focus()
      await this.window.keyboard.press('KeyV', { commands: ['Paste'] })
      const text = await field.evaluate(({ value }) => value)
      if (text) {
        await field.evaluate((used) => used.remove())
        return text
      }
      await setTimeout(20)
    }
  }

  /** Presses a button once it can be pressed. */
  async press(key: string): Promise<void> {
    const button = await this.window.waitForSelector(`[data-testid="${key}"]:not([aria-disabled], [inert] *)`)
    await drawn(this.window)
    await button?.click()
  }
}
