import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import {
  addHosts,
  clickOn,
  drawn,
  element,
  filesNaming,
  newProfile,
  openTestBrowser,
} from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }
const desktop = { width: 1000, height: 800 }
const icon = `data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'/>`

const sharedBrowser = shareBrowser()

const phoneField = 'browser-address-bar-editable'
const desktopField = 'browser-desktop-address-field'

/** All search engines, on this machine. Answers what they were asked. */
async function startSearchEngines(t: TestContext): Promise<string[]> {
  const asked: string[] = []
  const site = await startTestSite(t, {
    '/bing/osjson.aspx': ({ url = '' }, response) => {
      asked.push(url)
      response.setHeader('content-type', 'application/json').end('["",["suggested words"]]')
    },
    '/bing/search': ({ url = '' }, response) => {
      asked.push(url)
      response.setHeader('content-type', 'text/html').end('<title>All found words</title>')
    },
  })
  process.env.VEXLAN_SEARCH_ORIGIN = site.origin
  t.after(() => delete process.env.VEXLAN_SEARCH_ORIGIN)
  return asked
}

/** Waits until the field has the text, with what the field has added by itself in brackets. */
async function untilText(window: Page, key: string, text: string): Promise<void> {
  await window.waitForFunction(
    (id, wanted) => {
      const field = document.querySelector<HTMLInputElement>(`[data-testid="${id}"]`)
      const start = field?.selectionStart ?? 0
      const [typed, added] = [
        field?.value.slice(0, start),
        field?.value.slice(start, field.selectionEnd ?? 0),
      ]
      return (added ? `${typed}[${added}]` : typed) === wanted
    },
    {},
    key,
    text,
  )
}

const untilShown = (window: Page, text: string) =>
  window.waitForFunction(
    (wanted) => document.querySelector('[data-testid="browser-address-bar-display"]')?.textContent === wanted,
    {},
    text,
  )

async function openAddress(window: Page, key: string, address: string): Promise<void> {
  await clickOn(window, key === phoneField ? 'browser-address-bar' : key)
  await window.waitForSelector(`[data-testid="${key}"]:focus`)
  await window.keyboard.type(address)
  await window.keyboard.press('Enter')
}

const keepBusy = (window: Page) =>
  window.evaluate(() => {
    setTimeout(() => {
      const end = performance.now() + 300
      while (performance.now() < end);
    })
  })

test('a typed address opens with progress, title and icon, and the keyboard is in its page', async (t) => {
  let finish = () => {}
  const site = await startTestSite(t, {
    '/': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html' })
      response.write(`<title>Opened</title><link rel="icon" href="${icon}"><input autofocus>`)
      finish = () => response.end()
    },
    '/next': '<title>Next</title>',
  })
  const { window, chromium } = await sharedBrowser(t)
  const openedPage = async (path: string) =>
    (await chromium.waitForTarget((target) => target.url() === site.url(path))).asPage()
  await openAddress(window, desktopField, `127.0.0.1:${site.port}`)
  await window.waitForSelector('[role="progressbar"]')
  await window.waitForSelector('::-p-text(Opened)')
  finish()
  await window.waitForSelector('[role="progressbar"]', { hidden: true })
  await window.waitForSelector('img[src^="data:image/png"]')
  await untilShown(window, `127.0.0.1:${site.port}`)
  const page = await openedPage('/')
  await page.waitForFunction(() => document.hasFocus(), { polling: 50 })

  // Whoever opens a tab types on without waiting for it.
  await clickOn(window, 'new-tab')
  await window.keyboard.type(`127.0.0.1:${site.port}/next`)
  await window.keyboard.press('Enter')
  const next = await openedPage('/next')
  await next.waitForFunction(() => document.hasFocus(), { polling: 50 })
  assert.equal(await page.$eval('input', ({ value }) => value), '')

  // So does whoever goes forward with the keyboard in the field.
  await pressKey(window, 'Alt+ArrowLeft')
  await untilShown(window, 'Search or enter URL')
  await pressKey(window, 'Control+l')
  await window.waitForSelector(`[data-testid="${desktopField}"]:focus`)
  await pressKey(window, 'Alt+ArrowRight')
  await window.waitForSelector('[data-editing="true"]', { hidden: true })
  await next.waitForFunction(() => document.hasFocus(), { polling: 50 })
})

test('on a phone three letters of a visited site are enough, and words reach the search engine', async (t) => {
  const asked = await startSearchEngines(t)
  const site = await startTestSite(t, { '/deep/page': '<title>Deep page</title>' })
  const host = `127.0.0.1:${site.port}`
  const { window, chromium } = await openTestBrowser(t, { size: phone })
  await openAddress(window, phoneField, `${host}/deep/page`)
  await window.waitForSelector('::-p-text(Deep page)')
  // It comes a little later than the title, and whoever presses the address right then may lose it again.
  const pageHasKeyboard = () =>
    window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  await pageHasKeyboard()

  const typeAddress = async () => {
    await window.locator('[data-testid="browser-address-bar"]').click()
    await window.waitForSelector(`[data-testid="${phoneField}"]:focus`)
  }
  await typeAddress()
  await untilText(window, phoneField, `[${site.url('/deep/page')}]`)
  await window.keyboard.type('127')
  await untilText(window, phoneField, `127[${host.slice(3)}]`)
  const rows = () => window.$$eval('[role="option"]', (options) => options.map(({ id }) => id))
  await eventually(rows, [
    `browser-omnibox-suggestion-urlCompletion:${site.url('/')}`,
    'browser-omnibox-query',
    'browser-omnibox-suggestion-searchEngineSuggestions:suggested words',
    `browser-omnibox-suggestion-history:${site.url('/deep/page')}`,
  ])
  await window.keyboard.press('Enter')
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
  await pageHasKeyboard()

  // What was still to come takes nothing away from whoever has chosen already.
  await typeAddress()
  await window.keyboard.type('127')
  await element(window, `browser-omnibox-suggestion-history:${site.url('/deep/page')}`)
  await window.keyboard.press('ArrowUp')
  await window.waitForSelector('[role="listbox"][aria-busy="false"]')
  await window.keyboard.press('Enter')
  await chromium.waitForTarget((target) => target.url() === site.url('/deep/page'))
  await pageHasKeyboard()

  asked.length = 0
  await openAddress(window, phoneField, 'a b&c')
  await window.waitForSelector('::-p-text(All found words)')
  assert.ok(asked.includes('/bing/search?q=a+b%26c'))
  await pageHasKeyboard()

  // The suggested words into the field, to be typed on, and back down to them.
  await typeAddress()
  await window.keyboard.type('x y')
  await clickOn(window, 'browser-omnibox-fill-searchEngineSuggestions:suggested words')
  await window.keyboard.type('!')
  await untilText(window, phoneField, 'suggested words!')
  await window.keyboard.press('ArrowDown')
  await window.keyboard.press('Enter')
  await chromium.waitForTarget((target) => target.url().endsWith('/bing/search?q=suggested+words'))
})

test('a whole address opens, however many visited pages go on from there', async (t) => {
  const site = await startTestSite(t, { '/user/anna': 'Anna', '/user/annabel': 'Annabel' })
  const address = `127.0.0.1:${site.port}/user/anna`
  const { window, chromium } = await sharedBrowser(t)
  const opens = (path: string) => chromium.waitForTarget((target) => target.url() === site.url(path))
  const look = () =>
    window.$$eval('[role="option"]', (options) =>
      options.map((option) => (option.matches('[data-highlighted="true"]') ? `[${option.id}]` : option.id)),
    )
  const startTyping = async () => {
    await clickOn(window, desktopField)
    await window.waitForSelector(`[data-testid="${desktopField}"]:focus`)
  }
  const visited = `browser-omnibox-suggestion-history:${site.url('/user/annabel')}`
  await openAddress(window, desktopField, `${address}bel`)
  await opens('/user/annabel')

  await startTyping()
  await window.keyboard.type(address)
  await eventually(look, ['[browser-omnibox-query]', visited])
  await untilText(window, desktopField, address)
  await window.keyboard.press('Enter')
  await opens('/user/anna')

  // Whoever knows the way doesn't wait for the list.
  await startTyping()
  await window.keyboard.type(address)
  await window.keyboard.press('ArrowDown')
  await window.keyboard.press('Enter')
  await opens('/user/annabel')

  // The first line looks chosen already.
  await startTyping()
  await window.keyboard.type(`${address}b`)
  for (const key of ['Tab', 'Shift+Tab']) {
    await eventually(look, ['[browser-omnibox-query]', visited])
    await pressKey(window, key)
    await eventually(look, ['browser-omnibox-query', `[${visited}]`])
    await window.keyboard.press('ArrowUp')
  }
  await eventually(look, ['[browser-omnibox-query]', visited])
  await window.keyboard.press('ArrowDown')
  await eventually(look, ['browser-omnibox-query', `[${visited}]`])
  await window.keyboard.press('Enter')
  await opens('/user/annabel')
})

test('what this machine knows is suggested at once, and the search engine adds its lines whenever it answers', async (t) => {
  /** The search engine's answers, by what it was asked. */
  const waiting = new Map<string, () => void>()
  const site = await startTestSite(t, {
    '/bing/osjson.aspx': ({ url = '' }, response) => {
      const answer = () =>
        response.setHeader('content-type', 'application/json').end('["",["pages of cats"]]')
      waiting.set(new URLSearchParams(url.split('?')[1]).get('query') ?? '', answer)
    },
    '/page': '<title>Known page</title>',
  })
  process.env.VEXLAN_SEARCH_ORIGIN = site.origin
  t.after(() => delete process.env.VEXLAN_SEARCH_ORIGIN)
  const { window } = await openTestBrowser(t)
  await openAddress(window, desktopField, site.url('/page'))
  await window.waitForSelector('::-p-text(Known page)')
  const rows = () => window.$$eval('[role="option"]', (options) => options.map(({ id }) => id))
  const [typed, known, search] = [
    'browser-omnibox-query',
    `browser-omnibox-suggestion-history:${site.url('/page')}`,
    'browser-omnibox-suggestion-searchEngineSuggestions:pages of cats',
  ]
  const answer = async (words: string) => {
    await eventually(() => waiting.has(words), true)
    waiting.get(words)?.()
  }
  await clickOn(window, desktopField)
  // The visit may be written down a little later.
  await eventually(async () => {
    await pressKey(window, 'Control+a')
    await window.keyboard.type('page')
    await window.waitForSelector(`[id="${typed}"]`)
    await pause(100)
    return rows()
  }, [typed, known])
  await answer('page')
  // After a while they stand below.
  await eventually(async () => (await rows()).toSorted(), [typed, search, known].toSorted())
  // It still fits, and goes once the engine has something else.
  await window.keyboard.type('s')
  await eventually(rows, [typed, search])
  await answer('pages')
  await window.keyboard.press('Backspace')
  await eventually(rows, [typed, search, known])

  // Nothing moves away from somebody who is about to press it.
  await pressKey(window, 'Control+a')
  await window.keyboard.type('known')
  await eventually(rows, [typed, known])
  const line = await element(window, known)
  await line?.hover()
  await window.mouse.move(300, 300)
  await line?.hover()
  await answer('known')
  await eventually(rows, [typed, known, search])

  // Nobody looks for a whole page.
  await window.evaluate((text) => navigator.clipboard.writeText(text), 'a long page '.repeat(20_000))
  await pressKey(window, 'Control+a')
  await clickOn(window, desktopField, { button: 'right' })
  await clickOn(window, 'address-field-paste')
  await window.waitForSelector('[role="listbox"][aria-busy="false"]')
  await eventually(rows, [typed])
  assert.ok([...waiting.keys()].every((words) => words.length < 100))
})

test('a name of the own network opens once it was visited, and what only looks like an address can be searched for', async (t) => {
  const asked = await startSearchEngines(t)
  const site = await startTestSite(t, { '/': 'Start', '/wiki': '<title>Our wiki</title>' })
  addHosts(t, 'intranet', site.port)
  const { window, chromium } = await openTestBrowser(t)
  const opens = (url: string) => chromium.waitForTarget((target) => target.url() === url)
  await openAddress(window, desktopField, 'intranet/wiki')
  await opens(`${process.env.VEXLAN_SEARCH_ORIGIN}/bing/search?q=intranet%2Fwiki`)
  await openAddress(window, desktopField, 'http://intranet/wiki')
  await window.waitForSelector('::-p-text(Our wiki)')
  await openAddress(window, desktopField, `${process.env.VEXLAN_SEARCH_ORIGIN}/bing/search`)
  await window.waitForSelector('::-p-text(All found words)')
  await openAddress(window, desktopField, 'intranet/wiki')
  await opens('http://intranet/wiki')
  await clickOn(window, desktopField)
  await window.keyboard.type('int')
  await untilText(window, desktopField, 'int[ranet]')
  await window.keyboard.press('Enter')
  await opens('http://intranet/')

  await clickOn(window, desktopField)
  await window.keyboard.type('node.js')
  await clickOn(window, 'browser-omnibox-search')
  await eventually(() => asked.includes('/bing/search?q=node.js'), true)
  // There is no such host.
  await openAddress(window, desktopField, 'plan-2026.pdf')
  await opens(`${process.env.VEXLAN_SEARCH_ORIGIN}/bing/search?q=plan-2026.pdf`)
})

test('an address stands there in letters, and is copied as it is', async (t) => {
  const site = await startTestSite(t, { '/%E7%8C%AB.txt': (_, response) => void response.end('cat') })
  const { window } = await sharedBrowser(t, { urls: [site.url('/猫.txt')] })
  // It has no title, so its tab is called after the file.
  await window.waitForSelector('[data-active="true"] ::-p-text(猫.txt)')
  await clickOn(window, desktopField)
  await untilText(window, desktopField, `[${site.url('/猫.txt')}]`)
  await pressKey(window, 'Control+c')
  await eventually(() => window.evaluate(() => navigator.clipboard.readText()), site.url('/%E7%8C%AB.txt'))
})

test('a broken link is pasted in one piece, and the menu of the field opens it at once', async (t) => {
  const site = await startTestSite(t, { '/article/31': 'Article' })
  const { window, chromium } = await sharedBrowser(t)
  const link = site.url('/article/31')
  await window.evaluate((text) => navigator.clipboard.writeText(text), link.replace('ticle', 'ti\ncle'))
  const choose = async (entry: string) => {
    await clickOn(window, desktopField, { button: 'right' })
    await clickOn(window, entry)
  }
  await choose('address-field-paste')
  await untilText(window, desktopField, link)
  await choose('address-field-paste-and-go')
  await chromium.waitForTarget((target) => target.url() === link)
  await untilShown(window, `127.0.0.1:${site.port}`)
  await choose('address-field-copy')
  await eventually(() => window.evaluate(() => navigator.clipboard.readText()), link)
  // What is selected in the field is nothing that a press elsewhere could mean.
  await window.keyboard.press('Escape')
  await clickOn(window, 'browser-desktop-menu', { button: 'right' })
  await drawn(window)
  assert.equal(await window.$('[role="menu"]'), null)
})

test('while an input method composes, nothing is completed and its keys are its own', async (t) => {
  const asked = await startSearchEngines(t)
  const { window } = await openTestBrowser(t)
  const field = await element(window, desktopField)
  await field?.click()
  const session = await window.createCDPSession()
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('ni')
  await compose("ni'hao")
  // What the input method does not take arrives as a key of its own.
  await field?.evaluate((input) => {
    const key = { key: 'Enter', isComposing: true, bubbles: true }
    input.dispatchEvent(new KeyboardEvent('keydown', key))
  })
  await untilText(window, desktopField, "ni'hao")
  await session.send('Input.insertText', { text: '你好' })
  await untilText(window, desktopField, '你好')
  await window.keyboard.press('Enter')
  await window.waitForSelector('::-p-text(All found words)')
  assert.deepEqual(
    asked.filter((url) => url.startsWith('/bing/search?')),
    ['/bing/search?q=%E4%BD%A0%E5%A5%BD'],
  )
})

test('the old address comes back, and half an address survives a change of the layout', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Stays</title>' })
  const { window, chromium } = await sharedBrowser(t, { size: desktop })
  await openAddress(window, desktopField, site.url('/'))
  await window.waitForSelector('::-p-text(Stays)')
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const field = await element(window, desktopField)
  const enter = async () => {
    await field?.click()
    // A hand on its way from the mouse to the keys. Until then the engine may give the keyboard back to the page and again.
    await pause(150)
  }
  for (const leave of [() => window.keyboard.press('Escape'), () => window.mouse.click(500, 600)]) {
    for (let press = 0; press < 2; press++) {
      await field?.click()
      await untilText(window, desktopField, `[${site.url('/')}]`)
      await window.keyboard.press('Escape')
      await page.waitForFunction(() => document.hasFocus(), { polling: 50 })
    }
    await enter()
    await window.keyboard.type('half an addr')
    await leave()
    await untilText(window, desktopField, site.url('/'))
    await page.waitForFunction(() => document.hasFocus(), { polling: 50 })
  }
  await enter()
  // The field completes it, which the engine's own undo doesn't survive.
  await window.keyboard.type('127')
  await window.waitForFunction((input) => (input as HTMLInputElement).value.startsWith('127.'), {}, field)
  await pressKey(window, 'Control+z')
  await untilText(window, desktopField, `[${site.url('/')}]`)
  await window.keyboard.type('half an addr')
  await pressKey(window, 'Control+z')
  await untilText(window, desktopField, `[${site.url('/')}]`)
  await pressKey(window, 'Control+y')
  await untilText(window, desktopField, 'half an addr')
  await window.setViewport(phone)
  await untilText(window, phoneField, 'half an addr')
  await window.keyboard.type('ess')
  await window.setViewport(desktop)
  await untilText(window, desktopField, 'half an address')
})

test('who presses the field while a page has the keyboard types into the field', async (t) => {
  const site = await startTestSite(t, { '/': 'page' })
  for (const [size, bar, key] of [
    [desktop, desktopField, desktopField],
    [phone, 'browser-address-bar', phoneField],
  ] as const) {
    const { window } = await sharedBrowser(t, { size })
    await openAddress(window, key, site.url('/'))
    await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
    // The engine does this by itself about every third time.
    await (await element(window, key))?.evaluate((field) => {
      const giveBack = () => document.querySelector<HTMLElement>('controlledframe')?.focus()
      field.addEventListener('focus', giveBack, { once: true })
    })
    await clickOn(window, bar)
    await window.waitForFunction(() => document.activeElement?.localName === 'input')
    await window.keyboard.type('typed')
    await untilText(window, key, 'typed')
  }
})

test('whoever comes back to the field right after Enter types there, and what was entered opens', async (t) => {
  const site = await startTestSite(t, { '/1': 'one', '/2': 'two' })
  const { window, chromium } = await sharedBrowser(t)
  const field = await element(window, desktopField)
  const waysBack = { '/1': () => field?.click(), '/2': () => pressKey(window, 'Control+l') }
  for (const [path, comeBack] of Object.entries(waysBack)) {
    await clickOn(window, desktopField)
    await window.keyboard.type(site.url(path))
    await keepBusy(window)
    await Promise.all([window.keyboard.press('Enter'), comeBack()])
    await window.keyboard.type('typed')
    await chromium.waitForTarget((target) => target.url() === site.url(path))
    await untilText(window, desktopField, 'typed')
    await window.keyboard.press('Escape')
  }
})

test('what is typed right after a key that leads to the field is in the field, and the page hears none of it', async (t) => {
  const site = await startTestSite(t, {
    '/': `page <script>
      onkeydown = onkeyup = ({ key, ctrlKey }) => { if (!ctrlKey && key !== 'Escape') document.title += key }
    </script>`,
  })
  const { window, chromium } = await sharedBrowser(t)
  await openAddress(window, desktopField, site.url('/'))
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const comesBack = () =>
    window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  await comesBack()
  await keepBusy(window)
  await pressKey(window, 'Control+l')
  await window.keyboard.type('abc')
  await untilText(window, desktopField, 'abc')
  await pressKey(window, 'Control+l')
  await window.keyboard.type('anew')
  await untilText(window, desktopField, 'anew')
  await window.keyboard.press('Escape')
  await comesBack()

  // Where it leads, nothing takes text.
  await keepBusy(window)
  await pressKey(window, 'Control+h')
  await window.keyboard.type('abc')
  await window.waitForSelector('[data-testid="browser-history-scroll"]')
  await pressKey(window, 'Control+w')
  await comesBack()

  // Of a reserved key the page only sees this, and the tab comes some time later.
  const session = await window.createCDPSession()
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Control', modifiers: 2 })
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 't', code: 'KeyT', modifiers: 2 })
  await window.keyboard.type('ab')
  await window.keyboard.press('Backspace')
  await pressKey(window, 'Control+t')
  await window.keyboard.type('c')
  await untilText(window, desktopField, 'ac')
  assert.equal(await page.title(), '')
})

test('what is typed right after an address is for its page, and a key that leads to the field comes back there', async (t) => {
  let answer = () => {}
  const hears = '<input autofocus><script>onkeydown = ({ key }) => { document.title += key }</script>'
  const site = await startTestSite(t, {
    '/': hears,
    '/next': (_, response) => {
      answer = () => response.setHeader('content-type', 'text/html').end(hears)
    },
  })
  const { window, chromium } = await sharedBrowser(t)
  const pageAt = async (path: string) =>
    (await chromium.waitForTarget((target) => target.url() === site.url(path))).asPage()
  await openAddress(window, desktopField, site.url('/'))
  const page = await pageAt('/')
  await page.waitForFunction(() => document.hasFocus(), { polling: 50 })
  const goOn = async () => {
    await openAddress(window, desktopField, site.url('/next'))
    await window.waitForSelector('[role="progressbar"]')
  }
  await goOn()
  await pressKey(window, 'Control+l')
  await window.keyboard.type('abc')
  await untilText(window, desktopField, 'abc')
  await window.keyboard.press('Escape')

  await openAddress(window, desktopField, site.url('/next'))
  await window.keyboard.type('abc')
  await window.waitForSelector('[role="progressbar"]')
  answer()
  const next = await pageAt('/next')
  await eventually(() => next.$eval('input', ({ value }) => value), 'abc')
})

test('what is typed right after a key that leads to a tab is typed there, also when it is in front already', async (t) => {
  const site = await startTestSite(t, {
    '/1': '<title>One</title><input autofocus>',
    '/2': '<title>Two</title><input autofocus>',
  })
  const { window, chromium } = await sharedBrowser(t)
  const open = async (path: string) => {
    await openAddress(window, desktopField, site.url(path))
    const page = await (await chromium.waitForTarget((target) => target.url() === site.url(path))).asPage()
    await page.waitForFunction(() => document.hasFocus(), { polling: 50 })
    return page
  }
  const first = await open('/1')
  await pressKey(window, 'Control+t')
  await window.waitForSelector(`[data-testid="${desktopField}"]:focus`)
  const pages = [first, await open('/2')]
  const texts = () => Promise.all(pages.map((page) => page.$eval('input', ({ value }) => value)))
  const steps = [
    ['Control+2', 'ab', ['', 'ab']],
    ['Control+7', 'cd', ['', 'abcd']],
    ['Control+1', 'ef', ['ef', 'abcd']],
  ] as const
  for (const [key, letters, expected] of steps) {
    await keepBusy(window)
    await pressKey(window, key)
    await window.keyboard.type(letters)
    await eventually(texts, expected)
  }
  const tab = window.locator('[data-testid="browser-desktop-tab-strip"] ::-p-text(Two)')
  await tab.click()
  await window.keyboard.type('gh')
  await eventually(texts, ['ef', 'abcdgh'])
})

test('with Alt or Shift, Enter opens a new tab in front; with the middle button or Control, lines open behind', async (t) => {
  await startSearchEngines(t)
  const site = await startTestSite(t, {
    '/form': '<title>Form</title><input autofocus>',
    '/plan': '<title>Plan</title>',
    '/': '<title>Site</title>',
  })
  addHosts(t, 'www.planned.com', site.port)
  const { window, chromium } = await openTestBrowser(t, { size: desktop, urls: [site.url('/form')] })
  const form = await (await chromium.waitForTarget((target) => target.url() === site.url('/form'))).asPage()
  await form.waitForFunction(() => document.hasFocus(), { polling: 50 })
  await window.keyboard.type('half')
  /** All but the start page, the one in front with a star. */
  const tabs = () =>
    window.$$eval('[data-testid^="tab-"]', ([, ...tiles]) =>
      tiles.map((tile) => {
        const [, title] = tile.querySelector('[aria-label*=": "]')?.ariaLabel?.split(': ') ?? []
        return tile.matches('[data-active="true"]') ? `*${title}` : title
      }),
    )
  const typeAddress = async (text: string) => {
    await pressKey(window, 'Control+l')
    await window.waitForSelector(`[data-testid="${desktopField}"]:focus`)
    await window.keyboard.type(text)
  }
  const isUntouched = async () => {
    await untilText(window, desktopField, site.url('/form'))
    assert.equal(await form.$eval('input', ({ value }) => value), 'half')
  }
  const suggestion = 'browser-omnibox-suggestion-searchEngineSuggestions:suggested words'
  const ways = [
    { text: site.url('/plan'), keys: 'Alt+Enter', opens: 'Plan' },
    { text: 'some words', keys: 'Shift+Enter', opens: 'All found words' },
    { text: 'sugg', chooses: suggestion, keys: 'Alt+Enter', opens: 'All found words' },
    { text: 'planned', keys: 'Alt+Control+Enter', opens: 'Site' },
  ]
  for (const { text, chooses, keys, opens } of ways) {
    await typeAddress(text)
    if (chooses) {
      await element(window, chooses)
      await window.keyboard.press('ArrowDown')
      await window.waitForSelector(`[data-testid="${chooses}"][aria-selected="true"]`)
    }
    await pressKey(window, keys)
    await eventually(tabs, ['Form', `*${opens}`])
    await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
    await pressKey(window, 'Control+w')
    await eventually(tabs, ['*Form'])
    await isUntouched()
  }

  await typeAddress('sugg')
  const row = await element(window, suggestion)
  await row?.click({ button: 'middle' })
  await eventually(tabs, ['*Form', 'All found words'])
  await window.keyboard.down('Control')
  await row?.click()
  await window.keyboard.up('Control')
  await eventually(tabs, ['*Form', 'All found words', 'All found words'])
  // To choose more of them. On Linux, the middle button also pastes.
  await untilText(window, desktopField, 'sugg')
  await window.keyboard.press('Escape')
  await isUntouched()
})

test('an address that was entered loads, although its tab was left at once for a new one', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Left</title>' })
  const { window } = await sharedBrowser(t, { size: desktop })
  await clickOn(window, desktopField)
  await window.keyboard.type(site.url('/'))
  await window.evaluate((id) => {
    const field = document.querySelector(`[data-testid="${id}"]`)
    field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
    document.querySelector<HTMLElement>('[data-testid="new-tab"]')?.click()
  }, desktopField)
  await window.waitForSelector('[data-testid="browser-desktop-tab-strip"] ::-p-text(Left)')
  await untilText(window, desktopField, '')
})

test('what is typed for a page stays there, whichever keys of the browser it or the fingers use', async (t) => {
  const site = await startTestSite(t, {
    '/': `page <script>
      onkeydown = (event) => {
        if (event.ctrlKey) event.preventDefault()
        else document.title += event.key
      }
    </script>`,
  })
  const { window, chromium } = await sharedBrowser(t)
  await openAddress(window, desktopField, site.url('/'))
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  // A search of its own.
  await pressKey(window, 'Control+f')
  await window.keyboard.type('a')
  // The next key goes down before the letter is up.
  await window.keyboard.down('t')
  const session = await window.createCDPSession()
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Control', modifiers: 2 })
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 't', code: 'KeyT', modifiers: 2 })
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Control' })
  await window.keyboard.type('b')
  await eventually(() => page.title(), 'atb')
})

test('while a new window awaits its page, the address can be typed, and what its opener writes there hears keys', async (t) => {
  const site = await startTestSite(t, {
    '/': `<a target="_blank" href="/never">link</a><button>write</button><script>
      document.querySelector('button').onclick = () => {
        written = open('/never').document
        written.write('<input autofocus>')
        written.close()
      }</script>`,
    '/never': () => {},
  })
  const { window, chromium } = await sharedBrowser(t)
  await openAddress(window, desktopField, site.url('/'))
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const pagesBecome = (count: number) =>
    window.waitForFunction((n) => document.querySelectorAll('controlledframe').length === n, {}, count)
  await page.click('a')
  await pagesBecome(2)
  await window.waitForFunction(() => document.activeElement === document.body)
  await pressKey(window, 'Control+l')
  await window.keyboard.type('abc')
  await untilText(window, desktopField, 'abc')
  await pressKey(window, 'Control+w')
  await pagesBecome(1)

  await page.click('button')
  await pagesBecome(2)
  const text = () => page.evaluate("written.querySelector('input').value")
  while ((await text()) === '') await window.keyboard.type('a')
})

test('the field that had the keyboard has it again after Escape, in a frame too', async (t) => {
  const site = await startTestSite(t, {
    '/': `<input><iframe src="/field"></iframe><iframe></iframe>
      <script>frames[1].location = 'http://localhost:' + location.port + '/around'</script>`,
    '/around': `<iframe></iframe>
      <script>frames[0].location = 'http://127.0.0.1:' + location.port + '/deep'</script>`,
    '/field': '<input>',
    '/deep': '<body contenteditable>',
  })
  const { window, chromium } = await sharedBrowser(t)
  await openAddress(window, desktopField, site.url('/'))
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  for (const path of ['/', '/field', '/deep']) {
    const frame = await page.waitForFrame((each) => each.url().endsWith(path))
    const field = await frame.waitForSelector('input, [contenteditable]')
    const text = () => field?.evaluate((one) => (one as HTMLInputElement).value ?? one.textContent)
    await field?.click()
    await window.keyboard.type('a')
    await eventually(text, 'a')
    for (const [key, letter] of [
      ['l', 'b'],
      ['f', 'c'],
      ['k', 'd'],
      ['j', 'e'],
    ] as const) {
      const before = await text()
      await pressKey(window, `Control+${key}`)
      await window.waitForSelector('input:focus, textarea:focus')
      await window.keyboard.press('Escape')
      // Whoever types on at once loses nothing, though the engine has yet to bring the keyboard there.
      if (path !== '/') await frame.waitForFunction(() => document.hasFocus())
      await window.keyboard.press(letter)
      await eventually(text, before + letter)
    }
  }
})

test('what is typed in a private window reaches no search engine and no file', async (t) => {
  const asked = await startSearchEngines(t)
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  for (const key of ['browser-desktop-menu', 'all_tab_list']) {
    await window.locator(`[data-testid="${key}"]`).click()
  }
  await window.locator('[role="tab"] ::-p-text(Private)').click()
  // The button gives way while the windows move, so a mouse might miss it.
  const add = await window.waitForSelector(
    '[data-private="true"] [data-testid="browser-window-bar-add-button"]',
  )
  await add?.evaluate((button) => (button as HTMLElement).click())
  // A new tab waits for an address.
  await window.waitForSelector(`[data-private="true"] [data-testid="${desktopField}"]:focus`)
  // The engine draws the window's buttons so that they can be seen on this colour.
  await window.waitForFunction(() => {
    const scene = document.querySelector('[data-private="true"]') as Element
    const told = document.createElement('i').style
    told.color = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')?.content ?? ''
    return told.color === getComputedStyle(scene).backgroundColor
  })
  await window.keyboard.type('quixotically rare words')
  await window.waitForSelector('[role="listbox"][aria-busy="false"]')
  assert.deepEqual(asked, [])
  await browser.close()
  assert.deepEqual(filesNaming(profile, ['quixotic']), [])
})

test('an address that the browser can not open gets an answer, and Back leads to what was there', async (t) => {
  const { window } = await sharedBrowser(t)
  for (const address of [
    'file:///etc/hosts',
    'https://',
    'http://two words',
    'view-source:https://a.test/',
  ]) {
    await openAddress(window, desktopField, address)
    await window.waitForSelector('[role="alert"]')
    await clickOn(window, 'back')
    await window.waitForSelector('[role="alert"]', { hidden: true })
  }
  await openAddress(window, desktopField, 'some-program://a.b')
  await clickOn(window, 'browser-external-navigation-typed-cancel')
  await untilText(window, desktopField, '')
})

test('a saved page is two presses away: the address, and its tile', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Saved page</title>', '/other': '<title>Other</title>' })
  const { window, chromium } = await openTestBrowser(t, { size: phone, urls: [site.url('/')] })
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
  for (const key of ['browser-bottom-bar-menu-trigger', 'add_bookmark']) {
    await window.locator(`[data-testid="${key}"]`).click()
  }
  await openAddress(window, phoneField, site.url('/other'))
  await chromium.waitForTarget((target) => target.url() === site.url('/other'))
  await window.locator('[data-testid="browser-address-bar"]').click()
  const tile = '[data-testid^="omnibox-favorite-"]:last-child'
  await window.waitForSelector(`${tile} ::-p-text(Saved page)`)
  await window.locator(tile).click()
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
})

test('a page that is open in another tab is there at once, and the tab opened for it is gone', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Long letter</title><textarea></textarea>' })
  const { window, chromium } = await openTestBrowser(t, { size: desktop, urls: [site.url('/')] })
  const target = await chromium.waitForTarget((each) => each.url() === site.url('/'))
  const page = await target.asPage()
  await page.waitForSelector('textarea')
  await page.evaluate(() => {
    ;(document.querySelector('textarea') as HTMLTextAreaElement).value = 'Dear'
  })
  const tabCount = () => window.$$eval('[data-testid^="tab-"]', (tabs) => tabs.length)
  const openedCount = await tabCount()
  await clickOn(window, 'new-tab')
  await eventually(tabCount, openedCount + 1)
  await window.waitForSelector(`[data-testid="${desktopField}"]:focus`)
  await window.keyboard.type('letter')
  await window.locator('[data-testid^="browser-omnibox-suggestion-"] ::-p-text(Opened Tab)').click()
  await eventually(tabCount, openedCount)
  assert.equal(await page.$eval('textarea', ({ value }) => value), 'Dear')
  await page.waitForFunction(() => document.visibilityState === 'visible')
})

test('an address whose page never came is in the field again once it is stopped, on every layout', async (t) => {
  const site = await startTestSite(t, { '/long/way': () => {} })
  for (const size of [phone, desktop]) {
    const key = size === phone ? phoneField : desktopField
    const { window } = await sharedBrowser(t, { size })
    await openAddress(window, key, site.url('/long/way'))
    await window.locator('[aria-label="Stop loading"]').click()
    await untilText(window, key, `[${site.url('/long/way')}]`)
    await window.keyboard.press('Escape')
    await window.waitForSelector(`[data-testid="${key}"]:not(:focus)`)
  }
})

test('the spotlight opens what is typed there', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Found</title>' })
  const { window, chromium } = await sharedBrowser(t)
  await window.keyboard.down('Control')
  await window.keyboard.press('k')
  await window.keyboard.up('Control')
  await window.waitForSelector('[data-testid="browser-spotlight-address-field"]:focus')
  await window.keyboard.type(site.url('/'))
  await window.keyboard.press('Enter')
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
  await window.waitForSelector('[data-testid="browser-spotlight-address-field"]', { hidden: true })
})

test('a link dropped on the address opens in its tab, and one dropped on the tabs in a new one', async (t) => {
  const site = await startTestSite(t, {
    '/a': '<title>First</title>',
    '/b': '<title>Second</title>',
    '/c': '<title>Third</title>',
    '/d': '<title>Fourth</title>',
  })
  const { window } = await sharedBrowser(t, { urls: [site.url('/a'), site.url('/b')] })
  const tabCount = async () => (await window.$$('[data-testid^="tab-"]')).length
  const front = (title: string) => window.waitForSelector(`[data-active="true"] ::-p-text(${title})`)
  await front('Second')
  const session = await window.createCDPSession()
  const drop = async (key: string, url: string) => {
    const { x, y, width, height } = (await (await element(window, key))?.boundingBox()) ?? assert.fail()
    const items = [{ mimeType: 'text/uri-list', data: url }]
    const place = { x: x + width / 2, y: y + height / 2, data: { items, dragOperationsMask: 1 } }
    for (const type of ['dragEnter', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, ...place })
  }
  const before = await tabCount()
  await drop('browser-desktop-address-field', site.url('/c'))
  await front('Third')
  assert.equal(await tabCount(), before)
  await drop('browser-desktop-tab-strip', site.url('/d'))
  await front('Fourth')
  await eventually(tabCount, before + 1)
  // The new tab has its address: nobody is asked for one.
  await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
})
