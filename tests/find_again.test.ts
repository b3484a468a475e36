import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, drawn, filesNaming, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const input = '[data-testid="browser-page-find-input"]'
const surface = '[data-testid="browser-page-find-surface"]'

/** What the field holds, whether all of it is selected, and what was found. */
function searchIn(window: Page) {
  return window.evaluate(
    (input, surface) => {
      const field = document.querySelector<HTMLInputElement>(`${input}:focus`)
      if (!field) return undefined
      const { value, selectionStart, selectionEnd } = field
      const isSelected = selectionStart === 0 && selectionEnd === value.length
      const found = document.querySelector(`${surface} [role="status"]`)?.textContent ?? ''
      return [isSelected ? `[${value}]` : value, found]
    },
    input,
    surface,
  )
}

async function openSite(
  t: TestContext,
  pages: Readonly<Record<string, string>>,
  size?: { width: number; height: number },
) {
  const site = await startTestSite(t, pages)
  const browser = await openTestBrowser(t, { urls: [site.url('/')], ...(size && { size }) })
  const { window, chromium } = browser
  const pageAt = async (path: string) => {
    const page = await (await chromium.waitForTarget((target) => target.url() === site.url(path))).asPage()
    await drawn(page)
    await eventually(() => page.evaluate(() => document.hasFocus()), true)
    return page
  }
  const close = async () => {
    await window.keyboard.press('Escape')
    await window.waitForFunction((bar) => !document.querySelector(bar), {}, surface)
  }
  const searchIs = (...wanted: readonly [string, string]) => eventually(() => searchIn(window), wanted)
  return { site, browser, window, pageAt, close, searchIs }
}

test('a search goes on where it was closed, in every tab, and a private one stays with itself', async (t) => {
  const needles = '<p>needle</p>'.repeat(3)
  const { site, browser, window, pageAt, close, searchIs } = await openSite(t, {
    '/': needles,
    '/2': `<p style="height: 2000px">${needles}`,
    '/private': needles,
    '/later': needles,
  })
  const open = async (key: string, path: string) => {
    await pressKey(window, key)
    await window.keyboard.type(`${site.url(path)}\n`)
    return pageAt(path)
  }
  const first = await pageAt('/')
  await pressKey(first, 'Control+f')
  await searchIs('[]', '')
  await window.keyboard.type('needle')
  await searchIs('needle', '1/3')
  await close()
  await pressKey(first, 'F3')
  await searchIs('[needle]', '2/3')
  await close()
  await pressKey(first, 'Control+f')
  await searchIs('[needle]', '2/3')
  await close()
  await pressKey(first, 'Shift+F3')
  await searchIs('[needle]', '1/3')

  // Emptied on purpose, it stays so until it is closed.
  await window.locator('[data-testid="browser-page-find-clear"]').click()
  await searchIs('[]', '')
  await pressKey(window, 'Control+f')
  await searchIs('[]', '')
  await close()

  const second = await open('Control+t', '/2')
  await pressKey(second, 'Control+f')
  await searchIs('[needle]', '1/3')
  // Whoever opens it may want something else, from where they are.
  await close()
  await eventually(() => second.evaluate(() => document.hasFocus()), true)
  assert.deepEqual(await second.evaluate(() => [scrollY, String(getSelection())]), [0, ''])
  await pressKey(second, 'Control+f')
  await searchIs('[needle]', '1/3')
  await window.keyboard.press('Enter')
  await second.waitForFunction(() => scrollY > 0)
  await searchIs('[needle]', '1/3')
  for (let left = 6; left > 0; left--) await window.keyboard.press(left === 6 ? 'End' : 'Backspace')
  await searchIs('n', '1/3')
  await window.keyboard.press('Backspace')
  await searchIs('[]', '')
  await close()
  await pressKey(second, 'Control+f')
  await searchIs('[needle]', '1/3')
  await close()

  const hidden = await open('Control+Shift+N', '/private')
  await pressKey(hidden, 'Control+f')
  await searchIs('[]', '')
  await window.keyboard.type('hushed')
  await searchIs('hushed', 'Not Found')
  await close()
  await pressKey(hidden, 'Control+f')
  await searchIs('[hushed]', 'Not Found')
  await close()
  await pressKey(hidden, 'Control+w')
  await eventually(() => hidden.isClosed(), true)
  await pressKey(await pageAt('/2'), 'Control+f')
  await searchIs('[needle]', '1/3')
  await close()
  const other = await open('Control+Shift+N', '/later')
  await pressKey(other, 'Control+f')
  await searchIs('[]', '')

  await browser.close()
  assert.deepEqual(filesNaming(browser.profile.folder, ['hushed']), [])
})

test('what is selected in the page is looked for, and what is typed meanwhile is not lost', async (t) => {
  const { window, pageAt, close, searchIs } = await openSite(t, {
    '/frame': '<p>word</p><p><b id="framed">framed</b><input id="secret" type="password" value="password">',
    '/': `<p>word</p><p><b id="other">other</b><p><b id="second">word</b><p id="long">one<br>two</p>
      <input id="field" value="written"><iframe src="/frame"></iframe>`,
  })
  const page = await pageAt('/')
  const frame = page.frames()[1]
  for (const [place, in_, query, found] of [
    ['#second', page, 'word', '2/3'],
    ['#other', page, 'other', '1/1'],
    ['#field', page, 'written', '1/1'],
    ['#framed', frame, 'framed', '1/1'],
    // Nobody may read it over a shoulder.
    ['#secret', frame, 'framed', '1/1'],
  ] as const) {
    await in_?.click(place, { count: 2 })
    await pressKey(page, 'Control+f')
    await searchIs(`[${query}]`, found)
    await close()
  }
  await page.click('#other', { count: 2 })
  for (const key of ['browser-page-menu-button', 'browser-page-find-action']) await clickOn(window, key)
  await searchIs('[other]', '1/1')
  // Asked for once more, it is what has been typed since.
  await window.keyboard.type('word')
  await searchIs('word', '1/3')
  for (const key of ['browser-page-menu-button', 'browser-page-find-action']) await clickOn(window, key)
  await searchIs('[word]', '1/3')
  await close()
  // What was found last is selected, but not by the person.
  await page.click('#long', { count: 1 })
  await page.evaluate(() => getSelection()?.selectAllChildren(document.querySelector('#long') as Element))
  await pressKey(page, 'Control+f')
  await searchIs('[word]', '1/3')
  await close()

  await page.click('#other', { count: 2 })
  await page.evaluate(() => {
    addEventListener('keydown', () =>
      setTimeout(() => {
        for (const end = performance.now() + 800; performance.now() < end; );
      }),
    )
  })
  await pressKey(page, 'Control+f')
  await window.keyboard.type('wor')
  await searchIs('wor', '1/3')
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 1000)))
  await searchIs('wor', '1/3')
  assert.equal(await page.$eval('#field', (field) => (field as HTMLInputElement).value), 'written')
})

test('a document and an article begin with what is selected there, or searched for elsewhere', async (t) => {
  const lines = ['One invoice', 'Two invoices', 'Three']
  const file = pdfFile([{ lines }, { lines }])
  const paragraph = `<p>${'The river had been low all summer, and nobody thought much of it. '.repeat(9)}</p>`
  const site = await startTestSite(t, {
    '/': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
    '/article': `<title>River</title><article><h1>River</h1><h2>valley</h2>${paragraph.repeat(4)}</article>`,
  })
  const { window } = await openTestBrowser(t, { urls: [site.url('/')], size: { width: 1280, height: 800 } })
  const searchIs = (...wanted: readonly [string, string]) => eventually(() => searchIn(window), wanted)
  const mark = async (text: string) => {
    const piece = await window.waitForSelector(`.pdf-pages .textLayer ::-p-text(${text})`)
    const { x, y, height } = (await piece?.boundingBox()) ?? { x: 0, y: 0, height: 0 }
    await window.mouse.click(x + 3, y + height / 2, { count: 2 })
  }
  await mark('Three')
  await pressKey(window, 'Control+f')
  await searchIs('[Three]', '1/2')
  await window.keyboard.type('invoice')
  await searchIs('invoice', '1/4')
  await window.keyboard.press('Enter')
  await searchIs('invoice', '2/4')
  const place = () => window.$eval('.pdf-pages', ({ scrollTop }) => scrollTop)
  const before = await place()
  for (const [key, found] of [
    ['Control+f', '2/4'],
    ['F3', '3/4'],
  ] as const) {
    await window.keyboard.press('Escape')
    await window.waitForFunction((bar) => !document.querySelector(bar), {}, surface)
    if (found === '3/4') assert.equal(await place(), before)
    await pressKey(window, key)
    await searchIs('[invoice]', found)
  }

  await pressKey(window, 'Control+t')
  await window.keyboard.type(`${site.url('/article')}\n`)
  await window.waitForSelector('::-p-text(River)')
  for (const key of ['browser-page-menu-button', 'browser-page-menu-reader-action'])
    await clickOn(window, key)
  const fieldHolds = (text: string) =>
    eventually(
      () =>
        window.$eval(
          '[data-testid="reader-search-input"]:focus',
          (field) => (field as HTMLInputElement).value,
        ),
      text,
    )
  await window.waitForSelector('[data-testid="reader"] ::-p-text(valley)')
  await pressKey(window, 'Control+f')
  await fieldHolds('invoice')
  await window.keyboard.press('Escape')
  await window.waitForSelector('[data-testid="reader-search-input"]', { hidden: true })
  await window.evaluate(() => {
    const words = document.evaluate('//section//*[text()="valley"]', document).iterateNext() as Element
    getSelection()?.selectAllChildren(words)
  })
  await pressKey(window, 'Control+f')
  await fieldHolds('valley')
})

test('on a phone neither the keyboard nor a bar covers what was found', async (t) => {
  const size = { width: 430, height: 930 }
  const viewport = '<meta name="viewport" content="width=device-width">'
  const { window, pageAt, close, searchIs } = await openSite(
    t,
    { '/': `${viewport}<p style="height: 825px"><p><b>needle</b><p style="height: 3000px">` },
    size,
  )
  const page = await pageAt('/')
  const isFree = () =>
    window.evaluate((surface) => {
      const [word, bar] = ['[data-testid="match-marks"] path:last-child', surface].map((each) =>
        document.querySelector(each)?.getBoundingClientRect(),
      )
      if (!word || !bar || word.height === 0 || bar.bottom > innerHeight) return false
      return word.bottom < bar.top || bar.bottom < word.top
    }, surface)
  await pressKey(page, 'Control+f')
  await searchIs('[]', '')
  await window.keyboard.type('needle')
  await searchIs('needle', '1/1')
  await close()
  // Where the bar will lie.
  await page.evaluate(() => scrollTo(0, 0))
  await pressKey(page, 'Control+f')
  await searchIs('[needle]', '1/1')
  await eventually(isFree, true)
  await window.setViewport({ ...size, height: 500 })
  await page.waitForFunction(() => innerHeight < 500)
  await eventually(isFree, true)
})
