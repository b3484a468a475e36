import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, type TestContext, test } from 'node:test'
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
async function openAgentPage(t: TestContext, pages: Parameters<typeof startTestSite>[1]) {
  const site = await startTestSite(t, pages)
  const sites = [new URL(site.origin).host]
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
