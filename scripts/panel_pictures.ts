import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
// The browser loads a part of it, which writes no pictures into files.
import 'puppeteer-core'
import { openBrowser } from '../host/browser.ts'
import { pressKey } from '../tests/person_keys.ts'
import { buildWindowIfChanged } from './build.ts'

/** As the main menu names them. */
const panels = ['downloads', 'extensions', 'account', 'bookmarks', 'learning', 'settings', 'quick-qa']
const menus = ['browser-desktop-menu', 'browser-bottom-bar-menu-trigger']
const sizes = [
  { width: 430, height: 860 },
  { width: 1280, height: 860 },
]
/** Until what was pressed has come to rest. */
const restMs = 1000

/** Whole panels and pages, which live only in the real browser. Answers how many there are. */
export async function takePanelPictures(folder: string): Promise<number> {
  await buildWindowIfChanged()
  let count = 0
  for (const size of sizes) {
    const profile = mkdtempSync(join(tmpdir(), 'gallery-'))
    const browser = await openBrowser({ profile, size, headless: true, urls: [], skipsIntroductions: true })
    if (!browser) throw new Error(`${profile} is in use`)
    const { window } = browser
    await window.waitForSelector('[data-startup="ready"]')
    for (const theme of ['light', 'dark']) {
      await window.emulateMediaFeatures([{ name: 'prefers-color-scheme', value: theme }])
      for (const panel of panels) {
        await press(window, menus)
        await press(window, [panel])
        await window.mouse.move(0, 0)
        await pause(restMs)
        await window.screenshot({ path: join(folder, `panel-${panel}-${size.width}-${theme}.png`) })
        count++
        await pressKey(window, 'Escape')
        await pause(restMs)
        await pressKey(window, 'Control+t')
      }
    }
    await browser.close()
    rmSync(profile, { recursive: true, force: true, maxRetries: 20 })
  }
  return count
}

function press(window: Page, keys: readonly string[]): Promise<void> {
  const inFront = keys.map((key) => `[data-testid="${key}"]:not([inert] *)`)
  return window.locator(inFront.join()).click()
}
