import { readPageScripts } from '../engine/views/page_scripts.ts'
import { pageWorldLink } from '../engine/views/page_world.ts'
import type { Browser } from '../host/browser.ts'
import { pageWorldName } from '../protocol/page_world.ts'
import { type Bench, inBrowser, repeat, serveHtml } from './bench.ts'

const firstPaint = "performance.getEntriesByName('first-contentful-paint')[0]?.startTime"
const endOfLoad = "performance.getEntriesByType('navigation')[0].loadEventEnd"
const scrolledFrames = `await new Promise((resolve) => {
  const began = performance.now()
  let frames = 0
  const step = (now) => {
    scrollBy(0, frames++ % 400 < 200 ? 25 : -25)
    if (now - began < 1000) requestAnimationFrame(step)
    else resolve(frames)
  }
  requestAnimationFrame(step)
})`

export const pageBenches: Bench[] = [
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
    run: () => inBrowser((browser) => compare(browser, untilKnown(firstPaint)), 'tests/page_window.ts'),
  },
  {
    name: 'end of loading a page, later than in a plain tab',
    unit: 'ms',
    aim: 'under 20, with two decisions of the window',
    run: () => inBrowser((browser) => compare(browser, untilKnown(endOfLoad)), 'tests/page_window.ts'),
  },
  {
    name: 'frames of a page that scrolls, more than in a plain tab',
    unit: 'a second',
    aim: 'no fewer',
    run: () => inBrowser((browser) => compare(browser, scrolledFrames), 'tests/page_window.ts'),
  },
]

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
  const site = await serveHtml('a page')
  const { frameTree } = await session.send('Page.getFrameTree')
  const times = await repeat(20, async () => {
    await page.goto(site.url)
    const world = { frameId: frameTree.frame.id, worldName: pageWorldName }
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', world)
    const { result } = await session.send('Runtime.evaluate', {
      contextId,
      expression: 'times[1] - times[0]',
    })
    return result.value
  })
  site.close()
  return times
}

/** The page's own clock starts with the navigation. */
function untilKnown(time: string): string {
  return `await (async () => {
    for (;;) {
      if (${time}) return ${time}
      await new Promise((next) => setTimeout(next, 10))
    }
  })()`
}

/** The same page in turns in our window and in a plain tab: what it says of itself, less what it says there. */
async function compare({ chromium, window }: Browser, figure: string): Promise<number[]> {
  const html = `<title>A page</title>${'<p>Some text</p>'.repeat(500)}`
  const { url, close } = await serveHtml(html)
  const plain = await chromium.newPage()
  await window.evaluate('globalThis.page = testPages.open()')
  const differences = await repeat(21, async () => {
    await plain.bringToFront()
    await plain.goto(url)
    const inTab = (await plain.evaluate(`(async () => ${figure})()`)) as number
    await window.bringToFront()
    const inWindow = (await window.evaluate(`(async () => {
      page.recorded.length = 0
      await page.view.loadUrl({ url: '${url}' })
      while (!page.recorded.some(([name]) => name === 'onLoadStop')) await new Promise((next) => setTimeout(next, 5))
      return (await page.view.callAsyncJavaScript(${JSON.stringify(`return ${figure}`)})).value
    })()`)) as number
    return inWindow - inTab
  })
  close()
  // The first time, each of the two still starts its process.
  return differences.slice(1)
}
