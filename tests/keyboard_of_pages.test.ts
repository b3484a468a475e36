import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, drawn, element, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const whoHasKeyboard = (window: Page) => window.evaluate(() => document.activeElement?.localName)

test('whoever goes on by keys alone can type in the page: after a refused file, after an error and in a tab that wakes', async (t) => {
  let answersAfterMs = 0
  const site = await startTestSite(t, {
    '/1': async (_, response) => {
      await pause(answersAfterMs)
      response.setHeader('content-type', 'text/html').end('<title>One</title><input autofocus>')
    },
    '/2': '<title>Two</title>',
    '/file': (_, response) =>
      response.writeHead(200, { 'content-disposition': 'attachment; filename=a.bin' }).end('a'),
    '/broken': (_, response) => response.destroy(),
  })
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile, urls: [site.url('/1'), site.url('/2')] })
  const { window } = first
  const goTo = async (path: string) => {
    await clickOn(window, 'browser-desktop-address-field')
    await window.keyboard.type(site.url(path))
    await window.keyboard.press('Enter')
  }
  await eventually(() => whoHasKeyboard(window), 'controlledframe')
  await goTo('/file')
  await window.waitForSelector('[role="dialog"], [role="alertdialog"]')
  await window.keyboard.press('Escape')
  await eventually(() => whoHasKeyboard(window), 'controlledframe')

  await goTo('/broken')
  await window.waitForSelector('[role="alert"] h1')
  await pressKey(window, 'Alt+ArrowLeft')
  await eventually(() => whoHasKeyboard(window), 'controlledframe')
  await first.close()
  // Longer than a page that is there already would wait for the next one.
  answersAfterMs = 6000

  const second = await openTestBrowser(t, { profile })
  await element(second.window, 'browser-desktop-toolbar')
  assert.ok(!second.chromium.targets().some((target) => target.url() === site.url('/1')))
  await pressKey(second.window, 'Control+2')
  await second.window.keyboard.type('typed before it is there')
  const woken = await second.chromium.waitForTarget((target) => target.url() === site.url('/1'))
  const page = await woken.asPage()
  await eventually(() => page.$eval('input', ({ value }) => value), 'typed before it is there')
  await eventually(() => whoHasKeyboard(second.window), 'controlledframe')
})

test('whoever searches before a slow page has come goes on there when it comes', async (t) => {
  const { promise: comes, resolve: come } = Promise.withResolvers<void>()
  const site = await startTestSite(t, {
    '/slow': (_, response) => void comes.then(() => response.end('<title>Slow</title>')),
  })
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/slow')] })
  await pressKey(window, 'Control+f')
  await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
  await window.keyboard.type('some')
  come()
  const target = await chromium.waitForTarget((candidate) => candidate.url() === site.url('/slow'))
  await drawn(await target.asPage())
  await window.keyboard.type('thing')
  await eventually(
    () =>
      window.$eval(
        '[data-testid="browser-page-find-input"]:focus',
        (field) => (field as HTMLInputElement).value,
      ),
    'something',
  )
})

test('whoever taps tabs, also the one in front, can type in the page', async (t) => {
  const site = await startTestSite(t, { '/1': '<title>One</title>', '/2': '<title>Two</title>' })
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/1'), site.url('/2')] })
  const pageAt = async (path: string) =>
    (await chromium.waitForTarget((target) => target.url() === site.url(path))).asPage()
  const pages = { One: await pageAt('/1'), Two: await pageAt('/2') }
  const untilTyping = (page: Page) => page.waitForFunction('document.hasFocus()', { polling: 20 })
  await untilTyping(pages.Two)
  // The engine mixes up who has the keyboard only now and then.
  for (let turn = 0; turn < 10; turn++)
    for (const title of ['One', 'One', 'Two', 'Two'] as const) {
      await window.locator(`[data-testid="browser-desktop-tab-strip"] ::-p-text(${title})`).click()
      await untilTyping(pages[title])
    }

  // While the button is held, it may take it from everybody.
  const tab = await window.waitForSelector('[data-testid="browser-desktop-tab-strip"] ::-p-text(Two)')
  await tab?.hover()
  await window.mouse.down()
  await window.evaluate(() => (document.activeElement as HTMLElement).blur())
  await window.mouse.up()
  await untilTyping(pages.Two)
})

test('whoever writes in a frame types on at the caret, whatever has been over the page', async (t) => {
  const text = '<p>one two</p>'
  const site = await startTestSite(t, {
    '/': `<title>Letter</title><input value="one two"><iframe src="/body"></iframe><iframe></iframe>
      <script>frames[1].location = 'http://localhost:' + location.port + '/around'</script>`,
    '/body': `<body contenteditable>${text}`,
    '/around': '<iframe src="/design"></iframe>',
    '/design': `${text}<script>document.designMode = 'on'</script>`,
    '/other': '<title>Other</title><input autofocus>',
  })
  const size = { width: 430, height: 930 }
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/other'), site.url('/')], size })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const rests = (where: string) =>
    window.waitForSelector(`[data-testid="workspace-scene-${where}"][aria-busy="false"]`)
  const goThroughOverview = async (title: string) => {
    await clickOn(window, 'browser-bottom-bar-menu-trigger')
    await clickOn(window, 'all_tab_list')
    await rests('overview')
    await window.locator(`[data-testid="browser-tab-grid"] [aria-label="${title}"]`).click()
    await rests('fullscreen')
  }
  const interruptions = {
    'an alert of the page': async () => {
      await page.evaluate(() => void setTimeout(() => alert('Saved')))
      await window.waitForSelector('[role="alertdialog"]')
      await window.keyboard.press('Enter')
      await window.waitForSelector('[role="alertdialog"]', { hidden: true })
    },
    'the overview': () => goThroughOverview('Letter'),
    'another tab': async () => {
      await goThroughOverview('Other')
      await goThroughOverview('Letter')
    },
  }
  await drawn(page)
  // At last the main page, where the engine's memory of the frames must not matter.
  for (const path of ['/body', '/design', '/']) {
    const frame = await page.waitForFrame((each) => each.url().endsWith(path))
    const place = await frame.waitForSelector('input, p')
    const written = () =>
      place?.evaluate((it) => (it instanceof HTMLInputElement ? it.value : it.textContent))
    await place?.click()
    await window.keyboard.press('Home')
    for (let step = 0; step < 3; step++) await window.keyboard.press('ArrowRight')
    let expected = 'one'
    for (const [name, interrupt] of Object.entries(interruptions)) {
      await interrupt()
      await frame.waitForFunction(
        () => document.hasFocus() && !(document.activeElement instanceof HTMLIFrameElement),
      )
      await window.keyboard.type('!')
      expected += '!'
      await eventually(async () => [name, await written()], [name, `${expected} two`])
    }
  }
})

test('what is typed while the assistant opens is in its field, also when it has been open before', async (t) => {
  const { window } = await openTestBrowser(t)
  const field = '[data-testid="notebook-chat-input-field"]'
  for (const words of ['first', 'second', 'third']) {
    await pressKey(window, 'Control+j')
    await window.keyboard.type(words)
    await eventually(() => window.$eval(field, (it) => (it as HTMLTextAreaElement).value), words)
    await pressKey(window, 'Control+a')
    await window.keyboard.press('Backspace')
    await window.keyboard.press('Escape')
    await window.waitForSelector(field, { hidden: true })
  }
})
