import { setTimeout } from 'node:timers/promises'
import type { AgentPageStep, AgentPageView } from '../protocol/agent_pages.ts'
import { type Bench, inBrowser, repeat, serveHtml } from './bench.ts'

/** Of `tests/agent_pages_window.ts`. */
declare const testAgent: {
  open(url: string, sites: readonly string[]): Promise<{ tabId: string }>
  view(wish: { readonly tabId: string }): Promise<AgentPageView>
  act(tabId: string, steps: readonly AgentPageStep[], sites: readonly string[]): Promise<unknown>
}

export const agentPageBenches: Bench[] = [
  {
    name: 'assistant sees a table of 1,000 rows',
    unit: 'ms',
    aim: 'under 50',
    run: () => seeingTimes('table', 'tr', 'td'),
  },
  {
    name: 'assistant sees 1,000 rows of plain parts',
    unit: 'ms',
    aim: 'under 50',
    run: () => seeingTimes('div', 'div style="display:flex;height:24px"', 'span'),
  },
  {
    name: 'frames of a page in which an assistant works unseen',
    unit: 'a second',
    aim: '60',
    run: frameRates,
  },
]

/** With a link and a button in each, and the middle of them in sight. */
function seeingTimes(list: string, line: string, part: string): Promise<number[]> {
  const rows = Array.from(
    { length: 1000 },
    (_, row) =>
      `<${line}><${part}><a href="/${row}">Lamp ${row}</a></${part}><${part}>${row} €</${part}><${part}>In stock</${part}><${part}><input type="checkbox"></${part}><${part}><button>Add</button></${part}></${line.split(' ')[0]}>`,
  )
  return inBrowser(async ({ window }) => {
    const site = await serveHtml(`<!doctype html><title>Rows</title><${list}>${rows.join('')}</${list}>`)
    const tabId = await window.evaluate(
      async (url) => (await testAgent.open(url, [new URL(url).host])).tabId,
      site.url,
    )
    await window.evaluate(
      (id, host) => testAgent.act(id, [{ kind: 'scroll', screens: 20 }], [host]),
      tabId,
      new URL(site.url).host,
    )
    const times = await repeat(9, () =>
      window.evaluate(async (id) => {
        const begun = performance.now()
        const { content, above, below } = await testAgent.view({ tabId: id })
        if (above + below < 900 || !content.includes('button "Add"'))
          throw new Error('it has not seen the page')
        return performance.now() - begun
      }, tabId),
    )
    site.close()
    return times
  }, 'tests/agent_pages_window.ts')
}

/** After the engine has had time to notice that nobody sees it. */
function frameRates(): Promise<number[]> {
  return inBrowser(async ({ window }) => {
    const site = await serveHtml(`<!doctype html><title>0</title><script>
      let count = 0
      const draw = () => { count++; requestAnimationFrame(draw) }
      draw()
      setInterval(() => { document.title = count; count = 0 }, 1000)</script>`)
    const tabId = await window.evaluate(
      async (url) => (await testAgent.open(url, [new URL(url).host])).tabId,
      site.url,
    )
    await setTimeout(5000)
    const rates = await repeat(5, async () => {
      await setTimeout(1000)
      return Number(await window.evaluate(async (id) => (await testAgent.view({ tabId: id })).title, tabId))
    })
    site.close()
    return rates
  }, 'tests/agent_pages_window.ts')
}
