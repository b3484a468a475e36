import assert from 'node:assert/strict'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type TestContext, test } from 'node:test'
import type { Page, Target } from 'puppeteer-core'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

const phone = { width: 430, height: 930 }

const paragraphs = Array.from(
  { length: 60 },
  (_, index) => `${index % 12 === 5 ? `<h2>Chapter ${index}</h2>` : ''}<p>Paragraph ${index} tells of the
    mill and the river, of a tin with notebooks in it, and of the first frost, which came early that year
    and stayed until the geese were gone.</p>`,
)
const article = `<!doctype html><html lang="en"><title>The Mill_河谷网</title><input id="field">
  <article><h1>The Mill</h1>${paragraphs.join('')}<p>An <a href="/other">other page</a> ends it.</p></article></html>`

async function startArticleSite(t: TestContext) {
  return startTestSite(t, { '/mill': article, '/other': '<title>Other</title><p>Other</p>' })
}

const press = async (window: Page, ...keys: readonly string[]) => {
  for (const key of keys) await window.locator(`[data-testid="${key}"]:not([inert] *)`).click()
}
const openReader = async (window: Page) => {
  await press(window, 'browser-page-menu-button', 'browser-page-menu-reader-action')
  // Until it lies over the whole page, presses below its edge are the page's.
  await window.waitForFunction(() => {
    const reader = document.querySelector('[data-testid="reader"] > div')
    return reader && getComputedStyle(reader).clipPath === 'none'
  })
}
/** What somebody reads now: only the leaves in sight can be used. */
const untilRead = (window: Page, text: RegExp) =>
  window.waitForFunction(
    (source) => {
      const pages = document.querySelectorAll<HTMLElement>('[data-testid^="reader-page-"]:not([inert] *)')
      const read = Array.from(pages, (page) => page.firstElementChild?.textContent).join(' ')
      return new RegExp(source, 's').test(read) && read
    },
    {},
    text.source,
  )
const isGone = (window: Page) => window.waitForSelector('[data-testid="reader"]', { hidden: true })

test('whoever reads on comes back to the same passage, whatever the letters, and finds the page as it was', async (t) => {
  const site = await startArticleSite(t)
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile, size: phone, urls: [site.url('/mill')] })
  const target = await first.chromium.waitForTarget((found) => found.url() === site.url('/mill'))
  const page = await target.asPage()
  await drawn(page)
  await page.type('#field', 'half typed')
  await openReader(first.window)

  for (const start of [1, 2, 3]) {
    await first.window.keyboard.press('ArrowRight')
    await first.window.waitForSelector(`[data-testid="reader-page-${start}"]:not([inert] *)`)
  }
  const read = await (await untilRead(first.window, /Paragraph/)).jsonValue()
  const passage = String(read).slice(0, 40)
  await press(first.window, 'reader-bookmark')
  await first.window.waitForSelector('[aria-label="Remove bookmark"]')
  // The card of the tab shows what is read in it.
  await press(first.window, 'browser-bottom-bar-menu-trigger', 'all_tab_list')
  await first.window.waitForSelector('[data-testid="browser-tab-grid"] [data-testid="reader-page-3"]')
  await first.window.waitForSelector('[data-testid="workspace-scene-overview"][aria-busy="false"]')
  await first.window.keyboard.press('Escape')
  await first.window.waitForSelector('[data-testid="workspace-scene-fullscreen"][aria-busy="false"]')
  await press(first.window, 'reader-more', 'reader-settings')
  for (const _ of [1, 2, 3]) await first.window.locator('[aria-label="Increase Text size"]').click()
  await press(first.window, 'reading-settings-done')
  await first.window.waitForSelector('[data-testid="reading-settings-sheet"]', { hidden: true })
  await untilRead(first.window, new RegExp(passage))

  // The page has no other one before it: Back leads out of the reader.
  await press(first.window, 'browser-navigation-back')
  await isGone(first.window)
  assert.equal(await page.$eval('#field', (field) => (field as HTMLInputElement).value), 'half typed')
  await first.window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  await first.close()

  const { window } = await openTestBrowser(t, { profile, size: phone })
  await openReader(window)
  await untilRead(window, new RegExp(passage))
  await press(window, 'reader-more', 'reader-outline', 'reader-bookmarks-tab')
  await window.waitForSelector(`[data-testid="reader-bookmarks"] ::-p-text(${passage})`)
})

test('a finger takes a leaf along, a mouse marks words, a search leads to its words, and a link to its page', async (t) => {
  const site = await startArticleSite(t)
  const { window, chromium } = await sharedBrowser(t, {
    urls: [site.url('/mill')],
    size: { width: 1280, height: 800 },
  })
  await openReader(window)
  await untilRead(window, /^The Mill\s*Paragraph 0 /)
  const drag = async (from: number, to: number) => {
    const finger = await window.touchscreen.touchStart(from, 400)
    await finger.move((from + to) / 2, 400)
    await finger.move(to, 400)
    await finger.end()
  }
  await drag(1000, 300)
  await window.waitForSelector('[data-testid="reader-page-2"]:not([inert] *)')
  await drag(300, 1000)
  await untilRead(window, /Paragraph 0 /)

  const marked = () => window.evaluate(() => String(getSelection()))
  await window.mouse.move(500, 400)
  await window.mouse.down()
  await window.mouse.move(100, 400, { steps: 3 })
  await window.mouse.up()
  assert.match(await marked(), /\w+ \w+/)
  await window.mouse.click(300, 400, { count: 2 })
  assert.match(await marked(), /^\w+\W?$/)
  // Nothing of the reader's paper and letters.
  const copied = await window.evaluate(() => {
    const kinds = new Promise((resolve) => {
      addEventListener('copy', ({ clipboardData }) => resolve(clipboardData?.types), { once: true })
    })
    document.execCommand('copy')
    return kinds
  })
  assert.deepEqual(copied, ['text/plain'])
  const beforeLine = await window.evaluate(() => {
    const words = document.evaluate('//section//*[contains(text(), "Paragraph 1")]', document).iterateNext()
    return (words as Element).getBoundingClientRect().left - 6
  })
  await window.mouse.move(beforeLine, 400)
  await window.mouse.down()
  await window.mouse.move(beforeLine + 150, 400, { steps: 3 })
  await window.mouse.up()
  assert.match(await marked(), /\w+ \w+/)
  await window.waitForSelector('[data-testid="reader-page-0"]:not([inert] *)')

  // Another tab takes the keyboard, and the reader has it back.
  await pressKey(window, 'Control+t')
  await window.waitForSelector('[data-testid="reader"]', { hidden: true })
  await window.waitForSelector('[data-testid="browser-desktop-address-field"]:focus')
  await pressKey(window, 'Control+w')
  await window.waitForFunction(() => document.activeElement?.matches('[data-testid="reader"]'))
  await window.keyboard.press('ArrowRight')
  await window.waitForSelector('[data-testid="reader-page-2"]:not([inert] *)')

  await pressKey(window, 'Control+f')
  await window.waitForSelector('[data-testid="reader-search-input"]:focus')
  await window.keyboard.type('ENDS it')
  await window.locator('[data-testid="reader-search-matches"] ::-p-text(ends it)').click()
  await untilRead(window, /other page ends it/)
  await window.waitForSelector('[data-testid^="reader-page-"]:not([inert] *) mark')
  // The next words replace the last ones.
  await pressKey(window, 'Control+f')
  const field = await window.waitForSelector('[data-testid="reader-search-input"]:focus')
  await window.keyboard.type('page')
  assert.equal(await field?.evaluate((input) => (input as HTMLInputElement).value), 'page')
  await window.keyboard.press('Escape')
  await window.waitForSelector('[data-testid="reader-search-input"]', { hidden: true })
  const link = await window.waitForSelector('[data-link]:not([inert] *)')
  await link?.click({ button: 'middle' })
  await chromium.waitForTarget((found) => found.url() === site.url('/other'))
  assert.ok(await window.$('[data-testid="reader"]'))
  await link?.click()
  await isGone(window)
  await window.waitForSelector('::-p-text(Other)')
})

test('keys mark more words on the page, and copy them; nothing marked leaves the clipboard as it is', async (t) => {
  const site = await startArticleSite(t)
  const { window } = await sharedBrowser(t, { urls: [site.url('/mill')], size: phone })
  await openReader(window)
  await press(window, 'reader-more', 'reader-select')
  await window.waitForSelector('[data-selecting]')
  const marked = () => window.evaluate(() => String(getSelection()))
  const copied = async () => {
    await pressKey(window, 'Control+c')
    return window.evaluate(() => navigator.clipboard.readText())
  }
  const place = await window.evaluate(() => {
    const words = document.evaluate('//section//*[contains(text(), "Paragraph 1")]', document).iterateNext()
    const { left, top } = (words as Element).getBoundingClientRect()
    return { x: left + 20, y: top + 10 }
  })
  await window.mouse.click(place.x, place.y, { count: 2 })
  await window.keyboard.down('Shift')
  for (const _ of 'graph') await window.keyboard.press('ArrowLeft')
  assert.equal(await marked(), 'Para')
  await window.keyboard.press('ArrowDown')
  await window.keyboard.up('Shift')
  const words = await marked()
  assert.match(words, /^Paragraph 1 tells of/)
  assert.equal(await copied(), words)
  await window.mouse.click(place.x, place.y)
  assert.equal(await marked(), '')
  assert.equal(await copied(), words)
  await window.keyboard.press('ArrowRight')
  await window.waitForSelector('[data-testid="reader-page-1"]:not([inert] *)')
  assert.equal(await copied(), words)
})

test('an article opens although its page waits for a script that never comes', async (t) => {
  const paragraph = '<p>The river had been low all summer, and nobody in the valley thought much of it.</p>'
  const site = createServer((request, answer) => {
    if (request.url !== '/') return
    answer.writeHead(200, { 'content-type': 'text/html' })
    answer.end(
      `<!doctype html><title>Low water</title><article>${paragraph.repeat(30)}</article><script src="/never"></script>`,
    )
  })
  await new Promise<void>((ready) => site.listen(0, '127.0.0.1', ready))
  t.after(() => site.closeAllConnections())
  t.after(() => site.close())
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const { window } = await openTestBrowser(t, { urls: [url], size: phone })
  await window.waitForSelector('::-p-text(Low water)')
  await press(window, 'browser-page-menu-button', 'browser-page-menu-reader-action')
  await window.waitForSelector('[data-testid="reader-preparing"]')
  await untilRead(window, /The river/)
  await window.waitForSelector('[data-testid="reader-preparing"]', { hidden: true })
})

test('a picture that is lost leaves its room to the text', async (t) => {
  const paragraph = '<p>The river had been low all summer, and nobody in the valley thought much of it.</p>'
  const picture = '<img src="/gone" width="400" height="390" alt="The wheel">'
  const site = await startTestSite(t, {
    '/': `<!doctype html><title>Low water</title><article>${paragraph.repeat(3)}${picture}<p>Behind it.</p>${paragraph.repeat(30)}</article>`,
  })
  const { window, chromium } = await sharedBrowser(t, { urls: [site.url('/')], size: phone })
  await openReader(window)
  // All on the first page.
  await untilRead(window, /^Low water.*The wheel.*Behind it/)
  // It is printed as it is read. Without a display the engine asks nobody how.
  await pressKey(window, 'Control+p')
  const isPaper = (target: Target) => target.url().startsWith('data:text/html')
  const paper = await (await chromium.waitForTarget(isPaper)).asPage()
  await paper.waitForFunction(() => document.title === 'Low water')
  assert.match(await paper.evaluate(() => document.body.textContent), /^Low water.*The wheel.*Behind it/s)
})

test('no reader opens over another page than the one it was asked for', async (t) => {
  const site = await startArticleSite(t)
  const { window, chromium } = await sharedBrowser(t, { urls: [site.url('/mill')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/mill'))).asPage()
  await drawn(page)
  await press(window, 'browser-page-menu-button')
  // Whatever is asked of the page waits until it leaves.
  const leaving = page.evaluate(() => {
    const end = Date.now() + 700
    while (Date.now() < end);
    location.href = '/other'
  })
  await press(window, 'browser-page-menu-reader-action')
  await leaving.catch(() => {})
  await window.waitForSelector('::-p-text(Other)')
  // It comes after the first, whatever has become of that.
  await press(window, 'browser-page-menu-button', 'browser-page-menu-reader-action')
  await untilRead(window, /^Other/)
})

test('the history takes along where somebody has stopped reading, but no bookmark', async (t) => {
  const site = await startArticleSite(t)
  const { window } = await openTestBrowser(t, { urls: [site.url('/mill')], size: phone })
  await openReader(window)
  await window.keyboard.press('End')
  await untilRead(window, /other page ends it/)
  await press(window, 'reader-bookmark', 'reader-close')
  await isGone(window)
  await pressKey(window, 'Control+Shift+Delete')
  await press(window, 'browser-clear-data-confirm')
  await window.waitForSelector('[data-testid="browser-clear-data-confirm"]', { hidden: true })
  await openReader(window)
  await untilRead(window, /Paragraph 0 /)
  await press(window, 'reader-more', 'reader-outline', 'reader-bookmarks-tab')
  await window.waitForSelector('[data-testid="reader-bookmarks"] [role="button"]')
})

test('private reading leaves nothing', async (t) => {
  const site = await startArticleSite(t)
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  await pressKey(window, 'Control+Shift+n')
  await window.waitForSelector('[data-private="true"]')
  await window.keyboard.type(`${site.url('/mill')}\n`)
  await browser.chromium.waitForTarget((found) => found.url() === site.url('/mill'))
  await openReader(window)
  await press(window, 'reader-bookmark')
  await window.waitForSelector('[aria-label="Remove bookmark"]')
  await window.keyboard.press('ArrowRight')
  await press(window, 'reader-close')
  await isGone(window)
  await browser.close()
  assert.deepEqual(filesNaming(profile, ['/mill', 'the geese']), [])
})

test('a PDF in sight in a page is read with it, however the page shows it', async (t) => {
  const tag = '<iframe src="/paper" width="500" height="400"></iframe>'
  const file = pdfFile([{ lines: ['Seat 14 <window>'] }, { lines: ['Bring this & a passport'] }])
  const site = await startTestSite(t, {
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
    '/iframe': `<!doctype html><title>Ticket</title><p>Have a good trip</p>${tag}`,
    '/embed': '<!doctype html><title>Ticket</title><embed src="/paper" width="500" height="400">',
    '/object': '<!doctype html><title>Ticket</title><object data="/paper" width="500" height="400"></object>',
    '/made': `<!doctype html><title>Ticket</title><body><script>
      fetch('/paper').then((answer) => answer.blob()).then((file) => {
        const frame = document.createElement('iframe')
        frame.src = URL.createObjectURL(file)
        document.body.append(frame)
      })</script>`,
  })
  for (const path of ['/iframe', '/embed', '/object', '/made']) {
    const { chromium, window } = await sharedBrowser(t, { urls: [site.url(path)] })
    const page = await (await chromium.waitForTarget((each) => each.url() === site.url(path))).asPage()
    await page.waitForFrame((each) => each.url().startsWith('chrome-extension:'))
    await drawn(page)
    await openReader(window)
    await untilRead(window, /Ticket.*Seat 14 <window>.*Bring this & a passport/)
    await press(window, 'reader-close')
    await isGone(window)
  }
})
