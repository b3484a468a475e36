import type { Browser } from '../host/browser.ts'
import { type Bench, firstScriptDelays, inBrowser } from './bench.ts'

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

async function delays(browser: Browser, count: number, match: string): Promise<number[]> {
  const { window } = browser
  const ids: string[] = []
  for (let index = 0; index < count; index++) {
    const code = `const text${index} = () => [${'"some code", '.repeat(size / 13)}]`
    const lines = [`@name ${index}`, `@match ${match}`, '@run-at document-start', '@grant GM_getValue']
    const header = ['==UserScript==', ...lines, '==/UserScript=='].map((line) => `// ${line}`).join('\n')
    const source = JSON.stringify(`${header}\n${code}`)
    ids.push((await window.evaluate(`testScripts.install(${source})`)) as string)
  }
  return firstScriptDelays(browser, 11, async (isOn) => {
    for (const id of ids) await window.evaluate(`testScripts.setEnabled('${id}', ${isOn})`)
  })
}
