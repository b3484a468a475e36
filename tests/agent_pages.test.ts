import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, type TestContext, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { AgentPageStep } from '../protocol/agent_pages.ts'
import type { TestAgent } from './agent_pages_window.ts'
import { buildTestWindow } from './build_test_window.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testAgent: TestAgent

const folder = await buildTestWindow('tests/agent_pages_window.ts')
after(() => rmSync(folder, { recursive: true }))
const tabs = await TabsWindow.open(folder)
after(() => tabs.browser.close())

/** An assistant in a tab behind the one in front. */
async function openAgentPage(
  t: TestContext,
  pages: Parameters<typeof startTestSite>[1],
  otherSites: readonly string[] = [],
) {
  const site = await startTestSite(t, pages)
  const sites = [new URL(site.origin).host, ...otherSites]
  const { tabId, view } = await tabs.run((url, hosts) => testAgent.open(url, hosts), site.url('/'), sites)
  const seen = { content: view.content }
  const reference = (thing: string) => {
    const line = seen.content.split('\n').find((each) => each.includes(thing))
    const found = /\[(d\d+e\d+)\]$/.exec(line ?? '')?.[1]
    assert.ok(found, `${thing} is not in\n${seen.content}`)
    return found
  }
  return {
    site,
    sites,
    tabId,
    seen,
    reference,
    async act(...steps: AgentPageStep[]) {
      const result = await tabs.run((id, all, hosts) => testAgent.act(id, all, hosts), tabId, steps, sites)
      seen.content = result.view.content
      return result
    },
  }
}

test('an assistant sees what is in sight, and fills and presses it', async (t) => {
  const page = await openAgentPage(t, {
    '/': `<!doctype html><title>Shop</title><h1>Lamps</h1><p>Read the <a href="/terms">terms</a> first.
      <table><tr><td>Blue lamp<td>12 €<td><button>Buy later</button></table>
      <div style="cursor: pointer">Ada: see you</div>
      <label>Name <input name="name" value="Old"></label>
      <label>Password <input type="password" value="hunter2"></label>
      <button onclick="document.querySelector('output').textContent = 'Hello ' + document.querySelector('input').value">Greet</button>
      <output></output><div style="height:3000px"></div><p>Far below`,
  })
  const withoutReferences = page.seen.content.replace(/ \[d\d+e\d+\]/g, '')
  assert.equal(
    withoutReferences,
    `heading 1: Lamps
Read the terms first.
  link "terms"
Blue lamp | 12 € |
  button "Buy later"
clickable "Ada: see you"
textbox "Name" = "Old"
textbox "Password" secret
button "Greet"`,
  )
  const { done, changes, view } = await page.act(
    { kind: 'type', target: page.reference('"Name"'), text: 'Ada' },
    { kind: 'press', target: page.reference('"Greet"') },
  )
  assert.deepEqual([done, view.above, view.below], [2, 0, 1])
  assert.match(changes, /Hello Ada/)
})

const components = build({
  entryPoints: [fileURLToPath(new URL('fixtures/agent_form.tsx', import.meta.url))],
  bundle: true,
  write: false,
  jsx: 'automatic',
  define: { 'process.env.NODE_ENV': '"production"' },
})

test('a form is filled whatever it is made of, and its server gets the right values', async (t) => {
  const sent: string[] = []
  const { outputFiles } = await components
  const other = await startTestSite(t, {
    '/': `<!doctype html><label>Street <input id="street" oninput="parent.postMessage(this.value, '*')"></label>`,
  })
  const otherOrigin = other.origin.replace('127.0.0.1', 'localhost')
  const page = await openAgentPage(
    t,
    {
      '/': `<!doctype html><title>Form</title><form action="/sent">
        <label>Country <select name="country"><option value="">Choose<option value="fr">France<option value="it">Italy</select></label>
        <label>Day <input type="date" name="day"></label>
        <div id="parts"></div><div id="hidden"></div>
        <iframe src="${otherOrigin}/" style="width:300px;height:60px"></iframe>
        <input type="hidden" name="street"><input type="hidden" name="note">
        <button>Next</button></form>
        <script>
          addEventListener('message', ({ data }) => { document.querySelector('[name=street]').value = data })
          const root = hidden.attachShadow({ mode: 'closed' })
          root.innerHTML = '<label>Note <textarea></textarea></label>'
          root.querySelector('textarea').oninput = ({ target }) => { document.querySelector('[name=note]').value = target.value }
          document.forms[0].onsubmit = () => confirm('Really go on?')
        </script><script src="/parts.js"></script>`,
      '/parts.js': (_, response) => {
        response.setHeader('content-type', 'text/javascript')
        response.end(outputFiles[0]?.text)
      },
      '/sent': ({ url = '' }, response) => {
        sent.push(url)
        response.end('Thanks')
      },
    },
    [new URL(otherOrigin).host],
  )
  const result = await page.act(
    { kind: 'choose', target: page.reference('"Country"'), values: ['Italy'] },
    { kind: 'choose', target: page.reference('"Day"'), values: ['2027-03-04'] },
    { kind: 'choose', target: page.reference('combobox "City"'), values: ['Cairo'] },
    { kind: 'choose', target: page.reference('item Colour'), values: ['Blue'] },
    { kind: 'choose', target: page.reference('"Gift"'), values: ['on'] },
    { kind: 'choose', target: page.reference('"Size"'), values: ['35'] },
    { kind: 'type', target: page.reference('"Street"'), text: 'Main Street 1' },
    { kind: 'type', target: page.reference('"Note"'), text: 'Ring twice' },
    { kind: 'press', target: page.reference('"Next"') },
  )
  assert.deepEqual([result.done, result.view.dialog], [9, { kind: 'confirm', message: 'Really go on?' }])
  assert.deepEqual(sent, [])
  await page.act({ kind: 'answerDialog', isAccepted: true })
  const values = Object.fromEntries(new URL(sent[0] ?? '', page.site.origin).searchParams)
  assert.deepEqual(values, {
    country: 'it',
    day: '2027-03-04',
    city: 'Cairo',
    colour: 'Blue',
    gift: 'yes',
    size: '35',
    street: 'Main Street 1',
    note: 'Ring twice',
  })
})
