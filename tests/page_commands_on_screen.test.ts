import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { Frame, Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import type { TestPrompts } from './page_prompts_window.tsx'
import { openWindow } from './prompts_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { drawn, element } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

declare const testTabs: TestTabs
declare const testPrompts: TestPrompts

const shared = await openWindow({ after })

test('the answer to a form is loaded anew only when the person wants to send the form again', async (t) => {
  let sent = 0
  const site = await startTestSite(t, {
    '/': '<form action="/order" method="post"><button>order</button></form>',
    '/order': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html', 'cache-control': 'no-store' })
      response.end(`<title>${++sent}</title><a href="/receipt">receipt</a>`)
    },
    '/receipt': (_, response) => {
      response.writeHead(200, { 'content-disposition': 'attachment' })
      response.end('paid', () => receipt.resolve())
    },
  })
  const receipt = Promise.withResolvers<void>()
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await page.click('button')
  await browser.untilShown(site.url('/order'))
  const reload = () => browser.window.evaluate(() => testTabs.tabInFront().navigation.reload())
  await page.click('a')
  await receipt.promise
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

/** To the engine, a touch that a test sends itself is a tap however long it takes. One that it makes of a mouse is not. */
async function holdFingerOnLink(page: Page): Promise<void> {
  const session = await page.createCDPSession()
  const touch = (enabled: boolean) =>
    session.send('Emulation.setEmitTouchEventsForMouse', { enabled, configuration: 'mobile' })
  const { x, y } = await page.$eval('a', (link) => link.getBoundingClientRect().toJSON())
  const come = (name: 'dragstart' | 'contextmenu') =>
    page.evaluate(
      (type) =>
        new Promise<void>((hear) => addEventListener(type, () => hear(), { once: true, capture: true })),
      name,
    )
  const send = (type: 'mousePressed' | 'mouseReleased') => {
    const mouse = { x: x + 5, y: y + 5, button: 'left', clickCount: 1 } as const
    // The engine never answers these.
    session.send('Input.dispatchMouseEvent', { type, ...mouse }).catch(() => {})
  }
  const [isHeld, hasMenu] = [come('dragstart'), come('contextmenu')]
  await touch(true)
  send('mousePressed')
  await isHeld
  send('mouseReleased')
  await hasMenu
  await touch(false)
  await session.detach()
}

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
  await holdFingerOnLink(page)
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

  for (const [scheme, address] of Object.entries({ mailto: 'ann@site.test', tel: '+49 1' })) {
    await page.$eval('a', (link, url) => link.setAttribute('href', url), `${scheme}:${address}?subject=Hi`)
    await page.click('a', { button: 'right' })
    await browser.press('browser-link-context-copy')
    await eventually(() => browser.pasted(), address)
  }
})

test('in a menu on a page, only the entry that the mouse or a key has come to is marked', async (t) => {
  const site = await startTestSite(t, { '/': '<body>Words' })
  const browser = await shared.startAnew()
  const { window } = browser
  const page = await browser.open(site.url('/'))
  await browser.untilShown(site.url('/'))
  const marked = () =>
    window.$$eval('[role="menuitem"]:is([data-hovered], [data-focus-visible], :focus)', (entries) =>
      entries.map((entry) => entry.getAttribute('data-testid')),
    )
  const reload = 'browser-page-context-reload'
  const openMenu = async () => {
    await page.mouse.click(300, 300, { button: 'right' })
    const entry = await element(window, reload)
    await window.waitForFunction((menu) => menu?.checkVisibility({ opacityProperty: true }), {}, entry)
    await drawn(window)
    return entry?.boundingBox()
  }
  const { x = 0, y = 0 } = (await openMenu()) ?? {}
  await window.keyboard.press('Escape')
  await window.waitForSelector('[role="menu"]', { hidden: true })

  // The window sees where the mouse comes to the page, and not where it goes there.
  await window.mouse.move(x + 40, y + 20)
  await openMenu()
  assert.deepEqual(await marked(), [])
  await window.mouse.move(x + 40, y - 200)
  await window.mouse.move(x + 42, y + 20)
  await eventually(marked, [reload])
  await window.keyboard.press('Escape')
  await window.waitForSelector('[role="menu"]', { hidden: true })
})

test('the menu key in a page opens the menu at what has the keyboard there, marks its first entry and gives the keyboard back', async (t) => {
  const site = await startTestSite(t, {
    '/': `<body style="margin: 0"><iframe src="/frame" style="position: absolute; left: 200px; top: 300px"></iframe>
      <a href="/next" style="position: absolute; left: 100px; top: 200px">next</a>`,
    '/frame': '<a href="/next">framed</a>',
  })
  const browser = await shared.startAnew()
  const { window } = browser
  const page = await browser.open(site.url('/'))
  await browser.untilShown(site.url('/'))
  await browser.giveKeyboardTo(page)
  const frame = await (await page.waitForSelector('iframe'))?.contentFrame()
  for (const shown of [page.mainFrame(), frame as Frame]) {
    const link = await shown.waitForSelector('a')
    await link?.focus()
    await page.keyboard.press('ContextMenu')
    const copy = await element(window, 'browser-link-context-copy')
    assert.equal(await copy?.evaluate((entry) => entry.matches(':focus[data-focus-visible]')), true)
    await window.waitForFunction((entry) => entry?.checkVisibility({ opacityProperty: true }), {}, copy)
    const [pageBox, linkBox, menuBox] = await Promise.all([
      window.$eval('controlledframe', (shown) => shown.getBoundingClientRect().toJSON()),
      link?.boundingBox(),
      window.$eval('[role="menu"]', (menu) => menu.getBoundingClientRect().toJSON()),
    ])
    const { x = 0, y = 0, width = 0, height = 0 } = linkBox ?? {}
    // The engine rounds to whole pixels.
    const off = [menuBox.x - pageBox.x - x - width / 2, menuBox.y - 8 - pageBox.y - y - height / 2]
    assert.ok(Math.max(...off.map(Math.abs)) <= 1, `${off} pixels from the link's middle`)
    await window.keyboard.press('Escape')
    await window.waitForSelector('[role="menu"]', { hidden: true })
    await shown.waitForFunction(() => document.hasFocus(), { polling: 20 })
  }
})

test("a right click on a page or on one of our own screens never opens the engine's menu of the window", async (t) => {
  const site = await startTestSite(t, {
    '/': '<h1>First</h1>',
    '/next': '<h1>Next</h1><a href="/">First</a>',
  })
  const browser = await shared.startAnew()
  const page = await browser.open(site.url('/'))
  await page.goto(site.url('/next'))
  // As extensions do that free this menu.
  await page.evaluate(() =>
    document.addEventListener('contextmenu', (event) => event.stopImmediatePropagation(), true),
  )
  await page.click('h1', { button: 'right' })
  await element(browser.window, 'browser-page-context-back')
  await browser.window.keyboard.press('Escape')
  await browser.window.waitForSelector('[role="menu"]', { hidden: true })
  await page.click('a', { button: 'right' })
  await element(browser.window, 'browser-link-context-copy')
  await browser.window.keyboard.press('Escape')
  await browser.window.waitForSelector('[role="menu"]', { hidden: true })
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
  await browser.window.mouse.move(500, 400)
  for (let press = 0; press < 3; press++) {
    await browser.window.mouse.down({ button: 'back' })
    await browser.window.mouse.up({ button: 'back' })
  }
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
test('a window that is closed asks once about what its pages hold, behind other tabs too, and shows one that stays', async (t) => {
  const site = await startTestSite(t, {
    // Some take the question for the end.
    '/': `<title>A letter</title><input><script>
      onbeforeunload = (event) => { event.preventDefault(), close() }
    </script>`,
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
  await browser.untilShown(site.url('/'))
  assert.equal(await page.$eval('input', ({ value }) => value), 'unsaved')
  await close()
  await browser.press('browser-leave-page-leave')
  await browser.browser.closed
})
