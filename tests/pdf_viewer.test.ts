/*
 * Opens PDF documents in a browser window in the ways a person can, and checks what is shown,
 * selected, copied, searched, saved, printed and remembered. Documents are made by pdfFile and
 * mostly served by a site that the test starts; keys and the mouse act on the window, while pageAt
 * gives the web page living in a tab. Most checks wait for a state instead of a time, with
 * readingAt as the usual sign that a document can be used. Tests about a restart open two browsers
 * one after the other with one profile, and the first must be closed before the second begins.
 */
import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { test } from 'node:test'
import { pathToFileURL } from 'node:url'
import type { Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, element, filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

/**
 * Tests that close a browser and open it again with the same profile don't use this one, but call
 * openTestBrowser themselves.
 */
const sharedBrowser = shareBrowser()

const key = (name: string) => `[data-testid="${name}"]`
/**
 * Presses the named controls one after the other. Each is waited for until it is there and not
 * disabled, so a later name may belong to something that the earlier press opens.
 */
const press = async (window: Page, ...names: readonly string[]) => {
  for (const name of names) await window.locator(`${key(name)}:not([aria-disabled="true"])`).click()
}

/**
 * The length is sent along, so a loader can tell a whole file from one that was cut off. Headers
 * given by the caller come last and win over those set here.
 */
function sendPdf(response: ServerResponse, file: Buffer, headers = {}): void {
  response.writeHead(200, { 'content-type': 'application/pdf', 'content-length': file.length, ...headers })
  response.end(file)
}

/** The live page with the address, once it is there. */
async function pageAt({ chromium }: Browser, url: string): Promise<Page> {
  // The address has to match exactly and is the one after redirects: whoever is sent from a
  // document to the login is waited for under the login's address. asPage is needed because what
  // is shown in a tab need not be a target of the kind that puppeteer treats as a page by itself.
  const target = await chromium.waitForTarget((candidate) => candidate.url() === url)
  return target.asPage()
}

/** The document in front is drawn, can be selected, and stands at the page. */
async function readingAt(window: Page, page: number): Promise<void> {
  // Any text on any drawn page is enough here; the number in the toolbar tells the place. It
  // counts from one, while pdfFile's outline and jumps count from zero.
  await window.waitForSelector('.pdf-pages .textLayer span')
  await window.waitForFunction(
    (wanted) =>
      document.querySelector<HTMLInputElement>('[data-testid="vexlan-pdf-page-input"]')?.value === wanted,
    {},
    String(page),
  )
}

/**
 * At this width there are a tab strip and an address field, which many tests press or read. Tests
 * of the narrow window find other controls, such as the menu of the bottom bar.
 */
const wide = { width: 1280, height: 800 }

test('a document behind a login opens with one request, wherever it comes from, and is a step of its tab', async (t) => {
  // Each check takes the entries out with splice(0), so the next one sees only the requests made
  // since.
  const requests: string[] = []
  const file = pdfFile(
    Array.from({ length: 12 }, (_, page) => ({ lines: [`Page ${page + 1}`, 'First line', 'Second line'] })),
    [{ title: 'Beginning', page: 0, children: [{ title: 'Inside', page: 4 }] }],
  )
  // Without the cookie there is no document but a redirect. A viewer that fetched the file by
  // itself, apart from the tab's sign-in, would end at the login and never show a page.
  const answer = (request: IncomingMessage, response: ServerResponse) => {
    requests.push(`${request.method} ${request.url}`)
    if (request.headers.cookie?.includes('in=yes')) return sendPdf(response, file)
    response.writeHead(302, { location: '/login' }).end()
  }
  const site = await startTestSite(t, {
    '/': (_, response) =>
      response
        // Without a day on which it ends: the sign-in comes back with the tabs.
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'in=yes; HttpOnly' })
        .end(`<title>Start</title><input id="typed"><a href="/paper">x</a><a id="new" href="/paper" target="_blank">x</a>
          <form method="post" action="/paper"><button>x</button></form>`),
    '/out': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'in=; max-age=0' })
        .end('<title>Out</title>'),
    '/login': '<title>Login</title>',
    '/paper': answer,
  })
  const profile = newProfile()
  const first = await openTestBrowser(t, {
    profile,
    urls: [site.url('/')],
    size: wide,
  })
  const { window } = first
  const start = await pageAt(first, site.url('/'))
  /** Nobody presses a page that is only just coming. */
  const backAtStart = async () => {
    await press(window, 'back')
    await start.waitForFunction(() => document.visibilityState === 'visible')
    await drawn(start)
  }
  await start.waitForSelector('a')
  await drawn(start)
  // This is never sent anywhere. Finding it again after Back shows that the page itself was kept
  // and not loaded anew.
  await start.$eval('#typed', (input) => {
    ;(input as HTMLInputElement).value = 'half'
  })

  await start.click('a')
  await readingAt(window, 1)
  // The inner heading has page 4 counted from zero, so it leads to page 5. The outline has to be
  // opened and its first heading unfolded before that one can be pressed.
  await press(
    window,
    'vexlan-pdf-sidebar-toggle',
    'vexlan-pdf-outline-expand-0',
    'vexlan-pdf-outline-node-0.0',
  )
  await readingAt(window, 5)
  assert.deepEqual(requests.splice(0), ['GET /paper'])

  await backAtStart()
  await eventually(() => start.$eval('#typed', (input) => (input as HTMLInputElement).value), 'half')
  // Forward returns to the step as it was left, at page 5, and needs no request. Pressing the link
  // again below is a new step: it asks the server once and begins at page 1.
  await press(window, 'forward')
  await readingAt(window, 5)
  assert.deepEqual(requests.splice(0), [])

  await backAtStart()
  await start.click('a')
  await readingAt(window, 1)
  await backAtStart()
  await start.click('button')
  await readingAt(window, 1)
  await backAtStart()
  await start.click('#new')
  await readingAt(window, 1)
  // One request for the link, one for the form and one for the new tab. The form's has to be a
  // POST, as the document is the answer to it and not to a plain address.
  assert.deepEqual(requests.splice(0), ['GET /paper', 'POST /paper', 'GET /paper'])
  // What the tab remembers is looked up in the browser's own database, opened for reading only,
  // while the browser is still running. Closing before the state is written would make the restart
  // below start from an older one, so the test waits for each change to arrive.
  const database = new DatabaseSync(join(first.profile.support, 'vexlan.sqlite'), { readOnly: true })
  const kept = database.prepare('SELECT 1 FROM tab_page_state WHERE instr(CAST(state AS TEXT), ?)')
  const isKept = (words: string) => kept.get(words) !== undefined
  // The whole page stays in sight.
  await pressKey(window, 'Control+]')
  await eventually(() => isKept('"turn":90'), true)
  await pressKey(window, 'Control+[')
  await eventually(() => isKept('"turn":90'), false)
  await press(window, 'vexlan-pdf-page-input', 'vexlan-pdf-page-input')
  await window.keyboard.type('7\n')
  await readingAt(window, 7)
  // Page 7 is kept as 6, since the state counts from zero.
  await eventually(() => isKept('"page":6'), true)
  database.close()
  await first.close()

  const second = await openTestBrowser(t, { profile, size: wide })
  await readingAt(second.window, 7)
  assert.deepEqual(requests.splice(0), ['GET /paper'])
  // Another tab takes the sign-in away. The document stays readable at its place, since coming
  // back to its tab fetches nothing; only the reload asks again, is sent to the login, and the
  // viewer's toolbar makes room for an ordinary page.
  await pressKey(second.window, 'Control+t')
  await second.window.keyboard.type(`${site.url('/out')}\n`)
  await pageAt(second, site.url('/out'))
  await pressKey(second.window, 'Control+w')
  await readingAt(second.window, 7)
  await pressKey(second.window, 'Control+r')
  await pageAt(second, site.url('/login'))
  await second.window.waitForSelector(`${key('browser-desktop-tab-strip')} ::-p-text(Login)`)
  await second.window.waitForSelector(key('vexlan-pdf-toolbar'), { hidden: true })
})

test('a document is searched like a page, in any letters, and goes around', async (t) => {
  // One letter is a radical, as programs that save documents write it.
  const lines = ['In New York', 'new', 'york and 查找网\u2eda中的文字']
  const site = await startTestSite(t, {
    '/': (_, response) =>
      sendPdf(response, pdfFile([{ lines }, { lines: ['nothing'] }, { lines: ['New York'] }])),
  })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  await pressKey(window, 'Control+f')
  await element(window, 'browser-page-find-input')
  const status = (text: string) =>
    window.waitForSelector(`${key('browser-page-find-surface')} ::-p-text(${text})`)
  await window.keyboard.type('new york')
  await status('1/3')
  // There are two matches on page one, the second running over a line end from new to york, and
  // one on page three. After the third, Enter goes around to the first. Letter case makes no
  // difference.
  for (const [place, page] of [
    ['2/3', 1],
    ['3/3', 3],
    ['1/3', 1],
  ] as const) {
    await window.keyboard.press('Enter')
    await status(place)
    await readingAt(window, page)
  }
  await pressKey(window, 'Control+a')
  // The page has a radical in place of the third letter's usual form, and the usual one is typed.
  // The match and the text selected after Escape both have the usual one.
  await window.keyboard.type('网页中的文字')
  await status('1/1')
  await window.waitForFunction(() => (CSS.highlights.get('pdf-active-match')?.size ?? 0) > 0)
  await window.keyboard.press('Escape')
  await window.waitForFunction(() => !CSS.highlights.has('pdf-active-match'))
  await eventually(() => window.evaluate(() => String(getSelection())), '网页中的文字')
  // A search begins where the reader is: at page three the first match shown is the third of
  // three, though the same words stand on page one.
  await window.keyboard.press('End')
  await readingAt(window, 3)
  await pressKey(window, 'Control+f')
  await window.waitForSelector(`${key('browser-page-find-input')}:focus`)
  await window.keyboard.type('new york')
  await status('3/3')
  await readingAt(window, 3)
})

test('an address with a page in it opens the document there', async (t) => {
  const pages = Array.from({ length: 6 }, (_, page) => ({ lines: [`Page ${page + 1}`] }))
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile(pages)) })
  // The number behind the sign counts pages from one.
  const { window } = await sharedBrowser(t, { urls: [`${site.url('/')}#page=3`], size: wide })
  await readingAt(window, 3)
})

test('a page that lies across is as wide as the others, and can be turned for as long as the tab is there', async (t) => {
  const pages = [{ lines: ['Upright'] }, { lines: ['Across the page'], isTurned: true }]
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile(pages)) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  await press(window, 'vexlan-pdf-next-page')
  // The page is turned by a quarter, so its line runs from top to bottom and its box is much
  // higher than wide.
  const { width, height } = await middleOf(window, 'Across the page')
  assert.ok(height > 2 * width)
  // Gives each page's width and whether it is higher than wide. Both pages fill the window's 1280
  // pixels, whichever way they lie.
  const shapes = () =>
    window.$$eval('.pdf-pages .page', (all) =>
      all.map((page) => page.getBoundingClientRect()).map(({ width, height }) => [width, height > width]),
    )
  const [upright, across] = [
    [wide.width, true],
    [wide.width, false],
  ]
  assert.deepEqual(await shapes(), [upright, across])

  // Turning goes for the whole document and adds to what a page has of its own: the upright one
  // now lies across, and the other stands upright. This must outlast a visit to another tab, where
  // the pages are gone from the view.
  await pressKey(window, 'Control+[')
  await eventually(shapes, [across, upright])
  await pressKey(window, 'Control+t')
  await window.waitForSelector('.pdf-pages .page', { hidden: true })
  await pressKey(window, 'Control+Shift+Tab')
  await readingAt(window, 2)
  assert.deepEqual(await shapes(), [across, upright])
  const turned = await middleOf(window, 'Across the page')
  assert.ok(turned.width > 2 * turned.height)

  // Enlarged, a page is seen from where somebody has pushed it to.
  for (let times = 0; times < 3; times++) await pressKey(window, 'Control+=')
  await window.$eval('.pdf-pages', (all) => all.scrollTo({ left: 200 }))
  await pressKey(window, 'Control+Tab')
  await window.waitForSelector('.pdf-pages .page', { hidden: true })
  await pressKey(window, 'Control+Shift+Tab')
  await readingAt(window, 2)
  // Dividing by ten before rounding allows about five pixels to either side of the 200 it was
  // scrolled to.
  await eventually(() => window.$eval('.pdf-pages', ({ scrollLeft }) => Math.round(scrollLeft / 10)), 20)
})

test('among pages of many sizes a link leads to its point, which stays in its place, and the End key to the end', async (t) => {
  // The pages differ in shape so that the height of the document can't be told from its first
  // page. The link's target counts from zero: 200 is page 201, at 300 points above its lower edge.
  // The last page is 16000 points high, and its 662 lines reach down to 16000 - 72 - 24 * 661 = 64
  // above its end.
  const narrow = { lines: ['Narrow'], size: [300, 700] } as const
  const pages = [
    { lines: ['Linked'], jump: [200, 300] } as const,
    ...Array.from({ length: 400 }, () => narrow),
    { lines: Array.from({ length: 662 }, () => 'Long'), size: [200, 16000] } as const,
  ]
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile(pages)) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await window.locator('.pdf-pages .linkAnnotation a').click()
  await readingAt(window, 201)
  // By then all pages have their sizes.
  await window.waitForFunction(() => {
    // A narrow page is 700 by 300, a ratio of 2.33. One still laid out at the first page's 792 by
    // 612 has only 1.29 and doesn't pass, so this waits until the real sizes are in use.
    const narrow = [...document.querySelectorAll<HTMLElement>('.pdf-pages .page')].slice(1, -1)
    return narrow.every((page) => page.offsetHeight > 2 * page.offsetWidth)
  })
  // Turns the distance from the top of the view to the page's lower edge from pixels into points,
  // by 700 points for the page's height. It must be the link's 300 although pages above the target
  // changed their heights after the jump.
  const heightAtTop = await window.$eval('.pdf-pages', (view) => {
    const page = view.querySelector('[data-page-number="201"]')?.getBoundingClientRect() as DOMRect
    return (700 * (page.bottom - view.getBoundingClientRect().top)) / page.height
  })
  assert.equal(Math.round(heightAtTop), 300)

  await window.keyboard.press('End')
  await readingAt(window, 402)
  await window.waitForFunction(() => {
    // The page's canvases are drawn together, shrunk, onto white. White is needed because an
    // untouched canvas is all zeros, which would already count as dark below. A canvas without
    // width is left out, as drawing from one throws.
    const context = new OffscreenCanvas(99, 99).getContext('2d') as OffscreenCanvasRenderingContext2D
    context.fillStyle = 'white'
    context.fillRect(0, 0, 99, 99)
    for (const canvas of document.querySelectorAll<HTMLCanvasElement>('[data-page-number="402"] canvas'))
      if (canvas.width > 0) context.drawImage(canvas, 0, 0, 99, 99)
    return context.getImageData(0, 0, 99, 99).data.some((value) => value < 99)
  })
})

test('whatever was pressed beside a document, the keys scroll it; what lies over it goes for a search', async (t) => {
  const pages = Array.from({ length: 9 }, (_, page) => ({ lines: [`Page ${page + 1}`] }))
  const file = pdfFile(pages, [{ title: 'Fifth', page: 4, children: [] }])
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, file) })
  const { window } = await sharedBrowser(t, {
    urls: [site.url('/')],
    size: { width: 430, height: 930 },
  })
  await readingAt(window, 1)
  // Enter goes to the page and Escape gives up; both have to hand the keyboard back to the
  // document.
  const typePage = async (end: string) => {
    await press(window, 'vexlan-pdf-page-input')
    await window.keyboard.type('3')
    await window.keyboard.press(end as 'Enter')
  }
  const isOpen = (state: boolean) =>
    window.waitForSelector(`[data-shown="${state}"] > ${key('vexlan-pdf-sidebar')}`)
  // These run in the order written, and the last two belong together: pressing a heading leaves
  // the sidebar open, and Escape then closes it. Moving one of them would break the other's
  // expectation.
  const ways: Readonly<Record<string, () => Promise<unknown>>> = {
    'a page number': () => typePage('Enter'),
    'a page number given up': () => typePage('Escape'),
    'the next page': () => press(window, 'vexlan-pdf-next-page'),
    'the menu': async () => {
      await press(window, 'browser-page-menu-button', 'browser-page-zoom-in-action')
      await window.keyboard.press('Escape')
    },
    'the address': async () => {
      await pressKey(window, 'Control+l')
      await window.waitForFunction(() => document.activeElement?.localName === 'input')
      await window.keyboard.press('Escape')
    },
    'the outline': async () => {
      await press(window, 'vexlan-pdf-sidebar-toggle', 'vexlan-pdf-outline-node-0')
      await isOpen(true)
    },
    'the sidebar': async () => {
      await window.keyboard.press('Escape')
      await isOpen(false)
    },
  }
  for (const [name, leave] of Object.entries(ways)) {
    await leave()
    // The document has to have the focus after each way, as otherwise the keys for scrolling go
    // elsewhere. The catch turns a bare timeout into a message that names the way which failed.
    await window
      .waitForSelector(`${key('vexlan-pdf-render-surface')}:focus`)
      .catch(() => assert.fail(`the keyboard stays in ${name}`))
  }
  // It would show between the pages.
  const frame = await window.$eval(':focus', (pages) => getComputedStyle(pages).outlineStyle)
  assert.equal(frame, 'none')
  await press(window, 'vexlan-pdf-sidebar-toggle')
  await isOpen(true)
  // In this narrow window the sidebar lies over the document, so a search has to close it and take
  // the keyboard.
  await pressKey(window, 'Control+f')
  await isOpen(false)
  await window.waitForSelector(`${key('browser-page-find-input')}:focus`)
})

/** In the middle of a piece of the document's text. */
async function middleOf(window: Page, text: string) {
  const piece = await window.waitForSelector(`.pdf-pages .textLayer ::-p-text(${text})`)
  // This is the whole box, from which callers reckon the point they want, often x + 1 for just
  // inside the first letter. A piece without a box gives zeros.
  return (await piece?.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
}

test('what is pressed stays below the pointer, though the bar comes back above it', async (t) => {
  const pages = [1, 2, 3, 4].map((page) => ({ lines: [`Text ${page}`], size: [612, 300] as const }))
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile(pages)) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  const top = () =>
    window.$eval(key('vexlan-pdf-render-surface'), (all) => Math.round(all.getBoundingClientRect().top))
  // The document's surface begins below the bar. Scrolling down hides the bar and the surface
  // moves up by its 44 pixels; pressing in the text brings it back.
  const withBar = await top()
  await window.mouse.move(600, 400)
  await window.mouse.wheel({ deltaY: 100_000 })
  await readingAt(window, 4)
  await eventually(top, withBar - 44)
  const { x, y, height } = await middleOf(window, 'Text 4')
  await window.mouse.click(x + 1, y + height / 2)
  await eventually(top, withBar)
  // The surface moves down by 44 pixels while the text may move by less than two, so the document
  // has to be scrolled by as much at the same moment. Otherwise the pointer would be on another
  // line by the time the button is released.
  const moved = (await middleOf(window, 'Text 4')).y - y
  assert.ok(Math.abs(moved) < 2, `by ${moved}`)
})

test('a copy has all text between the ends of the selection, whatever of it is on the screen', async (t) => {
  const pages = Array.from({ length: 9 }, (_, page) => ({
    lines: [`Page ${page + 1}`, `Text ${page + 1}`],
    size: [612, 300] as const,
  }))
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile(pages)) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  // Presses just inside the first letter, which puts an end of the selection before it.
  const pressOn = async (text: string, options = {}) => {
    const { x, y, height } = await middleOf(window, text)
    await window.mouse.click(x + 1, y + height / 2, options)
  }
  const turnTo = async (page: number, deltaY: number) => {
    await window.mouse.wheel({ deltaY })
    await readingAt(window, page)
  }
  // The clipboard gets other words first, so that an earlier copy with the same text can't pass
  // for this one.
  const copies = async (copy: () => Promise<unknown>, text: string) => {
    await window.evaluate(() => navigator.clipboard.writeText('nothing yet'))
    await copy()
    await eventually(() => window.evaluate(() => navigator.clipboard.readText()), text)
  }
  // Reckons the expected text from the pages: a line end follows each line, also between pages.
  // The selection runs from before Text 1 up to before Text 9, so it ends with Page 9 and its line
  // end.
  const all = pages.map(({ lines: [name, text] }) => `${name}\n${text}\n`).join('')
  const selected = all.slice(all.indexOf('Text 1'), all.indexOf('Text 9'))

  await pressOn('Text 1')
  await turnTo(9, 100_000)
  await window.keyboard.down('Shift')
  await pressOn('Text 9')
  await window.keyboard.up('Shift')
  await copies(() => pressKey(window, 'Control+c'), selected)
  // The first page was out of sight and is drawn again here. Its part of the selection has to be
  // marked anew, beginning with the second line and not the first.
  await turnTo(1, -100_000)
  await eventually(() => window.evaluate(() => getSelection()?.toString()), /^Text 1\s/)
  await copies(async () => {
    await pressOn('Text 1', { button: 'right' })
    await press(window, 'browser-text-context-copy')
  }, selected)

  await pressKey(window, 'Control+a')
  await copies(() => pressKey(window, 'Control+c'), all)
  await turnTo(9, 100_000)
  await eventually(() => window.evaluate(() => `${getSelection()}`), /Text 9/)
})

test('a selection keeps both its ends however far the document is scrolled, drawn and turned meanwhile', async (t) => {
  // The full stops keep the names apart: without them, looking for Text 1 would also find Text 10
  // and those after it.
  const pages = Array.from({ length: 30 }, (_, page) => ({
    lines: [`Page ${page + 1}.`, `Text ${page + 1}.`],
    size: [612, 300] as const,
  }))
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile(pages)) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  await drawn(window)
  const all = pages.map(({ lines: [name, text] }) => `${name}\n${text}\n`).join('')
  const between = (start: string, end: string) => all.slice(all.indexOf(start), all.indexOf(end))
  const copies = async (text: string) => {
    await window.evaluate(() => navigator.clipboard.writeText('nothing yet'))
    await pressKey(window, 'Control+c')
    await eventually(() => window.evaluate(() => navigator.clipboard.readText()), text)
  }
  const startOf = async (text: string) => {
    const { x, y, height } = await middleOf(window, text)
    return [x + 1, y + height / 2] as const
  }
  /** Each page on the way is drawn, so that the library gives up the first ones. */
  const readOn = async (from: number, to: number) => {
    const step = from < to ? 1 : -1
    const scrolled = () => window.$eval('.pdf-pages', ({ scrollTop }) => scrollTop)
    let next = await scrolled()
    for (let page = from; page !== to; page += step) {
      // One step is a page's height and the 8 pixels to the next page. Going further at once could
      // skip pages, and these have to be drawn one by one.
      const height = await window.$eval('.pdf-pages .page', (each) => each.getBoundingClientRect().height + 8)
      await window.mouse.wheel({ deltaY: step * height })
      // The place is added up instead of read, so that small differences don't pile up unseen. Up
      // to 60 pixels are allowed, which leaves room for the bar's 44.
      next += step * height
      // The bar may be coming back meanwhile.
      await eventually(async () => Math.abs((await scrolled()) - next) < 60, true)
      await window.waitForSelector(`.page[data-page-number="${page + step}"][data-loaded]`)
    }
  }

  // The button goes down at Text 1 and the pointer first moves up, so the selection begins
  // backwards. It stays pressed over fifteen pages, until Text 16 is reached; the start must then
  // still be Text 1, whose page may have been given up meanwhile.
  await window.mouse.move(...(await startOf('Text 1.')))
  await window.mouse.down()
  await window.mouse.move(...(await startOf('Page 1.')))
  await readOn(1, 16)
  await window.mouse.move(...(await startOf('Text 16.')), { steps: 2 })
  await window.mouse.up()
  await copies(between('Text 1.', 'Text 16.'))

  // Pressed where something is marked already, the engine would forget it all.
  await window.evaluate(() => getSelection()?.empty())
  await window.mouse.click(...(await startOf('Text 16.')))
  await readOn(16, 2)
  // Turning there and back replaces the text of the pages twice. Each turn is waited for on page 2
  // before the next key, as the press below needs the text in its final place.
  for (const [turn, degrees] of [
    ['Control+]', 90],
    ['Control+[', 0],
  ] as const) {
    await pressKey(window, turn)
    await window.waitForSelector(`.page[data-page-number="2"] .textLayer[data-main-rotation="${degrees}"]`)
  }
  // The end that was set first is on page 16, behind this one. Holding Shift must join the two in
  // the order of the document, not in that of the presses.
  await window.keyboard.down('Shift')
  await window.mouse.click(...(await startOf('Text 2.')))
  await window.keyboard.up('Shift')
  await copies(between('Text 2.', 'Text 16.'))

  // This moves the end set last to the very beginning, while the one at Text 16 stays. After
  // selecting everything, the fixed end is the beginning, so pressing with Shift at Page 16 cuts
  // off the rest behind it.
  await pressKey(window, 'Control+Shift+Home')
  await copies(between('Page 1.', 'Text 16.'))
  await pressKey(window, 'Control+a')
  await readOn(1, 16)
  await window.keyboard.down('Shift')
  await window.mouse.click(...(await startOf('Page 16.')))
  await window.keyboard.up('Shift')
  await copies(between('Page 1.', 'Page 16.'))
})

test('Chinese text is copied without the line ends of the paper, and what stands in lines with them', async (t) => {
  const lines = [
    '编者按',
    '为集中阐释专利复审无效案件中的法律适用，展现各技术领',
    '域专利审查的最新实践，审理部从审结的案件中筛选出具有',
    '典型意义的案件，提炼决定要点，发布典型案件决定要点汇',
    '编，供参考。',
    '北京市海淀区',
    '西土城路六号',
  ]
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, pdfFile([{ lines }])) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  // The three full lines of 26 letters and the short one after them are one paragraph and are
  // joined without anything between. The title and both lines of the address are short lines of
  // their own and keep their ends.
  const [title, one, two, three, four, ...address] = lines
  const text = [title, `${one}${two}${three}${four}`, ...address].join('\n')
  await pressKey(window, 'Control+a')
  // The first round copies everything. At its end a selection is set from the third line to the
  // end of the seventh, whose six letters are all taken; the second round copies that, so its text
  // begins within the paragraph and has no last line end.
  for (const copied of [`${text}\n`, text.slice(text.indexOf('域专利'))]) {
    await window.evaluate(() => navigator.clipboard.writeText('nothing yet'))
    await pressKey(window, 'Control+c')
    await eventually(() => window.evaluate(() => navigator.clipboard.readText()), copied)
    await window.evaluate(() => {
      const [, , start, , , , end] = document.querySelectorAll('.textLayer span')
      getSelection()?.setBaseAndExtent(start?.firstChild as Node, 0, end?.firstChild as Node, 6)
    })
  }
})

test('what others have written about a document is read where its sign stands', async (t) => {
  const file = pdfFile([
    {
      lines: ['Contract'],
      comments: [
        ['Ben', 'Which rent?'],
        ['Anna', 'With heating.'],
      ],
    },
  ])
  const site = await startTestSite(t, {
    '/': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
  })
  const { window } = await openTestBrowser(t, { urls: [site.url('/')] })
  const sign = await window.waitForSelector('.pdf-pages .comment button')
  await drawn(window)
  const text = '.pdf-pages .comment > div'
  // The texts are in the page from the start but hidden, and show only while the pointer is on the
  // sign.
  await window.waitForSelector(text, { hidden: true })
  await sign?.hover()
  await window.waitForSelector(text, { visible: true })
  const read = await window.$$eval(`${text} :is(b, p)`, (parts) => parts.map((part) => part.textContent))
  // The author stands before the words, and the answer comes after what it answers, as in the
  // file.
  assert.deepEqual(read, ['Ben', 'Which rent?', 'Anna', 'With heating.'])
})

test('Hebrew is copied, found and selected as it is read, from the right', async (t) => {
  const lines = ['הבה נגילה', 'הבה נגילה ונשמחה', '1 עורו אחים בלב שמח 4']
  // pdfFile draws Hebrew letters in the order they are printed, from the left, so each line is
  // turned around for it. What the viewer gives back must be in reading order again, with the
  // digits at their ends.
  const printed = lines.map((line) => [...line].reverse().join(''))
  const site = await startTestSite(t, {
    '/': (_, response) => sendPdf(response, pdfFile([{ lines: [...printed, 'English line'] }])),
  })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  await drawn(window)
  const copies = async (text: string) => {
    await window.evaluate(() => navigator.clipboard.writeText('nothing yet'))
    await pressKey(window, 'Control+c')
    await eventually(() => window.evaluate(() => navigator.clipboard.readText()), text)
  }
  await pressKey(window, 'Control+a')
  await copies(`${lines.join('\n')}\nEnglish line\n`)
  // The line is read from the right, so the 1 is at its right end and the 4 at its left. The drag
  // goes from five pixels beside one to five beside the other, then the other way around, and both
  // must give the whole line.
  const [first, last] = [await middleOf(window, '1'), await middleOf(window, '4')]
  const ends = [first.x + first.width + 5, last.x - 5] as const
  for (const [from, to] of [ends, [ends[1], ends[0]]] as const) {
    await window.evaluate(() => getSelection()?.empty())
    await window.mouse.move(from, first.y + first.height / 2)
    await window.mouse.down()
    await window.mouse.move(to, first.y + first.height / 2, { steps: 4 })
    await window.mouse.up()
    await copies('1 עורו אחים בלב שמח 4')
  }
  const word = await middleOf(window, 'ונשמחה')
  // Three presses select the whole line and not only the word below the pointer. Its words then
  // get one mark together, not one for each of them.
  await window.mouse.click(word.x + word.width / 2, word.y + word.height / 2, { count: 3 })
  await copies('הבה נגילה ונשמחה')
  await press(window, 'vexlan-pdf-highlight')
  await window.waitForSelector('.marks > div')
  assert.equal((await window.$$('.marks > div')).length, 1, 'also between its words')
  await pressKey(window, 'Control+f')
  await element(window, 'browser-page-find-input')
  await window.keyboard.type('הבה נגילה')
  await window.waitForSelector(`${key('browser-page-find-surface')} ::-p-text(1/2)`)
})

/** What is copied of the document that the page has in a frame: nothing until it can be read there. */
async function copyFramed(window: Page, page: Page): Promise<string> {
  // The press gives the frame the keyboard, as otherwise the next keys would select and copy the
  // outer page. Callers repeat all of this until the text comes.
  await page.click('iframe')
  await pressKey(window, 'Control+a')
  await pressKey(window, 'Control+c')
  return window.evaluate(() => navigator.clipboard.readText())
}

test('a document inside a page is read and saved there, and its links lead on in the tab', async (t) => {
  const requests: string[] = []
  const file = pdfFile([{ lines: ['A framed paper'], link: '/next', size: [400, 130] }])
  const site = await startTestSite(t, {
    '/': '<title>Mail</title><iframe src="/paper.pdf#navpanes=0" width="600" height="400"></iframe>',
    '/first': '<title>First</title>',
    '/next': '<title>Next</title>',
    '/paper.pdf': (request, response) => {
      requests.push(`${request.method} ${request.url}`)
      sendPdf(response, file)
    },
  })
  const browser = await sharedBrowser(t, { urls: [site.url('/first'), site.url('/')], size: wide })
  const { window } = browser
  const page = await pageAt(browser, site.url('/'))
  await drawn(page)
  await eventually(() => copyFramed(window, page), /A framed paper/)
  // The frame's document was asked for once, so showing it needs no second request.
  assert.deepEqual(requests, ['GET /paper.pdf'])

  const viewer = await page.waitForFrame((each) => each.url().startsWith('chrome-extension:'))
  await viewer.locator('::-p-aria([name="Download"][role="button"])').click()
  await window.waitForSelector('::-p-text(“paper.pdf” has been downloaded)')
  assert.deepEqual(readFileSync(join(browser.profile.folder, 'downloads/paper.pdf')), file)
  // Emptied so that the words copied before the download can't pass for new ones. The document has
  // to be readable in its frame after it was saved from there, too.
  await window.evaluate(() => navigator.clipboard.writeText(''))
  await eventually(() => copyFramed(window, page), /A framed paper/)

  const pressLink = () => page.click('iframe', { offset: { x: 300, y: 147 } })
  // With Control the link opens a tab behind this one, so the page stays visible. Without it the
  // link leads the whole tab on, not just the frame.
  await page.keyboard.down('Control')
  await pressLink()
  await page.keyboard.up('Control')
  await pageAt(browser, site.url('/next'))
  assert.equal(await page.evaluate(() => document.visibilityState), 'visible')
  await pressLink()
  await eventually(() => page.url(), site.url('/next'))
})

test('a document that a page has made can be read, inside the page and in its place', async (t) => {
  const file = pdfFile([{ lines: ['Invoice'] }])
  const site = await startTestSite(t, {
    '/': (_, response) => {
      // The policy forbids nearly everything but inline scripts and blob addresses. The document
      // therefore has to be shown without loading anything else in the page's name.
      const policy = "default-src 'none'; script-src 'unsafe-inline'; frame-src blob:; connect-src blob:"
      response.writeHead(200, { 'content-type': 'text/html', 'content-security-policy': policy })
      response.end(`<title>Shop</title><iframe></iframe><button>Invoice</button><script>
        const bytes = Uint8Array.fromBase64('${file.toString('base64')}')
        const invoice = new Blob([bytes], { type: 'application/pdf' })
        document.querySelector('iframe').src = URL.createObjectURL(invoice)
        document.querySelector('button').onclick = () => { location = URL.createObjectURL(invoice) }
      </script>`)
    },
  })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile, urls: [site.url('/')] })
  const page = await pageAt(browser, site.url('/'))
  await drawn(page)
  await eventually(() => copyFramed(browser.window, page), /Invoice/)

  // In the page's own place, where the document would be gone together with it.
  await page.click('button')
  await readingAt(browser.window, 1)

  // The document existed only in the memory of the page that made it, so after a restart its
  // address leads nowhere. The tab has to say so instead of staying empty.
  await browser.close()
  const { window: next } = await openTestBrowser(t, { profile })
  await next.waitForSelector('[role="alert"] ::-p-text(made by a web page)')
})

test('a link that saves a document leaves the page as it is, and one beside it opens the same document', async (t) => {
  const file = pdfFile([{ lines: ['Mow slowly'] }])
  const maker = await startTestSite(t, { '/manual.pdf': (_, response) => sendPdf(response, file) })
  const site = await startTestSite(t, {
    '/': `<title>Shop</title><input><a id="save" href="/manual.pdf" download="Mower 3.pdf">Save</a>
      <a id="nameless" href="/manual.pdf" download>Save</a> <a id="read" href="/manual.pdf">Read</a>
      <a id="elsewhere" href="${maker.url('/manual.pdf')}" download>Save</a>
      <button onclick="document.querySelector('#save').click()">Save</button>`,
    '/manual.pdf': (_, response) => sendPdf(response, file),
  })
  const browser = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  const { window } = browser
  const page = await pageAt(browser, site.url('/'))
  await drawn(page)
  await page.type('input', 'half')
  const folder = join(browser.profile.folder, 'downloads')
  // Counts only the names this test expects, whatever else lies in the folder.
  const saved = () => readdirSync(folder).filter((name) => /^(Mower|manual).*pdf$/.test(name))
  // The third way is a script that presses the first link, and the fourth is the middle button. A
  // name already taken gets a number, which is how each round recognises its own file.
  const ways = [
    ['#save', {}, 'Mower 3.pdf'],
    ['#nameless', {}, 'manual.pdf'],
    ['button', {}, 'Mower 3 (1).pdf'],
    ['#save', { button: 'middle' }, 'Mower 3 (2).pdf'],
  ] as const
  for (const [link, manner, name] of ways) {
    await page.click(link, manner)
    await window.locator(`${key('browser-download-confirm-accept')}:not([aria-disabled], [inert] *)`).click()
    await eventually(() => saved().includes(name), true)
    await window.waitForSelector(`[role="status"] ::-p-text(View Downloads)`)
    // The question has to be gone before the next round, which would otherwise press the old one's
    // button.
    await window.waitForSelector(key('browser-download-confirm-accept'), { hidden: true })
    assert.equal(await page.evaluate(() => document.visibilityState), 'visible')
  }
  assert.equal(await page.$eval('input', (input) => input.value), 'half')
  // Of another site's files the engine saves none by itself, so the last one is shown as well.
  for (const link of ['#read', '#elsewhere']) {
    await page.click(link)
    await readingAt(window, 1)
    await press(window, 'back')
    await page.waitForFunction(() => document.visibilityState === 'visible')
    await drawn(page)
  }
  // Opening the two documents to read them must add nothing to the files saved by the four ways.
  assert.equal(saved().length, ways.length)
})

test('of the documents that one click brings the first can be read, and all are kept', async (t) => {
  const papers = ['one', 'two', 'three'].map(
    (name) => [`/${name}.pdf`, pdfFile([{ lines: [name] }])] as const,
  )
  const headers = { 'content-disposition': 'attachment' }
  const site = await startTestSite(t, {
    '/': `<title>Papers</title><button>All</button><script>
      document.querySelector('button').onclick = () => {
        for (const path of ${JSON.stringify(papers.map(([path]) => path))})
          document.body.appendChild(document.createElement('iframe')).src = path
      }
    </script>`,
    ...Object.fromEntries(
      papers.map(([path, file]) => [path, (_, response) => sendPdf(response, file, headers)]),
    ),
  })
  const browser = await sharedBrowser(t, { urls: [site.url('/')] })
  const { window } = browser
  const page = await pageAt(browser, site.url('/'))
  await page.click('button')
  // The first document is shown at once. The others would need a tab in front as well, so they are
  // asked about one by one, and each question has to be answered before the next name appears.
  for (const name of ['two.pdf', 'three.pdf']) {
    await window.waitForSelector(`::-p-text(${name})`)
    await window.locator(`${key('browser-download-confirm-accept')}:not([aria-disabled], [inert] *)`).click()
  }
  const kept = () =>
    readdirSync(join(browser.profile.folder, 'downloads')).filter((name) => /^[ot]/.test(name))
  await eventually(() => kept().sort(), ['one.pdf', 'three.pdf', 'two.pdf'])
  await window.waitForSelector('.textLayer ::-p-text(one)')
})

test('a paper is found by its title, also when nobody has looked at it yet, and its file keeps its name', async (t) => {
  // The same words stand in both documents, so only the title tells them apart. One has a dash and
  // Chinese letters, which need more than the Latin letters of a plain PDF text.
  const paper = (title: string) => pdfFile([{ lines: ['Abstract'] }], [], title)
  const site = await startTestSite(t, {
    '/': '<title>Papers</title><a href="/2003.10554.pdf">x</a><a href="/2004.1.pdf">x</a>',
    '/2003.10554.pdf': (_, response) => sendPdf(response, paper('Isolation Anomalies – 异常')),
    '/2004.1.pdf': (_, response) => sendPdf(response, paper('Out of the Tar Pit')),
  })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile, urls: [site.url('/')], size: wide })
  const { window } = browser
  const start = await pageAt(browser, site.url('/'))
  await drawn(start)
  const inStrip = (from: Page, title: string) =>
    from.waitForSelector(`${key('browser-desktop-tab-strip')} ::-p-text(${title})`)
  // The second link, opened behind the page. Its title must reach the tab strip although that tab
  // is never brought to the front, and below it must be found in the history, too.
  await start.click('a + a', { button: 'middle' })
  await inStrip(window, 'Out of the Tar Pit')
  await start.click('a')
  await inStrip(window, 'Isolation Anomalies – 异常')
  await readingAt(window, 1)
  await pressKey(window, 'Control+s')
  const saved = () => readdirSync(join(profile, 'downloads')).filter((name) => name.endsWith('.pdf'))
  // The name comes from the address and not from the title. The part behind the first full stop is
  // no ending and has to stay.
  await eventually(saved, ['2003.10554.pdf'])
  await browser.close()

  const { window: next } = await openTestBrowser(t, { profile, size: wide })
  await inStrip(next, 'Isolation Anomalies – 异常')
  await pressKey(next, 'Control+h')
  await next.locator(key('browser-history-search')).fill('anomalies')
  const found = () =>
    next.$$eval('[data-testid^="history-list-item-"]:not([inert] *)', (rows) =>
      rows.map((row) => /Papers|Isolation|Tar Pit/.exec(row.textContent)?.[0]),
    )
  await eventually(found, ['Isolation'])
  await next.locator(key('browser-history-search')).fill('tar pit')
  await eventually(found, ['Tar Pit'])
})

test('a saved document opens here where the system has no program for it', async (t) => {
  const programs = mkdtempSync(join(tmpdir(), 'vexlan-programs-'))
  // Stands in for the system's own opener and fails each time. PATH is searched from the front, so
  // it is found before a real one; the old value is put back and the folder removed after the
  // test.
  writeFileSync(join(programs, 'xdg-open'), '#!/bin/sh\nexit 3\n', { mode: 0o755 })
  const { PATH } = process.env
  process.env.PATH = `${programs}:${PATH}`
  t.after(() => {
    process.env.PATH = PATH
    rmSync(programs, { recursive: true })
  })
  // Decoded, the name is 车票 #5%.pdf. Put into an address as it is, the number sign would cut it
  // off there and the percent sign would begin an escape, so the saved file opens only if its name
  // is encoded on the way.
  const headers = { 'content-disposition': "inline; filename*=UTF-8''%E8%BD%A6%E7%A5%A8%20%235%25.pdf" }
  const site = await startTestSite(t, {
    '/': (_, response) => sendPdf(response, pdfFile([{ lines: ['Ticket'] }]), headers),
  })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: { width: 430, height: 930 } })
  await readingAt(window, 1)
  await press(window, 'browser-bottom-bar-menu-trigger', 'share')
  await window.locator('::-p-text(View Downloads)').click()
  await window.locator('[data-testid^="browser-download-history-"]').click()
  await window.waitForSelector(key('browser-download-scroll'), { hidden: true })
  await window.waitForSelector(`${key('browser-address-bar-display')}::-p-text(车票 #5%)`)
  await readingAt(window, 1)
})

/** What is printed, once it is whole. */
async function paperOf({ chromium }: Browser): Promise<Page> {
  const target = await chromium.waitForTarget((each) => each.url().startsWith('data:text/html'))
  const paper = await target.asPage()
  // The title is empty until the page to print is complete, so reading its contents earlier could
  // find them half made.
  await paper.waitForFunction(() => document.title !== '')
  return paper
}

test('lines are copied as they stand, links lead on in the tab, and the menu has what fits a document', async (t) => {
  // The hyphen is written in pdfFile's font as a soft one, and one Chinese letter is a radical.
  // The copy has to have a plain hyphen and the usual letter.
  const file = pdfFile([
    { lines: ['Linked', 'Hands-on line', '入\u2ed4文字'], link: '/next' },
    { lines: ['Second'], size: [300, 200] },
  ])
  const site = await startTestSite(t, {
    '/': (_, response) => sendPdf(response, file),
    '/next': '<title>Next</title><iframe sandbox="allow-popups allow-downloads" src="/"></iframe>',
  })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile, urls: [site.url('/')], size: wide })
  const { window } = browser
  await readingAt(window, 1)
  await drawn(window)
  const [from, to] = [await middleOf(window, 'Hands-on line'), await middleOf(window, '字')]
  // From its first letter, and from a little before it.
  for (const start of [from.x + 1, from.x - 10]) {
    await window.evaluate(() => navigator.clipboard.writeText(''))
    await window.mouse.move(start, from.y + from.height / 2)
    await window.mouse.down()
    await window.mouse.move(to.x + to.width - 1, to.y + to.height / 2, { steps: 3 })
    await window.mouse.up()
    await window.evaluate(() => document.execCommand('copy'))
    assert.equal(await window.evaluate(() => navigator.clipboard.readText()), 'Hands-on line\n入门文字')
  }

  await press(window, 'browser-page-menu-button', 'browser-page-zoom-in-action')
  await window.waitForSelector('::-p-text(125%)')
  await press(window, 'browser-page-secondary-menu-action')
  await window.waitForSelector(key('browser-page-share-pdf-action'))
  assert.equal(await window.$(key('browser-page-website-settings-action')), null)
  await press(window, 'browser-page-share-pdf-action')
  await window.waitForSelector('::-p-text(saved to “downloads”)')

  await window.waitForSelector(key('browser-page-share-pdf-action'), { hidden: true })
  // Each way of saving adds one file: the page menu first, then the key, then the button beside
  // the address. Waiting for the count after each keeps one way from standing in for another.
  const saved = () => readdirSync(join(profile, 'downloads')).filter((name) => name.endsWith('.pdf')).length
  await eventually(saved, 1)
  await pressKey(window, 'Control+s')
  await eventually(saved, 2)
  await press(window, 'browser-desktop-share')
  await eventually(saved, 3)
  // Without a display the engine asks nobody how to print; it gets as far as having opened the document for that.
  await pressKey(window, 'Control+p')
  const paper = await paperOf(browser)
  assert.equal(await paper.$eval('embed', ({ dataset }) => dataset.state), 'success')
  await drawn(window)
  // On its words, which can be selected too.
  const link = await middleOf(window, 'Linked')
  await window.mouse.click(link.x + link.width / 2, link.y + link.height / 2)
  const next = await pageAt(browser, site.url('/next'))
  // The page opened from the document learns the document's address as its referrer, as it would
  // from an ordinary page.
  assert.equal(await next.evaluate(() => document.referrer), site.url('/'))
  // The engine's viewer opens in no frame with restrictions.
  await next.waitForFrame((each) => each.url() === site.url('/'))
  await drawn(next)
  // Pressing the restricted frame opens its document in the viewer of the tab instead.
  await next.click('iframe')
  await readingAt(window, 1)
  await browser.close()
  const database = new DatabaseSync(join(browser.profile.support, 'vexlan.sqlite'), { readOnly: true })
  // The first visit must have the address the document was asked for under, not one of the
  // viewer's own.
  const first = database.prepare('SELECT url FROM visit ORDER BY id LIMIT 1').get()
  assert.equal(first?.url, site.url('/'))
})

/** As parts of the words' height: how far beside them, and below their middle. */
type Place = readonly [words: string, side: 'before' | 'behind', beside: number, below: number]

async function selectedBetween(window: Page, from: Place, to: Place): Promise<string | undefined> {
  // Reckons a point from the box around the words. With a height of 20, behind, 1 and 0.55 is 20
  // pixels right of the end and 21 below the upper edge, so just under the line. A negative
  // distance before the words lies inside them: -0.1 is 2 pixels in.
  const pointAt = async ([words, side, beside, below]: Place) => {
    const { x, y, width, height } = await middleOf(window, words)
    const across = side === 'before' ? x - beside * height : x + width + beside * height
    return [across, y + (0.5 + below) * height] as const
  }
  await window.evaluate(() => getSelection()?.empty())
  await window.mouse.move(...(await pointAt(from)))
  await window.mouse.down()
  // The four steps make the pointer pass places between the two ends, as a hand does, so what is
  // selected on the way can't spoil the result.
  await window.mouse.move(...(await pointAt(to)), { steps: 4 })
  await window.mouse.up()
  const text = await window.evaluate(() => getSelection()?.toString())
  // Several line ends in a row count as one, as how many there are depends on the elements between
  // the lines.
  return text?.replace(/\n+/g, '\n')
}

test('a line is selected whole from and to the white beside it, and what lies in another column never', async (t) => {
  const file = pdfFile([
    {
      lines: ['First line', 'Short', 'Third and longer', '', '文字 below'],
      secondColumn: ['Other', 'Column', 'here'],
    },
  ])
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, file) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  await drawn(window)
  // The words Third find the whole third line, so behind it means behind longer. The lines of the
  // second column stand at the same heights as the first three, so a selection that followed the
  // document's order of elements or the mere height would take them in. The last case goes
  // backwards within that column.
  const cases: [from: Place, to: Place, selected: string][] = [
    [['Short', 'before', -0.1, 0], ['Short', 'behind', 0.3, 0], 'Short'],
    [['Short', 'before', -0.1, 0], ['Short', 'behind', 1, 0.55], 'Short'],
    [['Short', 'before', 0.5, 0], ['Third', 'behind', 0.5, 0], 'Short\nThird and longer'],
    [['Third', 'behind', 1, 0], ['Third', 'before', 0.5, 0], 'Third and longer'],
    [['First', 'before', -0.1, 0], ['Third', 'behind', 0.5, 0.8], 'First line\nShort\nThird and longer'],
    [['Short', 'before', -0.1, 0], ['below', 'behind', 0.5, 3], 'Short\nThird and longer\n文字 below'],
    // Its first step leaves the words.
    [['Short', 'before', -0.1, 0], ['Third', 'behind', 1, 1.1], 'Short\nThird and longer'],
    [['here', 'behind', 0.5, 0], ['Column', 'before', 0.5, 0], 'Column\nhere'],
  ]
  for (const [from, to, selected] of cases)
    assert.equal(await selectedBetween(window, from, to), selected, `${from} – ${to}`)
  // Relies on the last case, which leaves Column and here selected. The white between these two
  // lines belongs to the selection, so the right button there must offer to copy and not drop it.
  const [above, below] = [await middleOf(window, 'Column'), await middleOf(window, 'here')]
  const between = (above.y + above.height + below.y) / 2
  await window.mouse.click(below.x + 5, between, { button: 'right' })
  await window.waitForSelector(key('browser-text-context-copy'))
})

test('beside the caption of a picture its own lines are selected, also on a page with a printed head and foot', async (t) => {
  // Four captions stand in two rows and two columns. Head and foot are placed by line number: -2
  // gives 792 - 72 + 48 = 768, near the upper edge, and 29 gives 792 - 72 - 696 = 24. They begin
  // at other distances from the left than the columns do, one at 300 between them, so they must
  // not be taken for columns.
  const file = pdfFile([
    {
      lines: ['Silkworm', 'of bronze'],
      secondColumn: ['Censer', 'of silver'],
      placed: [
        ['Camel', 8, 72],
        ['of clay', 9, 72],
        ['Flask', 8, 340],
        ['of gold', 9, 340],
        ['Printed today', -2, 24],
        ['Catalogue', -2, 300],
        ['Address', 29, 24],
        ['1/1', 29, 560],
      ],
    },
  ])
  const site = await startTestSite(t, { '/': (_, response) => sendPdf(response, file) })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')], size: wide })
  await readingAt(window, 1)
  await drawn(window)
  const captions = [
    ['Silkworm', 'of bronze'],
    ['Censer', 'of silver'],
    ['Camel', 'of clay'],
    ['Flask', 'of gold'],
  ] as const
  for (const [first, last] of captions) {
    // Both points are in the white beside the caption, before its first line and behind its last.
    // The direction of the drag must make no difference.
    const [before, behind]: [Place, Place] = [
      [first, 'before', 0.3, 0],
      [last, 'behind', 0.3, 0],
    ]
    assert.equal(await selectedBetween(window, before, behind), `${first}\n${last}`)
    assert.equal(await selectedBetween(window, behind, before), `${first}\n${last}`)
  }
})

test('a document that does not come says why, and one with a password asks for it', async (t) => {
  const file = pdfFile([{ lines: ['Whole'] }])
  let isBroken = true
  const site = await startTestSite(t, {
    '/cut': (_, response) => {
      response.writeHead(200, { 'content-type': 'application/pdf', 'content-length': file.length })
      if (!isBroken) return response.end(file)
      // Promises the whole length but sends 500 bytes and cuts the connection, so the viewer can
      // notice that something is lacking.
      response.write(file.subarray(0, 500), () => setTimeout(() => response.destroy(), 100))
    },
    '/damaged': (_, response) => sendPdf(response, Buffer.from('%PDF-1.7\nnothing more')),
    '/text': (_, response) => sendPdf(response, Buffer.from('no document')),
    '/gap': (_, response) => {
      // Two digits are replaced by two others, so the places in the file's table stay right and
      // only the reference to the third page leads nowhere. There is one group, so $199 means $1
      // followed by 99.
      const whole = pdfFile(['One', 'Two', 'Three'].map((line) => ({ lines: [line] }))).toString('latin1')
      // The last page is nowhere.
      const broken = whole.replace(/(\/Kids \[\d+ 0 R \d+ 0 R )\d\d(?= 0 R\])/, '$199')
      // Should the numbers of the objects change, the pattern might no longer match, and the test
      // would silently go on with a whole document.
      assert.notEqual(broken, whole)
      sendPdf(response, Buffer.from(broken, 'latin1'))
    },
    '/page.pdf': '<title>A page</title>',
    '/locked': (_, response) =>
      sendPdf(response, readFileSync(new URL('fixtures/locked.pdf', import.meta.url))),
    '/tool.pdf': (_, response) =>
      response.writeHead(200, { 'content-type': 'application/octet-stream' }).end('no document'),
    '/really.pdf': (_, response) =>
      response.writeHead(200, { 'content-type': 'application/octet-stream' }).end(file),
  })
  const browser = await sharedBrowser(t, { urls: [site.url('/cut')], size: wide })
  const { window } = browser
  // The key is pressed wherever the keyboard is, which is the web page itself while one is in
  // front; the address field belongs to the window in any case. An address with its own scheme is
  // taken as it is.
  const go = async (address: string, from = window) => {
    await pressKey(from, 'Control+l')
    await window.waitForSelector(`${key('browser-desktop-address-field')}:focus`)
    await window.keyboard.type(`${new URL(address, site.url('/'))}\n`)
  }
  const says = (text: string) => window.waitForSelector(`[role="alert"] ::-p-text(${text})`)
  await says('connection was lost')
  isBroken = false
  await window.locator('::-p-text(Retry)').click()
  await readingAt(window, 1)
  await go('/damaged')
  await says('damaged')
  await go('/text')
  await says('not a PDF')

  await go('/gap')
  await window.waitForSelector('.pdf-pages .textLayer ::-p-text(One)')
  // One page that fails must not take the others with it: the second can still be reached and
  // read, and only the third shows a message in its place.
  await press(window, 'vexlan-pdf-next-page')
  await window.waitForSelector('.pdf-pages .textLayer ::-p-text(Two)')
  await press(window, 'vexlan-pdf-next-page')
  await window.waitForSelector('.pdf-pages [data-page-number="3"][data-failed*="can’t be shown"]')

  await go('/locked')
  // A wrong password gets an answer and the question stays, so that another can be typed; the
  // right one opens the document.
  for (const [password, answer] of [
    ['wrong', 'not right'],
    ['sesame', undefined],
  ] as const) {
    await (await element(window, 'vexlan-pdf-password-input'))?.type(password)
    await window.keyboard.press('Enter')
    if (answer) await says(answer)
  }
  await window.waitForSelector('.pdf-pages .textLayer ::-p-text(Behind a password)')
  // The engine would ask for the password again, where nobody sees it.
  await pressKey(window, 'Control+p')
  const paper = await paperOf(browser)
  // The one page is printed as a picture, so the engine gets nothing that is locked.
  const widths = await paper.evaluate(() => [...document.images].map((image) => image.naturalWidth))
  assert.deepEqual(widths, [1700])

  // This very file serves as one that exists and is no PDF. With another ending added, it is the
  // address of a file that doesn't exist.
  const local = new URL('pdf_viewer.test.ts', import.meta.url)
  for (const [source, answer] of [
    [`${local}.pdf`, 'no longer there'],
    [`${local}`, 'not a PDF'],
  ] as const) {
    const query = new URLSearchParams({ source, title: 'Local' })
    await go(`vexlan://pdf-viewer/local?${query}`)
    await says(answer)
  }

  // The name alone decides nothing: an ordinary page whose address ends like a document opens as a
  // page. Of the two files sent as mere bytes, the one that is no PDF is offered for saving and
  // the one that is gets shown.
  await go('/page.pdf')
  const page = await pageAt(browser, site.url('/page.pdf'))
  await drawn(page)
  await go('/tool.pdf', page)
  await press(window, 'browser-download-confirm-cancel')
  await go('/really.pdf')
  await window.waitForSelector('.pdf-pages .textLayer ::-p-text(Whole)')
})

test('who stops or leaves a document has it loaded again, except for what only a form gives', async (t) => {
  const requests: string[] = []
  const file = pdfFile([{ lines: ['Whole'] }])
  let isSlow = true
  const answer = (request: IncomingMessage, response: ServerResponse) => {
    requests.push(`${request.method}`)
    if (!isSlow) return sendPdf(response, file)
    // Sends the beginning and never ends the answer, so the document stays loading until somebody
    // stops or leaves it.
    response.writeHead(200, { 'content-type': 'application/pdf', 'content-length': file.length })
    response.write(file.subarray(0, 500))
  }
  const site = await startTestSite(t, {
    '/': '<title>Start</title><a href="/paper">x</a><form method="post" action="/paper"><button>x</button></form>',
    '/paper': answer,
  })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile, urls: [site.url('/')], size: wide })
  const { window } = browser
  const start = await pageAt(browser, site.url('/'))
  await drawn(start)
  await start.click('a')
  await window.waitForSelector('[role="progressbar"]')
  await window.locator('[aria-label="Stop loading"]').click()
  await window.waitForSelector('[role="alert"] ::-p-text(was stopped)')
  await window.locator('::-p-text(Retry)').click()
  await window.waitForSelector('[role="progressbar"]')
  await press(window, 'back')
  await start.waitForFunction(() => document.visibilityState === 'visible')
  isSlow = false
  await press(window, 'forward')
  await readingAt(window, 1)
  // One for the first try that was stopped, one for Retry and one for Forward, as leaving while it
  // loads keeps nothing that could be shown later.
  assert.deepEqual(requests.splice(0), ['GET', 'GET', 'GET'])

  await press(window, 'back')
  await drawn(start)
  await start.click('button')
  await readingAt(window, 1)
  await browser.close()
  const { window: next } = await openTestBrowser(t, { profile, size: wide })
  await next.waitForSelector('[role="alert"] ::-p-text(answer to a form)')
  // The document can't be fetched again without sending the form a second time. So after the
  // restart the tab explains itself, and the server has still seen one POST.
  assert.deepEqual(requests, ['POST'])
})

test('a document that is read in a private window leaves neither its file nor its address', async (t) => {
  const file = pdfFile([{ lines: ['Quixotic words'] }])
  const site = await startTestSite(t, { '/quixotic': (_, response) => sendPdf(response, file) })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile, size: wide })
  const { window } = browser
  await pressKey(window, 'Control+Shift+N')
  await window.waitForSelector('[aria-label="Private Browsing"]')
  await pressKey(window, 'Control+l')
  await window.waitForFunction(() => document.activeElement?.localName === 'input')
  await window.keyboard.type(`${site.url('/quixotic')}\n`)
  await readingAt(window, 1)
  await pressKey(window, 'Control+f')
  await element(window, 'browser-page-find-input')
  await window.keyboard.type('quixotic')
  await window.waitForSelector('::-p-text(1/1)')
  const downloads = join(profile, 'downloads')
  const files = () =>
    readdirSync(downloads, { recursive: true, withFileTypes: true }).filter((each) => each.isFile())
  // While it is read, the document lies in a file below the downloads. Closing its tab has to
  // remove that file, and the loop after it has no limit of its own: should the file stay, the
  // test doesn't get past it.
  assert.equal(files().length, 1)
  await pressKey(window, 'Control+w')
  while (files().length > 0) await new Promise((resolve) => setTimeout(resolve, 10))
  await browser.close()
  // The first letter is left out, so that both the capital in the document and the small one in
  // the address and the search would be found.
  assert.deepEqual(filesNaming(profile, ['uixotic']), [])
})

test('a PDF of this computer opens however a person names it, and from no page', async (t) => {
  const folder = newProfile()
  // The document's only line is its name, so seeing the words tells which file was opened.
  const save = (name: string) => {
    writeFileSync(join(folder, `${name}.pdf`), pdfFile([{ lines: [name] }]))
    return join(folder, `${name}.pdf`)
  }
  const site = await startTestSite(t, {
    '/': `<title>Web</title><a href="${pathToFileURL(save('Secret'))}">x</a>
      <script>
        addEventListener('dragover', (event) => event.target.localName === 'a' && event.preventDefault())
        addEventListener('drop', ({ dataTransfer: { files } }) => { document.body.dataset.got = files[0].name })
      </script>`,
  })
  // The percent sign and the spaces are escaped in this address, while the path typed below has
  // its spaces as they are. Both have to lead to the file.
  const urls = [site.url('/'), pathToFileURL(save('100% handed over')).href]
  const browser = await sharedBrowser(t, { size: wide, urls })
  const { window } = browser
  const shows = (text: string) => window.waitForSelector(`.pdf-pages .textLayer ::-p-text(${text})`)
  await shows('100% handed over')

  await pressKey(window, 'Control+l')
  await window.keyboard.type(`${save('Typed path')}\n`)
  await shows('Typed path')
  await pressKey(window, 'Control+d')
  await window.waitForSelector('::-p-text(Bookmark added)')

  const session = await window.createCDPSession()
  // Plays a whole drag from entering to letting go, with a turn of the target's event loop after
  // each event, so that the page can say whether it takes the file.
  const drop = async (name: string, { x, y }: { x: number; y: number }, target: Page) => {
    const data = { items: [], files: [save(name)], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x, y, data })
      // Held there, it is offered again and again.
      await target.evaluate(() => new Promise((resolve) => setTimeout(resolve)))
    }
  }
  const middle = { x: 600, y: 500 }
  await drop('Dropped', middle, window)
  await shows('Dropped')

  await window.locator('[data-testid="browser-desktop-tab-strip"] ::-p-text(Web)').click()
  const page = await pageAt(browser, site.url('/'))
  await drawn(page)
  const link = await (await page.$('a'))?.boundingBox()
  // The events are sent in the window's coordinates, but the link's box is measured within the
  // page, so the distance from the window's top to the page is added.
  const { top } = await window.$eval('controlledframe:not([inert])', (view) =>
    view.getBoundingClientRect().toJSON(),
  )
  // The page accepts files only over its link. There it gets the file and the browser opens
  // nothing; beside the link nobody takes it, and the browser shows the document.
  await drop('For the page', { x: (link?.x ?? 0) + 3, y: top + (link?.y ?? 0) + 5 }, page)
  await page.waitForFunction(() => document.body.dataset.got === 'For the page.pdf')
  await drop('Over the page', middle, page)
  await shows('Over the page')
  assert.equal(await window.$('::-p-text(For the page)'), null)

  await window.locator('[data-testid="browser-desktop-tab-strip"] ::-p-text(Web)').click()
  await drawn(page)
  // A web page's link to a file of this computer has no effect: the page stays, and the words of
  // that file are never seen.
  await page.click('a')
  assert.equal(page.url(), site.url('/'))
  // The wait has to begin before the key is pressed, or the chooser could open unnoticed.
  const chooser = window.waitForFileChooser()
  await pressKey(page, 'Control+o')
  await (await chooser).accept([save('Chosen')])
  await shows('Chosen')
  assert.equal(await window.$('::-p-text(Secret)'), null)
})

test('a PDF of this computer is found again in the history and by its title, until it is deleted there', async (t) => {
  const profile = newProfile()
  const file = join(profile, 'v3 final.pdf')
  writeFileSync(file, pdfFile([{ lines: ['Chapter One'] }], [], 'The Marlow Manuscript'))
  const options = { profile, size: wide }
  const first = await openTestBrowser(t, { ...options, urls: [pathToFileURL(file).href] })
  await readingAt(first.window, 1)
  await pressKey(first.window, 'Control+h')
  // Gives for each row the title and, where it is told, the number of visits, joined by a comma. A
  // single visit shows no number, so the first check expects the title alone.
  const entries = (window: Page) =>
    window.$$eval('[data-testid^="history-list-item-"]:not([inert] *)', (rows) =>
      rows.map((row) => row.textContent.match(/Marlow Manuscript|\d visits/g)?.join()),
    )
  await eventually(() => entries(first.window), ['Marlow Manuscript'])
  await first.close()

  // It opens again with its tab, which is no other visit.
  const { window } = await openTestBrowser(t, options)
  await window.locator(`${key('browser-desktop-tab-strip')} ::-p-text(Marlow)`).click()
  await readingAt(window, 1)
  await pressKey(window, 'Control+w')
  await window.waitForSelector('.pdf-pages', { hidden: true })
  await pressKey(window, 'Control+l')
  // The file's own name has none of these words, so only the title kept from the first visit can
  // find it.
  await window.keyboard.type('marlow man')
  await window.locator('[role="option"] ::-p-text(The Marlow Manuscript)').click()
  await readingAt(window, 1)

  await pressKey(window, 'Control+h')
  // Two, not three: the first opening and the one from the address field. The tab that came back
  // with the restart adds none.
  await eventually(() => entries(window), ['Marlow Manuscript,2 visits'])
  await window.hover('[data-testid^="history-list-item-"]:not([inert] *)')
  await window.locator('[data-testid^="history-remove-"]').click()
  await eventually(() => entries(window), [])
})
