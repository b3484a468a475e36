import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import { eventually } from './eventually.ts'
import type { TestPrompts } from './page_prompts_window.tsx'
import { openWindow } from './prompts_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { addCamera, drawn, element, newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { startUntrustedSite } from './untrusted_site.ts'

declare const testTabs: TestTabs
declare const testPrompts: TestPrompts

addCamera()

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
  // Presses on the card and beside it leave the keyboard where it is.
  await browser.window.click(`${prompt} h2`)
  await browser.window.mouse.click(30, 500)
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

test('who leaves a question of a page open and goes on in another tab of that site finds it alive', async (t) => {
  const site = await startTestSite(t, {
    '/asks': '<script>document.title = "sure: " + confirm("Sure?")</script>',
    '/next': '<title>next</title>',
  })
  const browser = await shared.startAnew()
  await browser.load(site.url('/asks'))
  await element(browser.window, 'browser-web-confirm-accept')
  const asking = await browser.window.evaluate(async (url) => {
    const { id, state } = testTabs.tabInFront()
    await testTabs.openTab({ windowId: state.windowId, focus: true, url })
    return id
  }, site.url('/next'))
  await browser.untilShown(site.url('/next'))
  await browser.window.evaluate((id) => testTabs.activateTab(id), asking)
  await browser.window.waitForFunction(
    () => testTabs.displayText(testTabs.tabInFront().state) === 'sure: false',
  )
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
  await browser.press('browser-web-end-dialogs')
  // One question on its way when the page goes could take the whole browser with it.
  const target = await browser.window.browser().waitForTarget((each) => each.url() === site.url('/'))
  const page = await target.asPage()
  await eventually(() => page.evaluate('/native/.test(alert)'), false)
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
  await element(browser.window, 'browser-web-geolocation-allow')
  // Whoever looks something up in another tab before is not asked twice.
  const asking = await browser.window.evaluate(async () => {
    const { id, state } = testTabs.tabInFront()
    await testTabs.openTab({ windowId: state.windowId, focus: true })
    return id
  })
  await browser.window.waitForFunction(
    () => !document.querySelector('[data-testid="browser-web-geolocation-allow"]')?.checkVisibility(),
  )
  await browser.window.evaluate((id) => testTabs.activateTab(id), asking)
  await page.waitForFunction(() => document.visibilityState === 'visible', { polling: 20 })
  await browser.press('browser-web-geolocation-allow')
  assert.equal(await locate, 'found')
  assert.equal(await page.evaluate('locate()'), 'found', 'the page that is there has its answer')
  await browser.window.evaluate((origin) => testPrompts.decideLocation(origin, 'block'), site.origin)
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
      const activity = await testTabs.tabInFront().page?.activity.readExecutionActivity()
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
  // What was not let in can still be tried again.
  await browser.window.evaluate(() => void testTabs.tabInFront().navigation.reload())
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
      <a id="other" href="vexlan-test:other">open</a>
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
  const asked = () =>
    browser.window.$$eval('[data-testid^="external-navigation-request"]', (notices) =>
      notices.map((notice) => (notice as HTMLElement).dataset.testid),
    )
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

  // The one that was followed last is meant.
  await page.click('#link')
  await element(browser.window, 'browser-external-navigation-confirm-accept')
  const [first] = await asked()
  await page.click('#other')
  await eventually(async () => (await asked()).includes(first), false)
  await agree()
  assert.deepEqual((await opened(3)).slice(2), ['vexlan-test:other'])

  await page.click('#missing')
  await agree()
  await browser.press('browser-external-navigation-failure-copy')
  await browser.press('browser-external-navigation-failure-dismiss')
  assert.equal(await browser.pasted(), 'missing:program')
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
