import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import { type Browser, openBrowser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const downloadScreenBenches: Bench[] = [
  {
    name: 'question about a download, after its answer has begun',
    unit: 'ms',
    aim: 'under 200',
    run: questionTimes,
  },
  {
    name: '100 downloads in their list',
    unit: 'ms',
    aim: 'under 100',
    run: listTimes,
  },
]

const wallClock = (frame: string) => `performance.timeOrigin + ${frame}`

/** Resolves in the window, by the clock of the machine, with the frame after the one that shows what is meant. */
function whenShown(window: Page, isShown: string): Promise<number> {
  return window.evaluate(`new Promise((resolve) => {
    const end = (at) => resolve(${wallClock('at')})
    const look = () => requestAnimationFrame((${isShown}) ? end : look)
    look()
  })`) as Promise<number>
}

async function inRealWindow(
  url: string | undefined,
  profile: string,
  measure: (browser: Browser) => Promise<number[]>,
): Promise<number[]> {
  const size = { width: 1280, height: 800 }
  const browser = await openBrowser({ headless: true, urls: url ? [url] : [], profile, size })
  if (!browser) throw new Error('the profile is in use')
  await browser.window.waitForSelector('[data-startup="ready"]')
  const figures = await measure(browser)
  await browser.close()
  removeFolder(profile)
  return figures
}

async function questionTimes(): Promise<number[]> {
  let answeredAt = 0
  const site = createServer(({ url }, response) => {
    if (url === '/') return response.setHeader('content-type', 'text/html').end('<a href="/file">File</a>')
    response.writeHead(200, { 'content-disposition': 'attachment; filename="file.txt"' })
    answeredAt = performance.timeOrigin + performance.now()
    return response.end('content')
  })
  site.listen(0, '127.0.0.1')
  await once(site, 'listening')
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const figures = await inRealWindow(url, newFolder(), async ({ window, chromium }) => {
    const page = await (await chromium.waitForTarget((target) => target.url() === url)).asPage()
    await page.waitForSelector('a')
    const cancel = '[data-testid="browser-download-confirm-cancel"]'
    const times = await repeat(6, async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000))
      const shownAt = whenShown(window, `document.querySelector('${cancel}')`)
      await page.click('a')
      const time = (await shownAt) - answeredAt
      await window.locator(cancel).click()
      await window.waitForSelector(cancel, { hidden: true })
      return time
    })
    // The first time, what it needs is built.
    return times.slice(1)
  })
  site.close()
  return figures
}

async function listTimes(): Promise<number[]> {
  const profile = newFolder()
  const { core, open } = testCore(openProfile(profile).support)
  await open()
  core.db().transaction(() => {
    for (let number = 0; number < 100; number++) {
      const columns =
        'id, url, file_name, received_bytes, state, started_at_ms, folder, is_repeatable, request'
      const sql = `INSERT INTO download (${columns}) VALUES (?, ?, ?, 1, 'completed', ?, '/', 1, ?)`
      const request = JSON.stringify({ headers: [], trustedCertificates: [] })
      core.db().run(sql, `${number}`, 'https://site.example/', `File ${number}.pdf`, number, request)
    }
  })
  core.close()
  return inRealWindow(undefined, profile, async ({ window }) => {
    await window.evaluate(`addEventListener('pointerup', ({ timeStamp }) => {
      globalThis.pressedAt = ${wallClock('timeStamp')}
    }, true)`)
    const row = '[data-testid^="browser-download-history-"]'
    const times = await repeat(6, async () => {
      await window.locator('[data-testid="browser-desktop-menu"]').click()
      const entry = await window.waitForSelector('[data-testid="downloads"]')
      await new Promise((resolve) => setTimeout(resolve, 1000))
      const shownAt = whenShown(window, `document.querySelector('${row}')`)
      await entry?.click()
      const time = (await shownAt) - Number(await window.evaluate('pressedAt'))
      await window.locator('[data-testid="browser-download-manager-desktop-panel-close"]').click()
      await window.waitForSelector(row, { hidden: true })
      return time
    })
    return times.slice(1)
  })
}

const newFolder = () => mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
