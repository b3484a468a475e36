import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { testCore } from '../core/runtime/test_core.ts'
import { openBrowser } from '../host/browser.ts'
import { getOmniboxSuggestions, type OmniboxSourceConfig } from '../protocol/omnibox.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const omniboxBenches: Bench[] = [
  {
    name: 'suggestions from 100,000 visited addresses',
    unit: 'ms',
    aim: 'under 50',
    run: () => suggestionTimes(false),
  },
  {
    name: 'suggestions while the search engine is silent',
    unit: 'ms',
    aim: 'under 300',
    run: () => suggestionTimes(true),
  },
  { name: 'from Enter to the request for the page', unit: 'ms', aim: 'under 50', run: submitTimes },
]

const words = 'news wiki shop mail code docs cat dog music video learn test blog photo travel'.split(' ')

async function suggestionTimes(asksSearchEngine: boolean): Promise<number[]> {
  const silent = createServer(() => {})
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve))
  const searchOrigin = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`
  const { core, call, open } = testCore(undefined, { searchOrigin })
  await open()
  const db = core.db()
  db.transaction(() => {
    for (let visit = 0; visit < 100_000; visit++) {
      const word = (step: number) => words[Math.floor(visit / step) % words.length]
      const url = `https://www.${word(1)}${visit % 2000}.example/${word(7)}/${visit}`
      const sql = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
      db.run(sql, url, `A page about ${word(3)} and ${word(11)}`, Date.now() - visit * 60_000)
    }
  })
  const on = { enabled: true, weight: 1 }
  const sources: OmniboxSourceConfig = {
    openTabs: on,
    bookmarks: on,
    history: on,
    wellKnownSites: on,
    searchEngineSuggestions: { enabled: asksSearchEngine, weight: 1 },
    urlCompletion: on,
    maxSuggestionsPerSource: 10,
    maxTotalSuggestions: 24,
  }
  const texts = ['new', 'm', 'photo', 'page about', 'zzz'].values()
  const times = await repeat(5, async () => {
    const query = texts.next().value ?? ''
    const began = performance.now()
    await call(getOmniboxSuggestions, {
      omnibox: Handle.standing('BrowserOmnibox'),
      query,
      limit: 24,
      sources,
    })
    return performance.now() - began
  })
  silent.closeAllConnections()
  silent.close()
  core.close()
  return times
}

/** From the key, by the window's clock, until the page's server is asked. */
async function submitTimes(): Promise<number[]> {
  let askedAt = (_: number) => {}
  const site = createServer((_, response) => {
    askedAt(performance.timeOrigin + performance.now())
    response.setHeader('content-type', 'text/html').end('<title>Opened</title>')
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const options = { headless: true, urls: [], profile, size: { width: 1000, height: 800 } }
  const browser = await openBrowser(options)
  if (!browser) throw new Error('the profile is in use')
  const { window } = browser
  await window.waitForSelector('[data-startup="ready"]')
  await window.evaluate(`addEventListener('keydown', ({ timeStamp }) => {
    globalThis.pressedAt = performance.timeOrigin + timeStamp
  }, true)`)
  const times = await repeat(6, async () => {
    const field = await window.waitForSelector('[data-testid="browser-desktop-address-field"]')
    await field?.click()
    await window.keyboard.type(`127.0.0.1:${(site.address() as AddressInfo).port}/${Math.random()}`)
    // Nobody types as fast as a program: the address has been looked up by then.
    await new Promise((resolve) => setTimeout(resolve, 500))
    const asked = new Promise<number>((resolve) => {
      askedAt = resolve
    })
    await window.keyboard.press('Enter')
    const endedAt = await asked
    await window.waitForSelector('progress', { hidden: true })
    return endedAt - Number(await window.evaluate('pressedAt'))
  })
  await browser.close()
  site.closeAllConnections()
  site.close()
  removeFolder(profile)
  // The first page of a tab comes with its process.
  return times.slice(1)
}
