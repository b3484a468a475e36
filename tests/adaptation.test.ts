import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { AgentPerson, storeModel } from './agent_person.ts'
import { startAiServer, testKey } from './ai_server.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { answerByScript, type Talk } from './scripted_model.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const shown = (key: string) => `[data-testid="${key}"]:not([inert] *)`

/** It allows no script but its own, and drops all sheets that it has not set itself. */
const strictPage = `<title>News</title><p>Morning</p><input id="name"><script nonce="mine">
  const sheet = new CSSStyleSheet(); sheet.replaceSync('p { font-size: 14px }')
  document.adoptedStyleSheets = [sheet]; setTimeout(() => { document.adoptedStyleSheets = [sheet] }, 100)
</script>`
const rebuiltPage = `<title>Next</title><p>Morning</p><style>p { font-size: 14px }</style><script>setTimeout(() => {
  document.head.replaceChildren(document.querySelector('title')); document.body.dataset.isRebuilt = ''
}, 300)</script>`
const guard = `<script nonce="mine">addEventListener('beforeunload', (event) => event.preventDefault())</script>`
const policy = "default-src 'none'; script-src 'nonce-mine'; style-src 'nonce-mine'"

const size = (page: Page) => page.$eval('p', (text) => getComputedStyle(text).fontSize)
const untilSize = (page: Page, wanted: string) =>
  page.waitForFunction(
    (value) => getComputedStyle(document.querySelector('p') as Element).fontSize === value,
    { polling: 20 },
    wanted,
  )

const readPage = () => [
  document.querySelector('p')?.textContent,
  getComputedStyle(document.querySelector('p') as Element).fontSize,
  (document.querySelector('#name') as HTMLInputElement).value,
]

/** What the model does for each wish. */
async function adapt({ task, use }: Talk): Promise<string> {
  const [, code] = /^Write (.+)$/.exec(task) ?? []
  const [, pixels = '20'] = /(\d+) pixels/.exec(task) ?? []
  if (code)
    await use('writeSource', { file: 'code', text: `document.querySelector('p').textContent = '${code}'` })
  else await use('writeSource', { file: 'styles', text: `p { font-size: ${pixels}px !important; }` })
  await use('adaptationPreview', {})
  return /letters/.test(await use('pageAuditLayout', {})) ? 'It is different now.' : 'I see nothing.'
}

async function openAdapter(t: TestContext, { width = 1280, height = 800, profile = newProfile() } = {}) {
  const answer = (path: string) => (_: unknown, response: import('node:http').ServerResponse) =>
    response
      .writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'content-security-policy': policy })
      .end(path === '/editor' ? strictPage + guard : strictPage)
  const site = await startTestSite(t, {
    '/': answer('/'),
    '/next': rebuiltPage,
    '/login': answer('/login'),
    '/editor': answer('/editor'),
  })
  const other = await startTestSite(t, { '/': '<title>Other</title><p>Other</p>' })
  const server = await startAiServer(t)
  answerByScript(server, () => adapt)
  const provider = { protocol: 'openAiCompatible', apiKey: testKey, baseUrl: server.url } as const
  await storeModel(profile, { provider, model: 'gpt-5' })
  const open = async () => new AgentPerson(await openTestBrowser(t, { profile, size: { width, height } }))
  return { site, other, server, open, person: await open() }
}

async function openWorkbench(person: AgentPerson): Promise<void> {
  await person.press('browser-page-menu-button', 'browser-page-menu-adapt-webpage-action')
}

async function wish(person: AgentPerson, text: string): Promise<void> {
  await person.window.locator(`${shown('adaptation-refinement-input')} textarea`).click()
  await person.window.keyboard.type(text)
  await person.window.keyboard.press('Enter')
  await person.window.waitForSelector(`${shown('adaptation-refinement-input')} textarea:placeholder-shown`)
  await person.waitForEnd(() => person.help())
}

const canPress = (person: AgentPerson, key: string) =>
  person.window.waitForSelector(`${shown(key)}:not([aria-disabled="true"])`)

test('larger text is compared, saved, and there after a restart, until it is switched off', async (t) => {
  const profile = newProfile()
  const { site, person, open } = await openAdapter(t, { profile })
  const page = await person.openPage(site.url('/'))
  await page.type('#name', 'half a na')
  await openWorkbench(person)
  await person.press('adaptation-chip-larger-font')
  await untilSize(page, '20px')
  await canPress(person, 'adaptation-toggle-preview-button')
  await person.press('adaptation-toggle-preview-button')
  await untilSize(page, '14px')
  await person.window.waitForSelector('::-p-text(Show Adapted)')
  await person.press('adaptation-toggle-preview-button')
  await untilSize(page, '20px')
  assert.equal(await page.$eval('#name', (field) => (field as HTMLInputElement).value), 'half a na')

  await canPress(person, 'adaptation-toggle-preview-button')
  await person.press('adaptation-more-button', 'adaptation-diff')
  await person.window.waitForSelector(
    '[data-testid="adaptation-diff-viewer"] ::-p-text(+p { font-size: 20px)',
  )
  await person.press('adaptation-publish-button')
  await person.window.waitForSelector(shown('adaptation-published-switch'))
  const beside = await person.openPage(site.url('/next'))
  await untilSize(beside, '20px')
  await openWorkbench(person)
  await wish(person, '24 pixels')
  await canPress(person, 'adaptation-publish-button')
  await person.press('adaptation-publish-button')
  await person.window.waitForSelector(shown('adaptation-published-switch'))
  for (const each of [beside, page]) await untilSize(each, '24px')
  await person.browser.close()

  const again = await open()
  // Or it would be taken for the tab that is opened next.
  await again.pageAt(site.url('/next'))
  const next = await again.openPage(site.url('/next'))
  await untilSize(next, '24px')
  await next.waitForSelector('[data-is-rebuilt]')
  await untilSize(next, '24px')
  await next.evaluate(() => history.pushState(null, '', '/login'))
  await untilSize(next, '14px')
  await next.evaluate(() => history.back())
  await untilSize(next, '24px')
  const login = await again.openPage(site.url('/login'))
  assert.equal(await size(login), '14px')
  const onePage = await again.openPage(site.url('/next#/login'))
  await onePage.waitForSelector('[data-is-rebuilt]')
  assert.equal(await size(onePage), '14px')
  await onePage.evaluate(() => location.assign('#/news'))
  await untilSize(onePage, '24px')
  const first = await again.openPage(site.url('/'))
  await untilSize(first, '24px')
  await openWorkbench(again)
  await again.press('adaptation-manage-button')
  await again.window.locator('[data-testid^="userscript-switch-"]').click()
  await untilSize(first, '14px')
  await untilSize(next, '14px')
  await again.press('userscript-manager-close')
  await again.window.waitForSelector(
    `${shown('adaptation-published-switch')} input:not(:checked), ${shown('adaptation-published-switch')}:not([data-selected])`,
  )
})

test('code needs another page: what was typed is there again, and the second of two wishes can be taken back', async (t) => {
  const { site, person } = await openAdapter(t)
  const page = await person.openPage(site.url('/'))
  await page.type('#name', 'half a na')
  await openWorkbench(person)
  await wish(person, '18 pixels')
  await canPress(person, 'adaptation-publish-button')
  await person.press('adaptation-publish-button')
  await person.window.waitForSelector(shown('adaptation-published-switch'))
  await wish(person, '22 pixels')
  await wish(person, 'Write Evening')
  const reads = (...wanted: readonly string[]) =>
    eventually(async () => (await person.pageAt(site.url('/'))).evaluate(readPage), wanted)
  await reads('Evening', '22px', 'half a na')
  await canPress(person, 'adaptation-undo-button')
  await person.press('adaptation-undo-button')
  await canPress(person, 'adaptation-publish-button')
  await reads('Morning', '22px', 'half a na')
  await person.press('adaptation-more-button', 'adaptation-discard')
  await person.window.waitForSelector(shown('adaptation-published-switch'))
  await reads('Morning', '18px', 'half a na')

  // Code that comes needs no other page, code that goes does; and this one would lose what it holds.
  const editor = await person.openPage(site.url('/editor'))
  await editor.type('#name', 'much')
  await openWorkbench(person)
  await wish(person, 'Write Evening')
  await canPress(person, 'adaptation-toggle-preview-button')
  await person.press('adaptation-toggle-preview-button')
  await person.window.waitForSelector(shown('adaptation-reload-confirm'))
  await person.window.keyboard.press('Escape')
  await canPress(person, 'adaptation-toggle-preview-button')
  await eventually(() => editor.evaluate(readPage), ['Evening', '18px', 'much'])
})

test('it goes on while the person is elsewhere, leads back, and survives a kill; protected pages are refused', async (t) => {
  const profile = newProfile()
  const { site, other, server, person, open } = await openAdapter(t, { profile })
  const page = await person.openPage(site.url('/'))
  await openWorkbench(person)
  const elsewhere = Promise.withResolvers<void>()
  const { model } = server.state
  server.state.model = async (body) => {
    await elsewhere.promise
    return model?.(body) ?? { text: ['?'] }
  }
  await person.press('adaptation-chip-larger-font')
  await person.openPage(other.url('/'))
  elsewhere.resolve()
  await person.window.waitForSelector('[data-testid="adaptation-background-toast"] ::-p-text(Ready to Apply)')
  await person.press('adaptation-background-jump')
  await canPress(person, 'adaptation-publish-button')
  await untilSize(page, '20px')
  await person.killAll()

  const again = await open()
  const back = await again.browser.chromium.waitForTarget((target) => target.url() === site.url('/'))
  await untilSize(await back.asPage(), '20px')
  await openWorkbench(again)
  await again.window.waitForSelector('::-p-text(It is different now.)')
  await canPress(again, 'adaptation-publish-button')
  await again.openPage(site.url('/login'))
  await openWorkbench(again)
  const refusal = '[data-testid="adaptation-restricted-toast"]'
  await again.window.waitForSelector(refusal)
  await again.window.waitForSelector(refusal, { hidden: true })
  const adaptFromChat = async () => {
    await again.openChat()
    await again.press('notebook-chat-tools-button', 'conversation-page-adapter-action')
  }
  await adaptFromChat()
  await again.window.waitForSelector(refusal)
  assert.equal(await again.window.$(shown('webpage-adaptation-desktop-panel')), null)
  await again.openPage(site.url('/next'))
  await adaptFromChat()
  await again.window.waitForSelector(shown('webpage-adaptation-desktop-panel'))
})

test('on a phone the pill is drawn up, flung open, let down and swiped away', async (t) => {
  const { site, person } = await openAdapter(t, { width: 430, height: 930 })
  await person.openPage(site.url('/'))
  await openWorkbench(person)
  await wish(person, '20 pixels')
  const { window } = person
  const handle = shown('webpage-adaptation-drag-handle')
  const top = () =>
    window.$eval('[data-testid="webpage-adaptation-mobile-sheet"]', (sheet) =>
      Math.round(sheet.getBoundingClientRect().top),
    )
  const input = await window.createCDPSession()
  await input.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  /** With these steps every 16 ms, however busy the machine is. */
  const drag = async (
    x: number,
    y: number,
    {
      steps,
      rests = false,
      on = handle,
      meanwhile,
    }: { steps: number; rests?: boolean; on?: string; meanwhile?: () => Promise<void> },
  ) => {
    const box = await (await window.waitForSelector(on))?.boundingBox()
    if (!box) throw new Error(`there is no ${on}`)
    let timestamp = Date.now() / 1000
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part = 0) => {
      timestamp += 0.016
      const point = { x: box.x + 120 + x * part, y: box.y + 20 + y * part }
      const touchPoints = type === 'touchEnd' ? [] : [point]
      return input.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
    }
    await touch('touchStart')
    for (let step = 1; step <= steps; step++) await touch('touchMove', step / steps)
    await meanwhile?.()
    if (rests) timestamp += 1
    await touch('touchEnd')
  }
  /** When the window answers late, the engine takes the finger away from it. Then the next try counts. */
  const dragUntil = async (isDone: () => Promise<boolean>, ...way: Parameters<typeof drag>) => {
    for (;;) {
      await drag(...way)
      for (const end = Date.now() + 10_000; Date.now() < end; ) {
        if (await isDone()) return
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
    }
  }
  await dragUntil(async () => (await top()) > 700, 0, 400, { steps: 20, rests: true })
  await dragUntil(async () => (await top()) === 0, 0, -300, { steps: 5 })
  const untilPageIsWide = (width: number) =>
    window.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll('controlledframe')].some(
          (page) => Math.abs(page.getBoundingClientRect().width - wanted) < 0.1,
        ),
      { polling: 20 },
      width,
    )
  // Behind a sheet that covers it, the page has drawn back.
  await untilPageIsWide(430 * 0.965)
  const isHalfOpen = async () => (await top()) > 300 && (await top()) < 500
  await dragUntil(isHalfOpen, 0, 300, { steps: 20, rests: true })
  await untilPageIsWide(430)
  await pressKey(window, 'Escape')
  while ((await top()) <= 780) await new Promise((resolve) => setTimeout(resolve, 20))

  // It comes back with its tab.
  const sheet = '[data-testid="webpage-adaptation-mobile-sheet"]'
  const isThere = async () => (await window.$(sheet)) !== null
  await person.openPage(site.url('/next'))
  await window.waitForSelector(sheet, { hidden: true })
  const incoming = '[data-testid="adaptation-incoming-capsule"]'
  let hasComeAlong = false
  // Under the finger: once that is gone, a busy machine may show the next tab without a frame in between.
  const meanwhile = async () => {
    const found = await window.waitForSelector(incoming, { timeout: 10_000 }).catch(() => null)
    hasComeAlong ||= found !== null
  }
  await dragUntil(isThere, 150, 0, { steps: 20, on: '[data-moves-tabs]', meanwhile })
  assert.ok(hasComeAlong)
  await window.waitForSelector(incoming, { hidden: true })
  await dragUntil(async () => !(await isThere()), -200, 0, { steps: 5 })
})
