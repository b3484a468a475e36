import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import { openBrowser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { removeFolder } from './bench.ts'

interface Places {
  readonly visits: number
  readonly bookmarks: number
}

/** The window of somebody who has been to many places. */
export async function withPlaces(
  places: Places,
  measure: (window: Page) => Promise<number[]>,
): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  await store(openProfile(profile).support, places)
  const options = { headless: true, urls: [], profile, size: { width: 1280, height: 800 } }
  const browser = await openBrowser(options)
  if (!browser) throw new Error('the profile is in use')
  const { window } = browser
  await window.waitForSelector('[data-startup="ready"]')
  await window.evaluate(`addEventListener('keydown', ({ key, timeStamp }) => {
    if (key !== 'Control') globalThis.pressedAt = timeStamp
  }, true)`)
  const figures = await measure(window)
  await browser.close()
  removeFolder(profile)
  return figures
}

/** From the key, by the window's clock, until the frame that shows what it was for. */
export async function whenKeyed(window: Page, keys: string, isShown: string): Promise<number> {
  const shownAt = window.evaluate(`new Promise((resolve) => {
    const look = () => (${isShown}) ? requestAnimationFrame(resolve) : requestAnimationFrame(look)
    look()
  })`)
  const [key = '', modifier] = keys.split('+').reverse()
  if (modifier) await window.keyboard.down(modifier as 'Control')
  await window.keyboard.press(key as 'Enter')
  if (modifier) await window.keyboard.up(modifier as 'Control')
  return Number(await shownAt) - Number(await window.evaluate('pressedAt'))
}

async function store(support: string, { visits, bookmarks }: Places): Promise<void> {
  const { core, open } = testCore(support)
  await open()
  const db = core.db()
  db.transaction(() => {
    for (let visit = 0; visit < visits; visit++) {
      const url = `https://site${visit % 3000}.example/${visit}`
      const sql = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
      db.run(sql, url, `Page ${visit}`, Date.now() - visit * 60_000)
    }
    for (let number = 0; number < bookmarks; number++) {
      const key = `c${String(number).padStart(4, '0')}V`
      const sql = 'INSERT INTO bookmark_node VALUES (?, NULL, ?, ?, ?, 1, 1)'
      db.run(sql, `id-${number}`, `Page ${number}`, `https://site.example/${number}`, key)
    }
  })
  core.close()
}
