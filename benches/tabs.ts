import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import puppeteer, { type Browser as Connection, type Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import type { Browser } from '../host/browser.ts'
import { findChromium } from '../host/find_chromium.ts'
import { openProfile } from '../host/profile.ts'
import { intent } from '../protocol/host_channels.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { focusTab, tabHandle, windowHandle } from '../protocol/workspace/operations.ts'
import * as calls from '../protocol/workspace/record_operations.ts'
import { type Bench, inBrowser, removeFolder, repeat } from './bench.ts'
import { memoryOf } from './process_memory.ts'
import { connectWhenOpen, freePort, project, startTime } from './start.ts'

export const tabBenches: Bench[] = [
  {
    name: 'window usable with 500 stored tabs',
    unit: 'ms',
    aim: 'under 1500',
    run: startsWithStoredTabs,
  },
  {
    name: 'switch to a live tab, until its page is drawn',
    unit: 'ms',
    aim: 'under 100, without a request',
    run: () => inBrowser(switchTimes, 'app/main.tsx'),
  },
  {
    name: 'start with 500 stored tabs, later than with one',
    unit: 'ms',
    aim: 'under 50',
    run: laterWithStoredTabs,
  },
  // Garbage of the start goes by itself within half a minute.
  ...[10, 50].map((count) => ({
    name: `memory with ${count} tabs open, beside the same ${count} in plain Chromium`,
    unit: '%',
    aim: 'under 120, with all pages live',
    // With few tabs, what a process happens to keep for some seconds makes several of a hundred.
    run: () => repeat(count < 50 ? 3 : 1, () => besidePlainTabs(count, 30_000)),
  })),
  {
    name: 'memory with 50 tabs that were left alone, beside the same 50 in plain Chromium',
    unit: '%',
    aim: 'under 100',
    run: () => repeat(1, () => besidePlainTabs(50, 120_000)),
  },
]

async function startsWithStoredTabs(): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const site = await serveSites()
  await storeTabs(profile, 500, site.url('stored'))
  const times = await repeat(5, () => startTime(profile))
  site.close()
  removeFolder(profile)
  return times
}

/** In turns, so that both meet the same machine. */
async function laterWithStoredTabs(): Promise<number[]> {
  const profiles = [1, 500].map(() => mkdtempSync(join(tmpdir(), 'vexlan-bench-')))
  const [one = '', many = ''] = profiles
  const site = await serveSites()
  await storeTabs(one, 1, site.url('stored'), { windowCount: 1 })
  await storeTabs(many, 500, site.url('stored'))
  const differences = await repeat(6, async () => -(await startTime(one)) + (await startTime(many)))
  site.close()
  profiles.forEach(removeFolder)
  // The first time, both install their window.
  return differences.slice(1)
}

/** Each tab with ten steps behind it and the picture of a page. */
export async function storeTabs(
  profile: string,
  count: number,
  url: string,
  { windowCount = 5, image = new Uint8Array(50_000) } = {},
): Promise<void> {
  const { call, core, open } = testCore(openProfile(profile).support)
  await open()
  const workspace = Handle.standing('BrowserWorkspace')
  const windows = await Promise.all(
    Array.from({ length: windowCount }, async () => (await call(calls.createWindow, { workspace })).id),
  )
  for (let index = 0; index < count; index++) {
    const window = windowHandle(windows[index % windows.length] as string)
    const { id: tabId } = await call(calls.createTab, { window, url })
    const tab = tabHandle(tabId)
    for (let step = 1; step <= 10; step++) {
      await call(calls.commitTabNavigation, { tab, url: `${url}?${step}` })
      await call(calls.updateTabNavigationTitle, { tab, title: `Page ${step}`, navigationIndex: step })
    }
    await call(calls.persistThumbnail, { tabId, image, persistAllowed: true })
    await call(focusTab, { tab })
  }
  core.close()
}

/** A person presses a tab, and its page draws a frame. Both look at the machine's clock. */
async function switchTimes({ channels, chromium, window }: Browser): Promise<number[]> {
  // Smaller windows have no strip.
  await window.setViewport({ width: 1280, height: 800 })
  const site = await serveSites()
  const pages: Page[] = []
  for (const name of ['one', 'two']) {
    channels.call(intent.onUrlReceived, site.url(name))
    const target = await chromium.waitForTarget((candidate) => candidate.url() === site.url(name))
    pages.push(await target.asPage())
    await pages.at(-1)?.waitForFunction('document.readyState === "complete"')
  }
  const requestsBefore = site.requestCount()
  // The start page has the first tab.
  const tiles = `document.querySelectorAll('[data-testid^="tab-"] > :first-child')`
  await window.waitForFunction(`${tiles}.length === 3`)
  const press = (index: number) => window.evaluate(`[Date.now(), ${tiles}[${index}].click()][0]`)
  let turn = 0
  const times = await repeat(20, async () => {
    const index = turn++ % 2
    const page = pages[index] as Page
    // It stays until its picture is taken.
    while (!(await page.evaluate('document.hidden'))) await new Promise((next) => setTimeout(next, 20))
    const drawn = page.evaluate('new Promise((resolve) => requestAnimationFrame(() => resolve(Date.now())))')
    const pressedAt = (await press(index + 1)) as number
    return ((await drawn) as number) - pressedAt
  })
  if (site.requestCount() > requestsBefore) throw new Error('a switch has loaded a page again')
  site.close()
  return times
}

async function besidePlainTabs(count: number, aloneMs: number): Promise<number> {
  const names = Array.from({ length: count }, (_, index) => `site${index}`)
  return ((await memoryOfTabs(names, aloneMs)) / (await memoryOfPlainTabs(names, aloneMs))) * 100
}

async function memoryOfTabs(names: readonly string[], aloneMs: number): Promise<number> {
  const site = await serveSites()
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  // The very first start installs the window, and keeps more for it than all that follow.
  await startTime(profile)
  const port = await freePort()
  const urls = names.map(site.url)
  const start = ['scripts/start.mjs', 'scripts/start.ts']
  const args = [...start, '--headless', '--profile', profile, '--debug-port', String(port), ...urls]
  const running = spawn(process.execPath, args, { cwd: project, stdio: 'ignore' })
  const ended = new Promise((resolve) => running.once('close', resolve))
  const chromium = await connectWhenOpen(port)
  for (const url of urls) await chromium.waitForTarget((target) => target.url() === url)
  const bytes = await memoryAlone(chromium, running.pid as number, aloneMs)
  running.kill()
  await ended
  site.close()
  removeFolder(profile)
  return bytes
}

async function memoryOfPlainTabs(names: readonly string[], aloneMs: number): Promise<number> {
  const site = await serveSites()
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  // As a person starts it: by itself, the library switches off a part of the browser's own screens.
  const args = ['--headless=new', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${profile}`]
  const executablePath = findChromium() as string
  const chromium = await puppeteer.launch({
    executablePath,
    ignoreDefaultArgs: true,
    args,
    defaultViewport: null,
  })
  for (const name of names) await (await chromium.newPage()).goto(site.url(name))
  const running = chromium.process() as ChildProcess
  const ended = new Promise((resolve) => running.once('close', resolve))
  const bytes = await memoryAlone(chromium, running.pid as number, aloneMs)
  running.kill()
  await ended
  site.close()
  removeFolder(profile)
  return bytes
}

/** Whoever looks into the pages keeps something in each of them: nobody does meanwhile. */
async function memoryAlone(chromium: Connection, processId: number, aloneMs: number): Promise<number> {
  await chromium.disconnect()
  await new Promise((resolve) => setTimeout(resolve, aloneMs))
  return memoryOf(processId)
}

/** The same page under any name, each a site of its own. */
async function serveSites() {
  const html = `<title>A page</title>${'<p>Some text</p>'.repeat(500)}`
  let requestCount = 0
  const server = createServer(({ url }, response) => {
    // The icon may come late.
    if (url === '/') requestCount++
    response.setHeader('content-type', 'text/html').end(html)
  })
  await new Promise<void>((resolve) => server.listen(0, resolve))
  const { port } = server.address() as AddressInfo
  return {
    url: (name: string) => `http://${name}.localhost:${port}/`,
    requestCount: () => requestCount,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
