import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, drawn, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

test('whoever types a search while the page changes goes on in the next one', async (t) => {
  const site = await startTestSite(t, {
    '/': '<p>needle</p><p>needle</p>',
    '/next': '<input autofocus><p>needle</p>',
  })
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const status = (text: string) =>
    window.waitForSelector(`[data-testid="browser-page-find-surface"] ::-p-text(${text})`)
  await drawn(page)
  await pressKey(page, 'Control+f')
  await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
  await window.keyboard.type('need')
  await status('1/2')
  await page.evaluate(() => {
    setTimeout(() => location.assign('/next'))
  })
  await status('1/1')
  await window.keyboard.type('les')
  await status('Not Found')
  await window.keyboard.press('Backspace')
  await status('1/1')
})

test('a search belongs to its tab, goes around, and gives the page its keyboard back', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>First</title><input autofocus><p>needle</p><p>needle</p><a href="/next">on</a><iframe srcdoc="needle" style="position: absolute; bottom: 0; height: 40px"></iframe>',
    '/next': '<title>Next</title><p>needle</p>',
  })
  const browser = await openTestBrowser(t, { urls: [site.url('/')], size: { width: 1280, height: 800 } })
  const { window, chromium } = browser
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  await drawn(page)
  await page.click('input')
  const status = (text: string) =>
    window.waitForSelector(`[data-testid="browser-page-find-surface"] ::-p-text(${text})`)
  const isClosed = () =>
    window.waitForFunction(() => !document.querySelector('[data-testid="browser-page-find-surface"]'))
  const hasKeyboard = () => window.waitForSelector('[data-testid="browser-page-find-input"]:focus')

  await pressKey(page, 'Control+f')
  await hasKeyboard()
  await window.keyboard.type('needle')
  await status('1/3')
  await window.keyboard.press('Enter')
  await status('2/3')
  for (const found of ['1/3', '3/3']) {
    await window.locator('[data-testid="browser-page-find-previous"]').click()
    await status(found)
  }
  // The last word can't be scrolled up: the bar makes way.
  await matchIs('below', window)
  await window.type('[data-testid="browser-page-find-input"]', 's')
  await status('Not Found')
  await window.keyboard.press('Backspace')
  await status('1/3')

  // Another tab has none, and this one goes on.
  await pressKey(window, 'Control+t')
  await isClosed()
  await pressKey(window, 'Control+w')
  await status('1/3')
  await clickOn(window, 'browser-page-find-input')
  await hasKeyboard()
  await window.keyboard.press('Escape')
  await isClosed()
  await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  await window.waitForSelector('[data-testid="match-marks"] path', { hidden: true })

  // A chat over the page makes room for it.
  await pressKey(window, 'Control+j')
  await window.waitForSelector('[data-testid="conversation-menu"]')
  await pressKey(window, 'Control+f')
  await hasKeyboard()
  await page.click('a')
  await isClosed()

  // Back ends the search, and only then leaves the page.
  const next = await (await chromium.waitForTarget((target) => target.url() === site.url('/next'))).asPage()
  await drawn(next)
  for (const goBack of [
    () => window.locator('[data-testid="back"]').click(),
    () => pressKey(window, 'Alt+ArrowLeft'),
  ]) {
    await pressKey(next, 'Control+f')
    await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
    await goBack()
    await isClosed()
  }
  assert.equal(next.url(), site.url('/next'))
  await window.locator('[data-testid="back"]').click()
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
})

test('the letters of which an input method makes a word lead the page nowhere', async (t) => {
  const site = await startTestSite(t, { '/': '<p>邮件<p style="margin-top: 3000px">you<p>邮件' })
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  await drawn(page)
  await pressKey(page, 'Control+f')
  await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
  const keyboard = await window.createCDPSession()
  await keyboard.send('Input.imeSetComposition', { text: 'you', selectionStart: 3, selectionEnd: 3 })
  // A search for them would have its time.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 200)))
  await keyboard.send('Input.insertText', { text: '邮件' })
  await window.waitForSelector('[data-testid="browser-page-find-surface"] ::-p-text(1/2)')
})

test('what was found stays selected when the search is closed, and keys go on from there', async (t) => {
  const site = await startTestSite(t, {
    '/frame': '<input value="typed"><p>a framed word</p><a id="framed-link" href="#">inner</a>',
    '/': `<a href="#first">first</a><p id="plain">a plain word</p><a id="link" href="#found">a linked word</a>
      <input id="field" value="some written word"><iframe src="/frame"></iframe>`,
  })
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  await drawn(page)
  const find = async (text: string, matches = '1/1') => {
    await pressKey(page, 'Control+f')
    await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
    await window.keyboard.type(text)
    await window.waitForSelector(`[data-testid="browser-page-find-surface"] ::-p-text(${matches})`)
  }
  /** In the document that has the keyboard. */
  const state = () =>
    page.evaluate(() => {
      const frame = document.querySelector('iframe')?.contentWindow as Window
      const used = frame.document.hasFocus() ? frame : globalThis.window
      const { activeElement } = used.document
      return [document.hasFocus(), String(used.getSelection()), activeElement?.id || activeElement?.localName]
    })

  const framed = page.frames()[1]
  await framed?.click('input')
  await find('plain word')
  await window.keyboard.press('Escape')
  await eventually(state, [true, 'plain word', 'body'])
  await pressKey(page, 'Tab')
  await eventually(state, [true, 'plain word', 'link'])

  await find('word', '1/4')
  await window.keyboard.press('Enter')
  await clickOn(window, 'browser-page-find-dismiss')
  await eventually(state, [true, 'word', 'link'])
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => location.hash === '#found')

  for (const [text, ...found] of [
    ['written', 'written', 'field'],
    ['framed word', 'framed word', 'body'],
    ['inner', 'inner', 'framed-link'],
    ['nowhere', 'inner', 'framed-link'],
  ]) {
    await find(text as string, text === 'nowhere' ? 'Not Found' : '1/1')
    await window.keyboard.press('Escape')
    await eventually(state, [true, ...found])
  }
})

test('a document inside the page is searched with it, and shows what was found', async (t) => {
  const lines = ['The invoice', 'is for you']
  const file = pdfFile([{ lines: ['Letter'] }, { lines }, { lines: ['The end'], isTurned: true }])
  const site = await startTestSite(t, {
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
    '/': '<p>An invoice</p><iframe src="/paper#navpanes=0" width="700" height="500" style="position: fixed; bottom: 0"></iframe>',
  })
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const viewer = await page.waitForFrame((frame) => frame.url().startsWith('chrome-extension:'))
  await viewer.waitForFunction('globalThis.viewer?.documentDimensions')
  await drawn(page)
  const status = (text: string) =>
    window.waitForSelector(`[data-testid="browser-page-find-surface"] ::-p-text(${text})`)
  await eventually(() => page.evaluate(() => document.hasFocus()), true)
  await pressKey(page, 'Control+f')
  await window.waitForSelector('[data-testid="browser-page-find-input"]:focus')
  // The viewer has it in its bar.
  await window.keyboard.type('paper')
  await status('Not Found')
  await pressKey(window, 'Control+a')
  await window.keyboard.type('invoice')
  await status('1/2')
  await window.keyboard.press('Enter')
  await status('2/2')
  await eventually(() => viewer.evaluate('viewer.viewport.getMostVisiblePage()'), 1)
  const [paper] = viewer.childFrames()
  // Where the bar lies.
  await paper?.evaluate(() => scrollBy({ top: -190, behavior: 'instant' }))
  await pressKey(window, 'Control+a')
  await window.keyboard.type('invoice is')
  await status('1/1')
  await matchIs('above', window)
  await window.keyboard.press('Escape')
  await eventually(
    () => paper?.evaluate(() => [getSelection()?.toString(), document.hasFocus()]),
    ['invoice\nis', true],
  )
})

/** Waits until the bar leaves it free. */
async function matchIs(place: 'above' | 'below', window: Page): Promise<void> {
  await window.waitForFunction(
    (place) => {
      const [word, bar] = [
        '[data-testid="match-marks"] path:last-child',
        '[data-testid="browser-page-find-surface"]',
      ].map((selector) => document.querySelector(selector)?.getBoundingClientRect())
      if (!word || !bar || word.height === 0) return false
      return place === 'above' ? word.bottom < bar.top : bar.bottom < word.top
    },
    {},
    place,
  )
}
