import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestPrompts } from './page_prompts_window.tsx'
import type { TestTabs } from './tabs_window.ts'
import { addCamera, drawn, element, newProfile, openTestBrowser } from './test_browser.ts'
import type { TestEnd } from './test_end.ts'
import { startTestSite } from './test_site.ts'
import { startUntrustedSite } from './untrusted_site.ts'

declare const testTabs: TestTabs
declare const testPrompts: TestPrompts

const folder = await buildTestWindow('tests/page_prompts_window.tsx')
after(() => rmSync(folder, { recursive: true }))

addCamera()

async function openWindow(test: TestEnd, profile = newProfile()): Promise<PromptsWindow> {
  return new PromptsWindow(await openTestBrowser(test, { folder, profile }))
}

class PromptsWindow {
  readonly browser: Browser
  readonly window: Page

  constructor(browser: Browser) {
    this.browser = browser
    this.window = browser.window
  }

  /** One new tab takes the place of all others. */
  async startAnew(): Promise<PromptsWindow> {
    await this.window.evaluate(async () => {
      const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
      const [window] = windows
      if (!window) throw new Error('there is no window')
      await testTabs.openTab({ windowId: window.id, url: 'vexlan://home', focus: true })
      await testTabs.closeTabs(window.tabIds)
    })
    return this
  }

  load(url: string): Promise<void> {
    return this.window.evaluate((address) => {
      testTabs.tabInFront().navigation.load({ url: address })
    }, url)
  }

  async open(url: string): Promise<Page> {
    await this.load(url)
    const target = await this.browser.chromium.waitForTarget((candidate) => candidate.url() === url)
    const page = await target.asPage()
    await page.waitForFunction(() => document.readyState === 'complete', { polling: 20 })
    return page
  }

  async untilShown(url: string): Promise<void> {
    await this.window.waitForFunction(
      (wanted) => {
        const { state, page } = testTabs.tabInFront()
        return !state.isLoading && !state.error && page?.getUrl() === wanted
      },
      { polling: 20 },
      url,
    )
  }

  /** The one in front. Until it has the keyboard, keys would go wherever that is. */
  async giveKeyboardTo(page: Page): Promise<void> {
    await this.window.evaluate(() => testTabs.tabInFront().page?.focus())
    await page.waitForFunction(() => document.hasFocus(), { polling: 20 })
  }

  async textOf(key: string): Promise<string> {
    return (await element(this.window, key))?.evaluate((found) => found.textContent) as Promise<string>
  }

  async pasted(): Promise<string> {
    const field = await this.window.evaluateHandle(() =>
      document.body.appendChild(document.createElement('input')),
    )
    for (;;) {
      // A dialog that has just closed gives the keyboard back to where it was.
      await field.focus()
      await this.window.keyboard.press('KeyV', { commands: ['Paste'] })
      const text = await field.evaluate(({ value }) => value)
      if (text) {
        await field.evaluate((used) => used.remove())
        return text
      }
      await setTimeout(20)
    }
  }

  /** Presses a button once it can be pressed. */
  async press(key: string): Promise<void> {
    const button = await this.window.waitForSelector(`[data-testid="${key}"]:not([aria-disabled], [inert] *)`)
    await drawn(this.window)
    await button?.click()
  }
}

const shared = await openWindow({ after })

test('a page asks for a name: behind another tab its question waits', async (t) => {
  const site = await startTestSite(t, {
    '/': '<script>const ask = () => prompt("What is your name?", "nobody")</script>',
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  const answer = page.evaluate('ask()')
  const field = await element(browser.window, 'browser-web-prompt-input')
  const shown = await browser.textOf('browser-web-prompt-dialog')
  assert.ok(shown.startsWith(`Website Input127.0.0.1:${site.port}What is your name?`), shown)
  await field?.type('Ada')
  await browser.window.keyboard.press('Enter')
  assert.equal(await answer, 'Ada')

  const openAnother = () =>
    browser.window.evaluate(async () => {
      const asking = testTabs.tabInFront()
      await testTabs.openTab({ windowId: asking.state.windowId, focus: true })
      return asking.id
    })
  const later = page.evaluate('ask()')
  await (await element(browser.window, 'browser-web-prompt-input'))?.type('Char')
  const tabId = await openAnother()
  const prompt = '[data-testid="browser-web-prompt-dialog"]'
  await browser.window.waitForFunction(
    (dialog) => !document.querySelector(dialog)?.checkVisibility(),
    {},
    prompt,
  )
  assert.ok(await browser.window.$(prompt), 'it waits')
  await browser.window.evaluate((id) => testTabs.activateTab(id), tabId)
  await browser.window.waitForSelector('[data-testid="browser-web-prompt-input"]:focus')
  await browser.window.keyboard.type('les')
  await browser.window.keyboard.press('Enter')
  assert.equal(await later, 'Charles')

  // Whoever types in a field of the window is not interrupted.
  await browser.window.waitForSelector('[data-testid="browser-web-prompt-dialog"]', { hidden: true })
  const own = await browser.window.evaluateHandle(() =>
    document.body.appendChild(document.createElement('input')),
  )
  await own.focus()
  const asked = browser.window.evaluate(
    () =>
      new Promise((resolve) => addEventListener('dialog', () => resolve(0), { capture: true, once: true })),
  )
  const last = page.evaluate('ask()')
  await asked
  await drawn(browser.window)
  await browser.window.keyboard.type('mine')
  assert.equal(await own.evaluate(({ value }) => value), 'mine')
  await own.evaluate((field) => field.remove())
  await browser.window.waitForSelector('[data-testid="browser-web-prompt-input"]:focus')
  await browser.window.keyboard.press('Enter')
  assert.equal(await last, 'nobody')

  // The engine holds all pages of a site until the answer, so none of them waits behind another.
  await browser.window.evaluate(async (url) => {
    await testTabs.openTab({ windowId: testTabs.tabInFront().state.windowId, focus: true, url })
  }, site.url('/other'))
  assert.equal(await page.evaluate('ask()'), null)
})

test('a page opened behind another one asks when the person comes to it', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>front</title>',
    '/asks': '<script>document.title = "sure: " + confirm("Sure?")</script>',
    '/vault': ({ headers }, response) => {
      const isRight = headers.authorization === `Basic ${btoa('ada:secret')}`
      response.writeHead(isRight ? 200 : 401, { 'www-authenticate': 'Basic realm="Vault"' })
      response.end(isRight ? '<title>inside</title>' : 'no')
    },
  })
  const browser = await shared.startAnew()
  await browser.load(site.url('/').replace('127.0.0.1', 'localhost'))
  await browser.window.waitForFunction(() => testTabs.displayText(testTabs.tabInFront().state) === 'front')
  const openBehind = (url: string) =>
    browser.window.evaluate(async (address) => {
      const { windowId } = testTabs.tabInFront().state
      await testTabs.openTab({ windowId, url: address, focus: false })
      const { windows } = testTabs.store.get(testTabs.workspaceGraphProvider)
      return windows.find(({ id }) => id === windowId)?.tabIds.at(-1) as string
    }, url)
  const come = (id: string) => browser.window.evaluate((tabId) => testTabs.activateTab(tabId), id)
  const titled = (title: string) =>
    browser.window.waitForFunction(
      (wanted) => testTabs.displayText(testTabs.tabInFront().state) === wanted,
      {},
      title,
    )
  const vault = await openBehind(site.url('/vault'))
  const asked = browser.window.evaluate(
    () =>
      new Promise((resolve) => addEventListener('dialog', () => resolve(0), { capture: true, once: true })),
  )
  const asking = await openBehind(site.url('/asks'))
  await asked
  await come(asking)
  await browser.press('browser-web-confirm-accept')
  await titled('sure: true')
  await come(vault)
  await (await element(browser.window, 'browser-web-sign-in-username'))?.type('ada')
  await (await element(browser.window, 'browser-web-sign-in-password'))?.type('secret')
  await browser.window.keyboard.press('Enter')
  await titled('inside')
})

test('a tab closed while its page asks leaves the next page open to clicks', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>waits</title><script>onclick = () => { document.title = "pressed" }</script>',
    '/asks': '<script>alert("Well?")</script>',
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await browser.window.evaluate(async (url) => {
    await testTabs.openTab({ windowId: testTabs.tabInFront().state.windowId, focus: true, url })
  }, site.url('/asks'))
  await element(browser.window, 'browser-web-alert-accept')
  await browser.window.evaluate(() => testTabs.closeTab(testTabs.tabInFront().id))
  await browser.untilShown(site.url('/'))
  await drawn(page)
  await drawn(browser.window)
  await browser.window.mouse.click(500, 400)
  await page.waitForFunction(() => document.title === 'pressed')
})

test('a page that goes on asking can be silenced until the person loads it anew', async (t) => {
  let loads = 0
  const site = await startTestSite(t, {
    '/': (_, response) => {
      loads++
      // It loads itself anew, which changes nothing.
      response.writeHead(200, { 'content-type': 'text/html' }).end(`<script>
        for (let count = 1; count <= 9; count++) alert(count)
        document.title = 'sure? ' + confirm('Sure?')
        if (${loads} < 3) location.reload()</script>`)
    },
  })
  const browser = await shared.startAnew()
  await browser.load(site.url('/'))
  await browser.press('browser-web-alert-accept')
  await browser.press('browser-web-end-dialogs')
  await browser.window.waitForFunction(
    () => testTabs.displayText(testTabs.tabInFront().state) === 'sure? false',
  )
  while (loads < 3) await setTimeout(20)
  await browser.untilShown(site.url('/'))
  await browser.window.evaluate(() => void testTabs.tabInFront().navigation.reload())
  await browser.press('browser-web-alert-accept')
})

test('a page asks for the camera and is refused; for the place only until the site has an answer', async (t) => {
  const site = await startTestSite(t, {
    '/': `<script>
      const film = () => navigator.mediaDevices.getUserMedia({ video: true }).then(() => 'seen', ({ name }) => name)
      const locate = () => new Promise((resolve) =>
        navigator.geolocation.getCurrentPosition(() => resolve('found'), ({ code }) => resolve(code)))
    </script>`,
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await page.setGeolocation({ latitude: 52, longitude: 13 })
  const film = page.evaluate('film()')
  await browser.press('browser-web-permission-deny')
  assert.equal(await film, 'NotAllowedError')

  const locate = page.evaluate('locate()')
  await browser.press('browser-web-geolocation-allow')
  assert.equal(await locate, 'found')
  assert.equal(await page.evaluate('locate()'), 'found', 'the page that is there has its answer')
  await browser.window.evaluate((origin) => testPrompts.blockLocation(origin), site.origin)
  await eventually(() => page.evaluate('locate()'), 1)
})

test('a page counts as filming for as long as it does, in its frames too', async (t) => {
  const site = await startTestSite(t, {
    '/': '<iframe src="/frame" allow="camera"></iframe>',
    '/frame': `<script>const film = async () => { stream = await navigator.mediaDevices.getUserMedia({ video: true }) }
      const stop = () => stream.getTracks().forEach((track) => track.stop())
      let stream</script>`,
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  const frame = await page.waitForFrame(site.url('/frame'))
  await browser.untilShown(site.url('/'))
  const isFilming = () =>
    browser.window.evaluate(async () => {
      const activity = await testTabs.tabInFront().page?.readExecutionActivity()
      return activity?.capturing
    })
  for (const _ of ['first', 'again']) {
    const filming = frame.evaluate('film()')
    await browser.press('browser-web-permission-allow')
    await filming
    await eventually(isFilming, true)
    await frame.evaluate('stop()')
    await eventually(isFilming, false)
  }
})

test('a page reads the clipboard only when the person allows it', async (t) => {
  const site = await startTestSite(t, {
    '/': `<button onclick="navigator.clipboard.readText().then(
      (text) => { document.title = text }, () => { document.title = 'refused' })">paste</button>`,
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await browser.untilShown(site.url('/'))
  await browser.giveKeyboardTo(page)
  await page.evaluate(() => navigator.clipboard.writeText('copied'))
  for (const [answer, title] of [
    ['deny', 'refused'],
    ['allow', 'copied'],
  ]) {
    await page.click('button')
    const shown = await browser.textOf('browser-web-permission-dialog')
    assert.match(shown, /^Website Permission Request127\.0\.0\.1 requests access to: CLIPBOARD_READ/)
    await browser.press(`browser-web-permission-${answer}`)
    await page.waitForFunction((wanted) => document.title === wanted, {}, title)
  }
})

test('a certificate that was accepted counts for its site, also after a restart, and for no other one', async (t) => {
  const serve: RequestListener = (_, response) =>
    void response.writeHead(200, { 'content-type': 'text/html' }).end('<title>inside</title>')
  const first = await startUntrustedSite(t, 'one', serve)
  const second = await startUntrustedSite(t, 'two', serve)
  const profile = newProfile()
  let browser = await openWindow(t, profile)
  await browser.load(first)
  await browser.press('browser-certificate-continue')
  await browser.untilShown(first)
  await browser.load(second)
  await browser.press('browser-certificate-cancel')
  await browser.window.waitForFunction(() => testTabs.tabInFront().state.error !== undefined)

  await browser.browser.close()
  browser = await openWindow(t, profile)
  await browser.untilShown(first)
  const site = await startTestSite(t, {
    '/': `<script>const reach = (url) => fetch(url, { mode: 'no-cors' }).then(() => 'reached', () => 'refused')</script>`,
  })
  const page = await browser.open(site.url('/'))
  const reached = [await page.evaluate(`reach('${first}')`), await page.evaluate(`reach('${second}')`)]
  assert.deepEqual(reached, ['reached', 'refused'], 'also for what other sites load from it')
})

test('a page behind a sign-in opens with the right password', async (t) => {
  const site = await startTestSite(t, {
    '/': ({ headers }, response) => {
      const isRight = headers.authorization === `Basic ${btoa('ada:secret')}`
      response.writeHead(isRight ? 200 : 401, { 'www-authenticate': 'Basic realm="Vault"' }).end()
    },
  })
  const browser = await shared.startAnew()
  await browser.load(site.url('/'))
  for (const password of ['wrong', 'secret']) {
    await (await element(browser.window, 'browser-web-sign-in-username'))?.type('ada')
    await (await element(browser.window, 'browser-web-sign-in-password'))?.type(password)
    await browser.window.keyboard.press('Enter')
    if (password === 'wrong') await browser.window.waitForSelector('[role="alert"]')
  }
  await browser.untilShown(site.url('/'))
})

test('a tab that waits for a sign-in when the browser closes asks again after the restart', async (t) => {
  const vault: RequestListener = (_, response) =>
    void response.writeHead(401, { 'www-authenticate': 'Basic realm="Vault"' }).end()
  const site = await startTestSite(t, {
    '/': `<button onclick="window.open('/opened')">Open</button>`,
    '/opened': vault,
    '/typed': vault,
  })
  const profile = newProfile()
  const first = await openWindow(t, profile)
  await first.load(site.url('/typed'))
  await element(first.window, 'browser-web-sign-in-dialog')
  await first.window.evaluate(async (url) => {
    const { windowId } = testTabs.tabInFront().state
    await testTabs.openTab({ windowId, url, focus: true })
  }, site.url('/'))
  await first.untilShown(site.url('/'))
  const target = await first.browser.chromium.waitForTarget((each) => each.url() === site.url('/'))
  await (await target.asPage()).click('button')
  await first.window.waitForFunction(
    () => document.querySelectorAll('[data-testid="browser-web-sign-in-dialog"]').length === 2,
  )
  await first.browser.close()

  const { window } = await openWindow(t, profile)
  await element(window, 'browser-web-sign-in-dialog')
  const [shown] = await window.evaluate(() => testTabs.summary())
  assert.equal(shown, `normal ${site.url('/typed')} ${site.url('/')} [${site.url('/opened')}]`)
})

test('frames that want a sign-in ask one after the other, and only once for the same one', async (t) => {
  const frames = ['a1', 'a2', 'b1', 'b2'].map((name) => `<iframe src="/vault?${name}"></iframe>`)
  let entered = 0
  const site = await startTestSite(t, {
    '/': `<title>frames</title>${frames.join('')}`,
    '/vault': ({ headers, url }, response) => {
      if (headers.authorization) entered++
      const realm = `Basic realm="${url?.at(-2)}"`
      response.writeHead(headers.authorization ? 200 : 401, { 'www-authenticate': realm }).end()
    },
  })
  const browser = await shared.startAnew()
  await browser.load(site.url('/'))
  await (await element(browser.window, 'browser-web-sign-in-username'))?.type('ada')
  await browser.press('browser-web-sign-in-accept')
  await browser.press('browser-web-end-dialogs')
  await browser.untilShown(site.url('/'))
  await browser.window.waitForSelector('[data-testid="browser-web-sign-in-dialog"]', { hidden: true })
  assert.equal(entered, 2)
})

test('a link to another program opens it when the person agrees, and a timer is refused', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-opener-'))
  const openedFile = join(folder, 'opened')
  // Stands in for the system's opener. An address without a program is refused, as there.
  writeFileSync(
    join(folder, 'xdg-open'),
    `#!/bin/sh\ncase "$1" in missing:*) exit 3;; esac\nprintf '%s\\n' "$@" >> '${openedFile}'\n`,
    { mode: 0o755 },
  )
  const { PATH } = process.env
  process.env.PATH = `${folder}:${PATH}`
  t.after(() => {
    process.env.PATH = PATH
    rmSync(folder, { recursive: true })
  })
  const site = await startTestSite(t, {
    '/': `<a id="link" href="vexlan-test:say 'hi' &quot;$(id)&quot;">open</a>
      <button id="script" onclick="location = 'vexlan-test:script'">open</button>
      <a id="missing" href="missing:program">open</a>
      <script>const wait = () => setTimeout(() => { location = 'vexlan-test:timer'; document.title = 'tried' })</script>`,
    '/never': () => {},
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  const agree = async () => {
    const key = 'browser-external-navigation-confirm-accept'
    await element(browser.window, key)
    // The first presses come before anybody can have read the question. It stays for a later one.
    const press = () =>
      browser.window.$$eval(`[data-testid="${key}"]`, (found) =>
        found.map((each) => (each as HTMLElement).click()),
      )
    while ((await press()).length > 0) await setTimeout(50)
  }
  const opened = async (count: number) => {
    for (;;) {
      const lines = existsSync(openedFile) ? readFileSync(openedFile, 'utf8').trim().split('\n') : []
      if (lines.length >= count) return lines
      await setTimeout(20)
    }
  }
  await page.evaluate('wait()')
  await page.waitForFunction(() => document.title === 'tried')
  // Whatever is to come in its place, the page that asks is named.
  const link = await (await page.$('#link'))?.clickablePoint()
  const dead = site.url('/never').replace('127.0.0.1', 'localhost')
  await page.evaluate(`location.href = '${dead}'`)
  await browser.window.waitForFunction(() => testTabs.tabInFront().state.isLoading)
  const click = page.mouse.click(link?.x ?? 0, link?.y ?? 0)
  const notice = await browser.window.waitForSelector('[data-testid^="external-navigation-request"]')
  assert.match((await notice?.evaluate(({ textContent }) => textContent)) ?? '', /^127\.0\.0\.1/)
  // As long as something else is on its way, the engine answers nothing for the page.
  await browser.window.evaluate(() => testTabs.tabInFront().navigation.stop())
  await click
  await agree()
  assert.deepEqual(await opened(1), [`vexlan-test:say%20'hi'%20%22$(id)%22`])
  await page.click('#script')
  await agree()
  assert.deepEqual((await opened(2))[1], 'vexlan-test:script')

  await page.click('#missing')
  await agree()
  await browser.press('browser-external-navigation-failure-copy')
  await browser.press('browser-external-navigation-failure-dismiss')
  assert.equal(await browser.pasted(), 'missing:program')
})

test('the answer to a form is loaded anew only when the person wants to send the form again', async (t) => {
  let sent = 0
  const site = await startTestSite(t, {
    '/': '<form action="/order" method="post"><button>order</button></form>',
    '/order': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html', 'cache-control': 'no-store' })
      response.end(`<title>${++sent}</title>`)
    },
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await page.click('button')
  await browser.untilShown(site.url('/order'))
  const reload = () => browser.window.evaluate(() => testTabs.tabInFront().navigation.reload())
  await reload()
  await browser.press('browser-send-again-cancel')
  await reload()
  assert.equal(sent, 1)
  await browser.press('browser-send-again-accept')
  await page.waitForFunction(() => document.title === '2')

  await browser.load(site.url('/'))
  await browser.untilShown(site.url('/'))
  await browser.window.evaluate(async () => {
    testTabs.tabInFront().navigation.go(-1)
    await testTabs.until(() => testTabs.tabInFront().state.error)
  })
  await reload()
  await browser.press('browser-send-again-accept')
  await page.waitForFunction(() => document.title === '3')
})

test('a page that holds something is left only when the person wants to', async (t) => {
  const site = await startTestSite(t, {
    '/': '<input><script>onbeforeunload = (event) => event.preventDefault()</script>',
    '/next': 'next',
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await browser.giveKeyboardTo(page)
  await page.type('input', 'unsaved')
  await browser.load(site.url('/next'))
  await browser.press('browser-leave-page-stay')
  await browser.untilShown(site.url('/'))
  assert.equal(await page.$eval('input', ({ value }) => value), 'unsaved')
  await browser.load(site.url('/next'))
  await browser.press('browser-leave-page-leave')
  await browser.untilShown(site.url('/next'))
})

test('tabs that close together ask once about what their pages hold', async (t) => {
  const site = await startTestSite(t, {
    '/': '<input><script>onbeforeunload = (event) => event.preventDefault()</script>',
    '/free': '<input>',
  })
  const browser = await shared.startAnew()
  const type = async (url: string) => {
    const page = await browser.open(url)
    await browser.untilShown(url)
    await browser.giveKeyboardTo(page)
    await page.type('input', 'unsaved')
  }
  const openTab = () =>
    browser.window.evaluate(() =>
      testTabs.openTab({ windowId: testTabs.tabInFront().state.windowId, focus: true }),
    )
  const tabs = () => browser.window.evaluate(() => testTabs.summary()[0])
  await type(site.url('/'))
  await openTab()
  await type(site.url('/free'))
  await openTab()
  await type(site.url('/?too'))
  const before = await tabs()
  const closeAll = () =>
    browser.window.evaluate(async () => {
      const { windowId } = testTabs.tabInFront().state
      return (await testTabs.closeAllTabs(windowId)).outcome
    })
  const kept = closeAll()
  assert.match(await browser.textOf('browser-leave-page-dialog'), /^Leave 2 Pages\?127\.0\.0\.1/)
  await browser.press('browser-leave-page-stay')
  assert.equal(await kept, 'skipped')
  assert.equal(await tabs(), before)

  const closed = closeAll()
  await browser.press('browser-leave-page-leave')
  assert.equal(await closed, 'success')
  await browser.window.waitForSelector('[data-testid="browser-leave-page-dialog"]', { hidden: true })
})

test('a menu on a link opens it behind the page or copies it, and what the page asks meanwhile comes after it', async (t) => {
  const site = await startTestSite(t, { '/': '<a href="/next">next</a>', '/next': 'next' })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await page.click('a', { button: 'right' })
  await browser.press('browser-link-context-open-background')
  await browser.window.waitForFunction(
    (wanted) => testTabs.summary()[0] === wanted,
    {},
    `normal [${site.url('/')}] ${site.url('/next')}`,
  )
  await browser.browser.chromium.waitForTarget((target) => target.url() === site.url('/next'))
  await page.click('a', { button: 'right' })
  await element(browser.window, 'browser-link-context-copy')
  const told = page.evaluate(() => alert('Well?'))
  await drawn(browser.window)
  assert.equal(await browser.window.$('[data-testid="browser-web-alert-accept"]'), null)
  await browser.press('browser-link-context-copy')
  await element(browser.window, 'browser-web-alert-accept')
  await browser.window.keyboard.press('Enter')
  await told
  await browser.window.waitForFunction(() => !document.querySelector('[data-testid^="browser-link-context"]'))
  assert.equal(await browser.pasted(), site.url('/next'))
})

test("a right click on a page or on one of our own screens never opens the engine's menu of the window", async (t) => {
  const site = await startTestSite(t, { '/': '<h1>First</h1>', '/next': '<h1>Next</h1>' })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await page.goto(site.url('/next'))
  await page.click('h1', { button: 'right' })
  await browser.press('browser-page-context-back')
  await page.waitForFunction(() => document.body.textContent === 'First')
  const menus = browser.window.evaluate(
    () =>
      new Promise((resolve) => {
        const isOurs: Record<string, boolean> = {}
        addEventListener('contextmenu', ({ target, defaultPrevented }) => {
          isOurs[(target as Element).localName] = defaultPrevented
          if (Object.keys(isOurs).length === 2) resolve(isOurs)
        })
      }),
  )
  await browser.window.evaluate(() => {
    const [plain, field] = [document.createElement('p'), document.createElement('input')]
    for (const place of [plain, field]) {
      document.body.append(place)
      place.dispatchEvent(new PointerEvent('contextmenu', { bubbles: true, cancelable: true }))
      place.remove()
    }
  })
  // What is typed into has the engine's, for its spelling and its clipboard.
  assert.deepEqual(await menus, { p: true, input: false })
})

test('windows that nobody clicked for are refused with one notice, from which the last can be opened', async (t) => {
  const site = await startTestSite(t, {
    '/': '<script>const force = () => { for (let count = 9; count--;) open("/next?" + count) }</script>',
    '/next': 'next',
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await browser.untilShown(site.url('/'))
  await page.evaluate('force()')
  await element(browser.window, 'browser-window-refused')
  assert.equal((await browser.window.$$('[data-testid="browser-window-refused"]')).length, 1)
  await browser.press('browser-window-refused-open')
  await browser.untilShown(site.url('/next?0'))
  await eventually(
    () => browser.window.evaluate(() => testTabs.summary()[0]),
    `normal ${site.url('/')} [${site.url('/next?0')}]`,
  )
})

test('Back leaves full screen first, then goes back, and ends the browser only when pressed twice', async (t) => {
  const site = await startTestSite(t, {
    '/': `<button onclick="document.body.requestFullscreen()">open</button>`,
  })
  const browser = await openWindow(t)
  const page = await browser.open(site.url('/'))
  await browser.untilShown(site.url('/'))
  const back = () => browser.window.evaluate(() => testPrompts.back())
  const fillScreen = async () => {
    await page.click('button')
    await page.waitForFunction(() => document.fullscreenElement)
  }
  await fillScreen()
  await back()
  await page.waitForFunction(() => !document.fullscreenElement)
  await fillScreen()
  const answer = page.evaluate(() => confirm('Sure?'))
  await browser.press('browser-web-confirm-accept')
  assert.deepEqual([await answer, await page.evaluate(() => document.fullscreenElement)], [true, null])

  await page.mouse.click(100, 100, { button: 'back' })
  await browser.window.waitForFunction(() => testTabs.summary()[0]?.startsWith('normal [vexlan://home]'))
  for (let press = 0; press < 3; press++) await browser.window.mouse.click(500, 400, { button: 'back' })
  assert.equal(await browser.window.$('[data-testid="browser-exit-confirmation-toast"]'), null)
  await back()
  await element(browser.window, 'browser-exit-confirmation-toast')
  // On a busy machine the first press may be too long ago.
  const backTwice = () => browser.window.evaluate(() => [testPrompts.back(), testPrompts.back()])
  await Promise.all([browser.browser.closed, backTwice().catch(() => {})])
})

test('keys with which the engine would reload, leave or close our whole window mean the tab in front', async (t) => {
  let loads = 0
  const site = await startTestSite(t, {
    '/': (_, response) => {
      loads++
      response.writeHead(200, { 'content-type': 'text/html' }).end(`<title>${loads}</title><script>
        addEventListener('keydown', (event) => {
          event.stopPropagation()
          if (event.shiftKey) event.preventDefault()
        }, true)</script>`)
    },
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  const tabs = (expected: string) =>
    browser.window.waitForFunction((wanted) => testTabs.summary()[0] === wanted, {}, expected)
  await browser.giveKeyboardTo(page)
  // The page has a use of its own for this one.
  await page.keyboard.down('Shift')
  await page.keyboard.press('F5')
  await page.keyboard.up('Shift')
  await page.keyboard.press('F5')
  await page.waitForFunction(() => document.title === '2')

  await page.keyboard.down('Alt')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.up('Alt')
  await tabs('normal [vexlan://home]')
  await browser.window.keyboard.down('Alt')
  await browser.window.keyboard.press('ArrowRight')
  await browser.window.keyboard.up('Alt')
  await tabs(`normal [${site.url('/')}]`)

  await page.keyboard.down('Control')
  await page.keyboard.press('t')
  await tabs(`normal ${site.url('/')} [vexlan://home]`)
  await browser.window.bringToFront()
  await browser.window.keyboard.down('Control')
  await browser.window.keyboard.press('w')
  await tabs(`normal [${site.url('/')}]`)
  assert.equal(loads, 2)
})

// It ends the window that all tests share, so it stays the last one.
test('a window that is closed asks once about what its pages hold, behind other tabs too', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>A letter</title><input><script>onbeforeunload = (event) => event.preventDefault()</script>',
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await browser.untilShown(site.url('/'))
  await browser.giveKeyboardTo(page)
  await page.type('input', 'unsaved')
  await browser.window.evaluate(() =>
    testTabs.openTab({ windowId: testTabs.tabInFront().state.windowId, focus: true }),
  )
  const close = () => browser.window.close({ runBeforeUnload: true })
  await close()
  assert.match(await browser.textOf('browser-leave-page-dialog'), /^Leave This Page\?A letter127\.0\.0\.1/)
  await browser.press('browser-leave-page-stay')
  assert.equal(await page.$eval('input', ({ value }) => value), 'unsaved')
  await close()
  await browser.press('browser-leave-page-leave')
  await browser.browser.closed
})
