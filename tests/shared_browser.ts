import { after, type TestContext } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { type Browser, openBrowser } from '../host/browser.ts'
import type { Options } from '../host/options.ts'
import { pressKey } from './person_keys.ts'
import { openTestBrowser } from './test_browser.ts'

interface Wanted extends Pick<Partial<Options>, 'size' | 'urls'> {
  /** Language, theme and the like may be those that the last test has chosen. */
  readonly anyLook?: boolean
}

const desktop = { width: 1000, height: 800 }

/**
 * One browser for those tests of a file that need nothing of a fresh profile: a start costs more than most of them. Each
 * finds one tab with the start page, and the pages it asks for. History, cookies and what sites may do stay from test to
 * test. Whoever fails, or leaves something that doesn't close, leaves no browser to the next one either.
 */
export function shareBrowser(): (test: TestContext, wanted?: Wanted) => Promise<Browser> {
  let shared: { readonly browser: Browser; readonly before: string; lastTest: TestContext } | undefined
  const ends: (() => void)[] = []
  after(() => Promise.all(ends.map((end) => end())))
  return async (test, { size = desktop, urls = [], anyLook = false } = {}) => {
    if (shared) {
      const { browser, before, lastTest } = shared
      const isSound = lastTest === test || lastTest.passed
      const isUsable =
        isSound &&
        (await comesBackToStart(browser.window)) &&
        (anyLook || (await settingsShown(browser.window)) === before)
      if (!isUsable) {
        await browser.close()
        shared = undefined
      }
    }
    if (!shared) {
      const browser = await openTestBrowser({ after: (end) => void ends.push(end) })
      shared = { browser, before: await settingsShown(browser.window), lastTest: test }
    }
    shared.lastTest = test
    const { browser } = shared
    await resize(browser.window, size)
    const { folder: profile } = browser.profile
    if (urls.length > 0) await openBrowser({ headless: true, urls, profile })
    return browser
  }
}

/** Language, theme and the like. */
const settingsShown = (window: Page) =>
  window.evaluate(() => {
    const { lang, dataset } = document.documentElement
    return JSON.stringify({ lang, ...dataset })
  })

async function resize(window: Page, size: { width: number; height: number }): Promise<void> {
  await window.setViewport(size)
  const bar = size.width < 600 ? 'browser-bottom-bar' : 'browser-desktop-toolbar'
  await window.waitForSelector(`[data-testid="${bar}"]`)
}

/** Closes all tabs and opens a new one. Answers whether the window then looks like that of a browser just started. */
async function comesBackToStart(window: Page): Promise<boolean> {
  const end = Date.now() + 10_000
  await window.setViewport(desktop)
  // While a page is going, its key may go with it.
  while ((await window.$('[data-testid="browser-workspace-surface-empty"]')) === null) {
    if (Date.now() > end) return false
    await pressKey(window, 'Control+w')
    await pause(50)
  }
  await window.mouse.move(0, 0)
  await pressKey(window, 'Control+t')
  const open = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="alert"], [role="listbox"]'
  const isAtStart = (selector: string) =>
    document.activeElement?.matches('[data-testid="browser-desktop-address-field"]') &&
    !document.querySelector(selector)
  while (!(await window.evaluate(isAtStart, open))) {
    if (Date.now() > end) return false
    await pause(50)
  }
  return true
}
