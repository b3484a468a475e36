import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, test } from 'node:test'
import type { Frame, Page } from 'puppeteer-core'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestTabs } from './tabs_window.ts'
import { drawn, newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TimedWindow } from './timed_window.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

/** In the order in which they stand there. */
async function framesIn(page: Page): Promise<(Frame | null)[]> {
  const elements = await page.$$('iframe, frame')
  return Promise.all(elements.map((element) => element.contentFrame()))
}

const shownIn = async (page: Page) =>
  (await framesIn(page)).map((frame) => frame?.url().replace(/^http:\/\/[^/]*/, ''))

async function press(page: Page, frame: number, selector: string): Promise<void> {
  await drawn(page)
  await (await framesIn(page))[frame]?.click(selector)
}

test('each frame of a page is back where the person had gone in it, with what was written there, and no form is sent again', async (t) => {
  let sent = 0
  const shop = await startTestSite(t, { '/shop': '<a href="/goods">goods</a>', '/goods': 'goods' })
  const office = await startTestSite(t, {
    '/': `<iframe src="/menu"></iframe><iframe src="/list" name="main"></iframe><iframe name="empty"></iframe>
      <iframe src="http://localhost:${shop.port}/shop"></iframe><iframe src="/twin"></iframe><iframe src="/twin"></iframe>
      <iframe src="/edit"></iframe><iframe src="/gone" id="own"></iframe>
      <script>addEventListener('load', () => { own.src = '/own' })</script>`,
    '/menu':
      '<a id="form" href="/form" target="main">form</a><a id="notes" href="/notes" target="empty">notes</a>',
    '/list': 'list',
    '/form': '<input>',
    '/notes': 'notes',
    '/twin': '<a href="/other">other</a>',
    '/other': '<a href="#end">end</a><p id="end">end</p>',
    '/edit': '<form method="post" action="/save"><button>Save</button></form>',
    '/save': ({ method }, response) => {
      if (method === 'POST') sent++
      response.writeHead(200, { 'content-type': 'text/html' }).end('saved')
    },
    '/own': 'own',
    '/gone': 'gone',
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(office.url('/'))
  const page = await window.page(office.url('/'))
  const begun = ['/menu', '/list', 'about:blank', '/shop', '/twin', '/twin', '/edit', '/own']
  await eventually(() => shownIn(page), begun)
  const steps = [
    [0, '#form', '/form', 1],
    [0, '#notes', '/notes', 2],
    [3, 'a', '/goods', 3],
    [5, 'a', '/other', 5],
    [5, 'a', '/other#end', 5],
    [6, 'button', '/save', 6],
  ] as const
  for (const [frame, selector, address, changed] of steps) {
    await press(page, frame, selector)
    await eventually(async () => (await shownIn(page))[changed], address)
  }
  await press(page, 1, 'input')
  await (await framesIn(page))[1]?.type('input', 'half a name')
  await window.untilStored(tab, 'half a name')
  await window.untilStored(tab, '/other#end')
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  await again.until(office.url('/'))
  const back = await again.page(office.url('/'))
  const left = ['/menu', '/form', '/notes', '/goods', '/twin', '/other#end', '/edit', '/own']
  await eventually(() => shownIn(back), left)
  await eventually(async () => (await framesIn(back))[1]?.$eval('input', ({ value }) => value), 'half a name')
  assert.equal(sent, 1)

  // Whoever loads the page anew wants it as it is.
  await again.run(() => testTabs.tabInFront().navigation.reload())
  await eventually(() => shownIn(back), begun)
})

test('whoever goes back and forth after a restart, or once the tab has slept, meets the frames of each step', async (t) => {
  const link = (name: string) => `<title>${name}</title><input><a href="/${name}">${name}</a>`
  const site = await startTestSite(t, {
    '/': '<title>office</title><frameset cols="100,*"><frame src="/menu"><frame src="/list"></frameset>',
    '/menu': 'menu',
    '/list': link('form'),
    '/form': link('sum'),
    '/sum': link('end'),
    '/end': 'end',
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tab = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  const steps = { '/form': 'written in the list', '/sum': 'written in the form' }
  for (const [next, text] of Object.entries(steps)) {
    await press(page, 1, 'input')
    await (await framesIn(page))[1]?.type('input', text)
    await window.untilStored(tab, text)
    await press(page, 1, 'a')
    await eventually(() => shownIn(page), ['/menu', next])
    await window.untilStored(tab, next)
  }
  await window.killAll()

  const again = await TimedWindow.open(t, folder, { profile })
  const shown = async () => {
    const pages = again.browser.chromium.targets().filter((target) => target.url() === site.url('/'))
    const text = async (frame: Frame | null | undefined) => frame?.$eval('input', ({ value }) => value)
    const there = await pages[0]?.asPage()
    return there && [(await shownIn(there))[1], await text((await framesIn(there))[1])]
  }
  const go = (steps: -1 | 1) => again.run((count) => testTabs.tabInFront().navigation.go(count), steps)
  await eventually(shown, ['/sum', ''])
  await go(-1)
  await eventually(shown, ['/form', 'written in the form'])
  await go(-1)
  await eventually(shown, ['/list', 'written in the list'])
  await go(1)
  await eventually(shown, ['/form', 'written in the form'])
  await go(1)
  await eventually(shown, ['/sum', ''])
  await again.openTab(site.url('/menu'))
  const isAsleep = () => again.run((id) => testTabs.findTab(id)?.page === undefined, tab)
  await eventually(async () => {
    await again.pass(900)
    return isAsleep()
  }, true)
  await again.showTab(tab)
  await eventually(shown, ['/sum', ''])
  assert.equal(await again.run(() => testTabs.tabInFront().state.history.entries.length), 3)
})
