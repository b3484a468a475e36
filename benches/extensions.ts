import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ExtensionFilter, FilteredRequest } from '../app/webview/protection/filter_rules/extension_filter.ts'
import { RuleList } from '../app/webview/protection/filter_rules/rule_list.ts'
import { compileRules } from '../engine/extension_runtime/filter_rules/compile_rules.ts'
import { type Browser, openBrowser } from '../host/browser.ts'
import type { FilterRule } from '../protocol/filter_rules.ts'
import { buildTestWindow } from '../tests/build_test_window.ts'
import { startTestStore, testExtension, withFiles } from '../tests/extension_packages.ts'
import { type Bench, firstScriptDelays, inBrowser, removeFolder, repeat } from './bench.ts'
import { startTime } from './start.ts'

export const extensionBenches: Bench[] = [
  {
    name: "a request through an extension's 30,000 rules",
    unit: 'ms',
    aim: 'at most 0.1',
    run: async () => checkTimes(),
  },
  {
    name: "a page's first script, later with an extension's script of 40 kB",
    unit: 'ms',
    aim: 'at most 15',
    run: () => inBrowser(scriptDelays, 'tests/extensions_window.ts'),
  },
  {
    name: 'the start, later with ten extensions',
    unit: 'ms',
    aim: 'no slower than without',
    run: startDelays,
  },
]

/** As lists for blockers have them: mostly sites, some paths, a few that no word leads to. */
function blockingRule(_: unknown, index: number): FilterRule {
  const conditions = [
    { urlFilter: `||tracker${index}.net^` },
    { urlFilter: `||cdn${index % 50}.com/ads/place${index}/` },
    { requestDomains: [`ads${index}.org`, `banners${index}.org`], domainType: 'thirdParty' as const },
    { urlFilter: `/banner-${index}-*.js|`, resourceTypes: ['script'] },
    index % 100 === 4
      ? { regexFilter: `^https?://[^/]+/pop${index}/\\d+` }
      : { urlFilter: `-ad${index}.`, initiatorDomains: ['news.org'] },
  ]
  return { id: index + 1, action: { type: 'block' }, condition: conditions[index % 5] ?? {} }
}

async function checkTimes(): Promise<number[]> {
  const rules = compileRules(Array.from({ length: 30_000 }, blockingRule))
  const extension = {
    id: 'a',
    isAllowedInPrivate: false,
    sites: [],
    filesAt: '',
    needsSites: false,
    lists: [],
  }
  const filter = new ExtensionFilter(extension, [new RuleList(rules.slice(), [])])
  let count = 0
  return repeat(8, async () => {
    const began = performance.now()
    for (let request = 0; request < 1000; request++) {
      const url = `https://cdn${++count % 50}.com/assets/v3/chunk-${count}/main.min.js?session=${count * 7}&from=start-page`
      const details = { url, type: 'script', method: 'GET', initiator: 'https://www.news.org', documents: [] }
      filter.decide(new FilteredRequest(details))
    }
    return (performance.now() - began) / 1000
  })
}

/** In turns, as other programs on the machine come and go. */
async function startDelays(): Promise<number[]> {
  const without = await profileWith([])
  const kinds = ['page_marks', 'settings', 'tab_helper', 'notes', 'blocker']
  const ten = await profileWith([...kinds, ...kinds].map((kind) => testExtension(kind)))
  const differences = await repeat(7, async () => {
    const time = await startTime(without)
    return (await startTime(ten)) - time
  })
  for (const profile of [without, ten]) removeFolder(profile)
  // The first start puts the window in the place of the test's.
  return differences.slice(1)
}

async function profileWith(extensions: readonly ReturnType<typeof testExtension>[]): Promise<string> {
  const ends: (() => void)[] = []
  const store = await startTestStore({ after: (end) => void ends.push(end as () => void) }, extensions)
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const folder = await buildTestWindow('tests/extensions_window.ts')
  const browser = await openBrowser({ headless: true, urls: [], profile }, folder)
  if (!browser) throw new Error('the profile is in use')
  await browser.window.waitForSelector('[data-extensions="ready"]')
  for (const { id } of extensions)
    await browser.window.evaluate(`testExtensions.install('${store.packageUrl(id)}', '${id}')`)
  await browser.close()
  for (const end of ends) end()
  removeFolder(folder)
  return profile
}

async function scriptDelays(browser: Browser): Promise<number[]> {
  const { window } = browser
  const scripts = [{ matches: ['http://127.0.0.1/*'], js: ['start.js'], run_at: 'document_start' }]
  const manifest = { manifest_version: 3, name: 'Large', version: '1', content_scripts: scripts }
  const extension = withFiles(testExtension('tab_helper'), {
    'manifest.json': JSON.stringify(manifest),
    'start.js': `const texts = [${'"some code", '.repeat(40_000 / 13)}]`,
  })
  const ends: (() => void)[] = []
  const store = await startTestStore({ after: (end) => void ends.push(end as () => void) }, [extension])
  const { id } = extension
  await window.waitForSelector('[data-extensions="ready"]')
  await window.evaluate(`testExtensions.install('${store.packageUrl(id)}', '${id}')`)
  const delays = await firstScriptDelays(browser, 8, (isOn) =>
    window.evaluate(`testExtensions.setEnabled('${id}', ${isOn})`),
  )
  for (const end of ends) end()
  return delays
}
