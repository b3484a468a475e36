import type { Browser } from '../host/browser.ts'
import { type Bench, inBrowser, repeat, serveHtml } from './bench.ts'

const size = 40_000

export const userscriptBenches: Bench[] = [
  {
    name: "a page's first script, later with 50 userscripts for other sites",
    unit: 'ms',
    aim: 'no later',
    run: () =>
      inBrowser((browser) => delays(browser, 50, 'https://example.com/*'), 'tests/userscripts_window.ts'),
  },
  {
    name: "a page's first script, later with a userscript of 40 kB",
    unit: 'ms',
    aim: 'under 15',
    run: () => inBrowser((browser) => delays(browser, 1, '*://*/*'), 'tests/userscripts_window.ts'),
  },
]

/** The same page in turns with and without the scripts. */
async function delays({ window }: Browser, count: number, match: string): Promise<number[]> {
  const { url, close } = await serveHtml(
    '<!doctype html><title>A page</title><script>document.documentElement.dataset.at = performance.now()</script>',
  )
  const ids: string[] = []
  for (let index = 0; index < count; index++) {
    const code = `const text${index} = () => [${'"some code", '.repeat(size / 13)}]`
    const lines = [`@name ${index}`, `@match ${match}`, '@run-at document-start', '@grant GM_getValue']
    const header = ['==UserScript==', ...lines, '==/UserScript=='].map((line) => `// ${line}`).join('\n')
    const source = JSON.stringify(`${header}\n${code}`)
    ids.push((await window.evaluate(`testScripts.install(${source})`)) as string)
  }
  const firstScriptAt = async (isOn: boolean) => {
    for (const id of ids) await window.evaluate(`testScripts.setEnabled('${id}', ${isOn})`)
    const times = await repeat(4, async () => {
      const address = `${url}?${Math.random()}`
      return (await window.evaluate(`(async () => {
        await testTabs.tabInFront().navigation.load({ url: '${address}' })
        await testTabs.untilShown('${address}')
        const read = 'Number(document.documentElement.dataset.at)'
        return testTabs.tabInFront().page.evaluateJavascript(read)
      })()`)) as number
    })
    // The first page after a change reads the scripts anew.
    return Math.min(...times.slice(1))
  }
  const differences = await repeat(11, async () => {
    const without = await firstScriptAt(false)
    return (await firstScriptAt(true)) - without
  })
  close()
  return differences.slice(1)
}
