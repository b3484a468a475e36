import type { Browser } from '../host/browser.ts'
import { type Bench, inBrowser, repeat, serveHtml } from './bench.ts'

export const protectionBenches: Bench[] = [
  {
    name: 'a request through the tracker filter, longer than without',
    unit: 'ms',
    aim: 'under 1',
    run: () => inBrowser(filterDelays, 'tests/protection_window.ts'),
  },
]

/** By the page's own clock, which is too coarse for a single request. The best tenth leaves out what else goes on. */
const requestMs = `
  const times = []
  while (times.length < 100) {
    const began = performance.now()
    for (let count = 0; count < 5; count++) await (await fetch('/data.json')).arrayBuffer()
    times.push((performance.now() - began) / 5)
  }
  return times.sort((a, b) => a - b)[10]`

async function filterDelays({ window }: Browser): Promise<number[]> {
  const site = await serveHtml('<title>A page</title>')
  await window.evaluate('globalThis.page = testPages.open()')
  const measure = async (isFiltered: boolean) =>
    (await window.evaluate(`(async () => {
      await testProtection.switchTrackerProtection(${isFiltered})
      page.recorded.length = 0
      await page.view.loadUrl({ url: '${site.url}' })
      while (!page.recorded.some(([name]) => name === 'onLoadStop')) await new Promise((next) => setTimeout(next, 5))
      return (await page.view.callAsyncJavaScript(${JSON.stringify(requestMs)})).value
    })()`)) as number
  const delays = await repeat(8, async () => (await measure(true)) - (await measure(false)))
  site.close()
  return delays.slice(1)
}
