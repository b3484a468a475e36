import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import puppeteer from 'puppeteer-core'
import { readPageScripts } from '../engine/views/page_scripts.ts'
import { pageWorldLink } from '../engine/views/page_world.ts'
import { type Browser, openBrowser } from '../host/browser.ts'
import { windowOrigin } from '../host/chromium.ts'
import { pageWorldName } from '../protocol/page_world.ts'
import { buildTestWindow } from '../tests/build_test_window.ts'
import { buildWindowIfChanged } from './build.ts'

/** Figures of speed, several runs each, with their medians. Names of benches given run only those. */
type Bench = { readonly name: string; readonly unit: string; readonly aim: string; run(): Promise<number[]> }

const project = fileURLToPath(new URL('..', import.meta.url))
const overlayWindow = 'tests/overlay_window.tsx'
const firstPaint = "performance.getEntriesByName('first-contentful-paint')[0]?.startTime"
const endOfLoad = "performance.getEntriesByType('navigation')[0].loadEventEnd"

const benches: Bench[] = [
  { name: 'window usable after npm start', unit: 'ms', aim: 'under 1500', run: () => repeat(5, startTime) },
  { name: 'small core call, 95th percentile', unit: 'ms', aim: 'under 2', run: () => inBrowser(callTimes) },
  {
    name: 'left behind by 10,000 core calls',
    unit: 'calls',
    aim: '0',
    run: () => inBrowser(callsLeftBehind),
  },
  {
    name: 'memory kept by 10,000 core calls',
    unit: 'KB',
    aim: 'about 0',
    run: () => inBrowser((browser) => memoryKept(browser, 'testCore.callTimes(10000)')),
  },
  {
    name: 'first frame of a sheet over a live page',
    unit: 'ms',
    aim: 'under 50',
    run: () => overLivePage((sheet) => sheet.firstFrameMs),
  },
  {
    name: 'frames while a sheet moves over a live page',
    unit: 'a second',
    aim: '60',
    run: () => overLivePage((sheet) => sheet.framesPerSecond),
  },
  {
    name: 'memory kept by 200 sheets',
    unit: 'KB',
    aim: 'about 0',
    run: () =>
      inBrowser((browser) => memoryKept(browser, 'testOverlays.openAndCloseSheets(200)'), overlayWindow),
  },
  {
    name: 'our scripts at the start of a page',
    unit: 'ms',
    aim: 'under 10',
    run: () => inBrowser(pageScriptTimes, 'tests/page_scripts_window.ts'),
  },
  {
    name: 'first paint of a page, later than in a plain tab',
    unit: 'ms',
    aim: 'under 20, with two decisions of the window',
    run: () => inBrowser((browser) => pageDelays(browser, firstPaint), 'tests/page_window.ts'),
  },
  {
    name: 'end of loading a page, later than in a plain tab',
    unit: 'ms',
    aim: 'under 20, with two decisions of the window',
    run: () => inBrowser((browser) => pageDelays(browser, endOfLoad), 'tests/page_window.ts'),
  },
]

await buildWindowIfChanged()
const chosen = process.argv.slice(2)
for (const { name, unit, aim, run } of benches) {
  if (chosen.length > 0 && !chosen.some((part) => name.includes(part))) continue
  const runs = await run()
  const median = [...runs].sort((a, b) => a - b)[Math.floor(runs.length / 2)] as number
  const figures = runs.map((figure) => figure.toFixed(1)).join(', ')
  console.log(`${name}: ${median.toFixed(1)} ${unit} (aim: ${aim}; runs: ${figures})`)
}
process.exit(0)

async function repeat(count: number, measure: () => Promise<number>): Promise<number[]> {
  const figures: number[] = []
  for (let run = 0; run < count; run++) figures.push(await measure())
  return figures
}

const benchProfile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))

/** From the command a person types to a window that answers, by the window's own clock. */
async function startTime(): Promise<number> {
  const port = await freePort()
  const began = Date.now()
  const args = ['start', '--', '--headless', '--profile', benchProfile, '--debug-port', String(port)]
  const started = spawn('npm', args, { cwd: project, detached: true, stdio: 'ignore' })
  const ended = new Promise((resolve) => started.once('close', resolve))
  const chromium = await connectWhenOpen(port)
  const target = await chromium.waitForTarget(
    (each) => each.url().startsWith(windowOrigin) && each.type() !== 'tab',
  )
  const window = await target.asPage()
  await window.waitForSelector('[data-startup="ready"]')
  const readyAt = (await window.evaluate(
    "performance.timeOrigin + performance.getEntriesByName('ready')[0].startTime",
  )) as number
  process.kill(-(started.pid as number))
  await ended
  return readyAt - began
}

async function connectWhenOpen(port: number) {
  for (;;) {
    try {
      return await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null })
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
  }
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}

async function inBrowser(
  measure: (browser: Browser) => Promise<number[]>,
  program = 'tests/core_window.ts',
): Promise<number[]> {
  const folder = await buildTestWindow(program)
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const browser = await openBrowser({ headless: true, urls: [], profile }, folder)
  if (!browser) throw new Error('the profile is in use')
  await browser.window.waitForSelector('[data-startup="ready"]')
  const figures = await measure(browser)
  await browser.close()
  for (const left of [folder, profile]) rmSync(left, { recursive: true })
  return figures
}

/** In a plain tab, so that the clock can start before the first of them. */
async function pageScriptTimes({ chromium, window }: Browser): Promise<number[]> {
  const plugins = (await window.evaluate('testScripts.pluginScripts()')) as string[]
  const sources = [pageWorldLink, ...readPageScripts().map(({ source }) => source), ...plugins]
  const page = await chromium.newPage()
  const session = await page.createCDPSession()
  await session.send('Page.enable')
  const clock = 'globalThis.times ??= []; times.push(performance.now())'
  for (const source of [clock, ...sources, clock]) {
    await session.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: pageWorldName })
  }
  const site = createServer((_, response) => void response.end('a page')).listen(0, '127.0.0.1')
  await new Promise((resolve) => site.once('listening', resolve))
  const { frameTree } = await session.send('Page.getFrameTree')
  return repeat(20, async () => {
    await page.goto(`http://127.0.0.1:${(site.address() as AddressInfo).port}/`)
    const world = { frameId: frameTree.frame.id, worldName: pageWorldName }
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', world)
    const { result } = await session.send('Runtime.evaluate', {
      contextId,
      expression: 'times[1] - times[0]',
    })
    return result.value
  })
}

/** The same page in turns, by its own clock, which starts with the navigation. */
async function pageDelays({ chromium, window }: Browser, figure: string): Promise<number[]> {
  const html = `<title>A page</title>${'<p>Some text</p>'.repeat(500)}`
  const site = createServer((_, response) => response.setHeader('content-type', 'text/html').end(html))
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const plain = await chromium.newPage()
  await window.evaluate('globalThis.page = testPages.open()')
  const known = `(async () => { for (;;) { const time = ${figure}; if (time) return time; await new Promise((next) => setTimeout(next, 10)) } })()`
  const delays = await repeat(21, async () => {
    await plain.bringToFront()
    await plain.goto(url)
    const inTab = (await plain.evaluate(known)) as number
    await window.bringToFront()
    const inWindow = (await window.evaluate(`(async () => {
      page.recorded.length = 0
      await page.view.loadUrl({ url: '${url}' })
      while (!page.recorded.some(([name]) => name === 'onLoadStop')) await new Promise((next) => setTimeout(next, 5))
      return (await page.view.callAsyncJavaScript(${JSON.stringify(`return ${known}`)})).value
    })()`)) as number
    return inWindow - inTab
  })
  site.close()
  // The first time, each of the two still starts its process.
  return delays.slice(1)
}

/** Runs a function of `tests/core_window.ts` in the window. */
function inWindow<T>({ window }: Browser, call: string): Promise<T> {
  return window.evaluate(`testCore.${call}`) as Promise<T>
}

async function callTimes(browser: Browser): Promise<number[]> {
  return repeat(5, async () => {
    const times = await inWindow<number[]>(browser, 'callTimes(400)')
    return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)] as number
  })
}

async function callsLeftBehind(browser: Browser): Promise<number[]> {
  await inWindow(browser, 'callTimes(10000)')
  return [await inWindow<number>(browser, 'openCallCount()')]
}

/** `work` is an expression that the window evaluates. */
async function memoryKept({ window }: Browser, work: string): Promise<number[]> {
  const session = await window.createCDPSession()
  const used = async () => {
    await session.send('HeapProfiler.collectGarbage')
    return (await session.send('Runtime.getHeapUsage')).usedSize / 1024
  }
  await window.evaluate(work)
  return repeat(3, async () => {
    const before = await used()
    await window.evaluate(work)
    return (await used()) - before
  })
}

/** From `tests/overlay_window.tsx`. */
interface SheetFigures {
  readonly firstFrameMs: number
  readonly framesPerSecond: number
}

/** Sheets that open over a page whose every frame is new. */
async function overLivePage(figure: (sheet: SheetFigures) => number): Promise<number[]> {
  const html = `<h1 style="animation: 1s infinite alternate move">Live</h1>
    <style>@keyframes move { to { translate: 600px 600px } }</style>`
  const site = createServer((_, response) => response.setHeader('content-type', 'text/html').end(html))
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const figures = await inBrowser(async ({ window, chromium }) => {
    await window.evaluate(`void testPages.open().view.loadUrl({ url: '${url}' })`)
    await chromium.waitForTarget((target) => target.url() === url)
    return repeat(7, async () =>
      figure((await window.evaluate('testOverlays.sheetFigures()')) as SheetFigures),
    )
  }, overlayWindow)
  site.close()
  return figures
}
