import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { AgentPerson, storeModel } from './agent_person.ts'
import type { TestAgents } from './agent_window.ts'
import { startAiServer, testKey } from './ai_server.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { answerByScript } from './scripted_model.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

declare const testAgents: TestAgents

const folder = await buildTestWindow('tests/agent_window.ts')
after(() => rmSync(folder, { recursive: true }))

const shown = (key: string) => `[data-testid="${key}"]`
const press = (window: Page, key: string) => window.locator(`${shown(key)}:not([inert] *)`).click()

/** Nothing lies over it, and nobody has scrolled. */
async function untilInSight(window: Page, key: string): Promise<void> {
  await window.waitForFunction(
    (selector) => {
      const button = document.querySelector(selector)
      const { left = 0, top = 0, width = 0, height = 0 } = button?.getBoundingClientRect() ?? {}
      return button?.contains(document.elementFromPoint(left + width / 2, top + height / 2))
    },
    {},
    shown(key),
  )
}

async function showCards(window: Page, menu: string): Promise<void> {
  await press(window, menu)
  await press(window, 'all_tab_list')
  await window.waitForSelector('[data-testid="workspace-scene-overview"][aria-busy="false"]')
}

/** Opens the menu of a tab's card, in which the person finds this about its assistant. */
async function findEntries(window: Page, tabId: string, wanted: readonly string[]): Promise<void> {
  await window.locator(shown(`browser-tab-card-${tabId}`)).click({ button: 'right' })
  const entries = '[role="menu"] [data-testid^="agent-claim-"][role="menuitem"]'
  await eventually(() => window.$$eval(entries, (rows) => rows.map((row) => row.textContent)), wanted)
}

test('a card shows what an assistant does in its tab, and the person decides about it there', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Offer</title>' })
  const { window } = await openTestBrowser(t, {
    folder,
    size: { width: 430, height: 930 },
    urls: [site.url('/')],
  })
  await showCards(window, 'browser-bottom-bar-menu-trigger')
  const tabId = await window.$eval('[data-testid^="browser-tab-card-transform-"]', (card) =>
    (card.getAttribute('data-testid') ?? '').replace('browser-tab-card-transform-', ''),
  )
  const claim = (phase: string, text?: string) =>
    window.evaluate((id, ...rest) => testAgents.claim(id, ...rest), tabId, phase, text)
  const glow = (label: string) =>
    window.waitForSelector(`${shown(`agent-tab-claim-glow-${tabId}`)}[aria-label="${label}"]`)

  await claim('acting', 'Comparing prices')
  await glow('Acting')
  const band = () => window.$eval(shown(`agent-claim-action-${tabId}`), (words) => words.textContent)
  await eventually(band, 'Comparing prices')
  await findEntries(window, tabId, ['Spectate', 'Take Over', 'Release'])
  await press(window, `agent-claim-control-${tabId}`)

  await claim('waiting_user_takeover')
  await glow('Needs Takeover')
  await eventually(band, 'Needs Takeover')
  await findEntries(window, tabId, ['Spectate', 'Return', 'Release'])
  await press(window, `agent-claim-control-${tabId}`)
  await window.evaluate((id) => testAgents.release(id), tabId)
  await window.waitForSelector(shown(`agent-tab-claim-glow-${tabId}`), { hidden: true })
  await eventually(() => window.evaluate('testAgents.decided'), [`take over ${tabId}`, `return ${tabId}`])
})

test('a toast leads to the page that an assistant has prepared, and says nothing of the one in front', async (t) => {
  const site = await startTestSite(t, {
    '/a': '<title>One</title>',
    '/beside': '<title>Beside it</title>',
    '/b': '<title>Two</title>',
  })
  const { window } = await openTestBrowser(t, {
    folder,
    size: { width: 1280, height: 800 },
    urls: [site.url('/a'), site.url('/beside'), site.url('/b')],
  })
  const tab = (name: string) =>
    window.waitForSelector(`[data-testid="browser-desktop-tab-strip"] ::-p-text(${name})`)
  const idOf = async (name: string) =>
    (await tab(name))?.evaluate(
      (label) =>
        label.closest('[data-testid^="tab-"]')?.getAttribute('data-testid')?.slice('tab-'.length) ?? '',
    )
  const present = async (name: string) =>
    window.evaluate((id) => testAgents.present(id), (await idOf(name)) ?? '')
  await present('Two')
  await present('One')
  const textOfToast = () => window.$eval(shown('agent-presentation-toast-2'), (toast) => toast.textContent)
  await eventually(textOfToast, /prepared a page for review\n.*One/)
  assert.equal(await window.$(shown('agent-presentation-toast-1')), null)
  await press(window, 'agent-presentation-jump-button')
  await window.waitForSelector(`[data-active="true"] ::-p-text(One)`)
  await window.waitForSelector(shown('agent-presentation-toast-2'), { hidden: true })
  // Whoever has seen enough is back where they were.
  await pressKey(window, 'Control+w')
  await window.waitForSelector('[data-active="true"] ::-p-text(Two)')
})

test('nothing is deleted before the person has agreed, in the chat or led there by a toast', async (t) => {
  const server = await startAiServer(t)
  answerByScript(server, () => async ({ use }) => {
    for (const query of ['a', 'b', 'c', 'd', 'e', 'f']) await use('historySearch', { query })
    const [id = ''] = /(?<=\[)[^\]]+(?=\])/.exec(await use('bookmarksRead', {})) ?? []
    return (await use('bookmarksApply', { changes: [{ do: 'remove', id }] })).split('.')[0] ?? ''
  })
  const profile = newProfile()
  const provider = { protocol: 'openAiCompatible', apiKey: testKey, baseUrl: server.url } as const
  await storeModel(profile, { provider, model: 'gpt-5' })
  const person = new AgentPerson(await openTestBrowser(t, { profile, size: { width: 1280, height: 800 } }))
  const { length: all } = person.bookmarks()
  await person.openChat()
  await person.ask('Delete the first bookmark')
  await person.window.waitForSelector(`${shown('agent-question-deleteBookmarks')}[data-calm]`)
  assert.equal(person.bookmarks().length, all)
  await untilInSight(person.window, 'agent-question-no')
  await person.press('agent-question-no')
  await person.window.waitForSelector('::-p-text(the person does not want these to be deleted)')

  await person.ask('Delete it all the same')
  await person.window.waitForSelector(shown('agent-question-deleteBookmarks'))
  await person.window.keyboard.press('Escape')
  await person.press('agent-question-toast-view')
  await person.window.waitForSelector(shown('agent-question-deleteBookmarks'))
  await person.window.keyboard.press('Escape')
  await person.press('agent-question-toast-close')
  await person.window.waitForSelector('[data-testid="browser-desktop-menu"] ::-p-text(1)')
  await person.press('browser-desktop-menu', 'quick-qa')
  await person.window.waitForSelector(`${shown('agent-question-deleteBookmarks')}[data-calm]`)
  assert.equal(person.bookmarks().length, all)
  await untilInSight(person.window, 'agent-question-yes')
  await person.press('agent-question-yes')
  await person.window.waitForSelector('::-p-text(Done: 1)')
  assert.equal(person.bookmarks().length, all - 1)

  await person.press('notebook-chat-tools-button', 'conversation-browser-use-action')
  await person.window.waitForSelector('::-p-text(Vexlan Pages)')
})
