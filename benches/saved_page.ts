import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import { openBrowser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const savedPageBenches: Bench[] = [
  {
    name: 'first page of a history with 100,000 visits',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inSavedPage('history', async (window) => {
        const shown = await whenKeyed(window, 'Control+h', 'rowOf("browser-history-scroll")')
        await window.keyboard.down('Control')
        await window.keyboard.press('w')
        await window.keyboard.up('Control')
        await window.waitForFunction('!rowOf("browser-history-scroll")')
        return shown
      }),
  },
  {
    name: 'a letter typed into the search of that history',
    unit: 'ms',
    aim: 'under 50',
    run: () => typedLetters('history'),
  },
  {
    name: 'a letter typed into the search of 10,000 bookmarks',
    unit: 'ms',
    aim: 'under 50',
    run: () => typedLetters('bookmark'),
  },
  {
    name: 'another name for one of them',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inSavedPage('bookmark', async (window) => {
        const name = `Name ${Math.random()}`
        await window.locator('[data-testid^="bookmark-actions-"]:not([inert] *)').click()
        await window.locator('[data-testid="bookmark-action-rename"]').click()
        await window.waitForSelector('[data-testid="bookmark-title-editor-field"]:focus')
        await window.keyboard.down('Control')
        await window.keyboard.press('a')
        await window.keyboard.up('Control')
        await window.keyboard.type(name)
        const renamed = `rowOf("browser-bookmarks-scroll")?.textContent.includes("${name}")`
        const time = await whenKeyed(window, 'Enter', renamed)
        await window.waitForSelector('[data-testid="bookmark-title-editor-field"]', { hidden: true })
        return time
      }),
  },
]

function typedLetters(segment: 'bookmark' | 'history'): Promise<number[]> {
  const list = segment === 'history' ? 'browser-history-scroll' : 'browser-bookmarks-scroll'
  const letters = ['7', '3', '5', '1'].values()
  let typed = ''
  return inSavedPage(segment, async (window) => {
    if (typed === '') await window.locator(`[data-testid="browser-${segment}-search"]`).click()
    const letter = letters.next().value ?? ''
    typed += letter
    return whenKeyed(window, letter, `rowOf("${list}")?.textContent.includes("Page ${typed}")`)
  })
}

/** From the key, by the window's clock, until the frame that shows what it was for. */
async function whenKeyed(window: Page, keys: string, isShown: string): Promise<number> {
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

async function inSavedPage(
  segment: 'bookmark' | 'history',
  measure: (window: Page) => Promise<number>,
): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  await fill(openProfile(profile).support)
  const options = { headless: true, urls: [], profile, size: { width: 1280, height: 800 } }
  const browser = await openBrowser(options)
  if (!browser) throw new Error('the profile is in use')
  const { window } = browser
  await window.waitForSelector('[data-startup="ready"]')
  await window.evaluate(`
    globalThis.rowOf = (list) => [
      ...document.querySelectorAll('[data-testid="' + list + '"] [data-testid*="-list-item-"]'),
    ].find((row) => !row.closest('[inert]'))
    addEventListener('keydown', ({ key, timeStamp }) => {
      if (key !== 'Control') globalThis.pressedAt = timeStamp
    }, true)
  `)
  const key = segment === 'history' ? 'Control+h' : 'Control+Shift+O'
  const [letter = '', ...held] = key.split('+').reverse()
  for (const modifier of held) await window.keyboard.down(modifier as 'Control')
  await window.keyboard.press(letter as 'O')
  for (const modifier of held) await window.keyboard.up(modifier as 'Control')
  await window.waitForFunction(`rowOf("browser-${segment === 'history' ? 'history' : 'bookmarks'}-scroll")`)
  await new Promise((resolve) => setTimeout(resolve, 3000))
  const times = await repeat(4, () => measure(window))
  await browser.close()
  removeFolder(profile)
  // The first time, what it needs is built.
  return times.slice(1)
}

async function fill(support: string): Promise<void> {
  const { core, open } = testCore(support)
  await open()
  const db = core.db()
  db.transaction(() => {
    for (let visit = 0; visit < 100_000; visit++) {
      const url = `https://site${visit % 3000}.example/${visit}`
      const sql = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
      db.run(sql, url, `Page ${visit}`, Date.now() - visit * 60_000)
    }
    for (let number = 0; number < 10_000; number++) {
      const key = `c${String(number).padStart(4, '0')}V`
      const sql = 'INSERT INTO bookmark_node VALUES (?, NULL, ?, ?, ?, 1, 1)'
      db.run(sql, `id-${number}`, `Page ${number}`, `https://site.example/${number}`, key)
    }
  })
  core.close()
}
