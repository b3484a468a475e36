import assert from 'node:assert/strict'
import type { ServerResponse } from 'node:http'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import type { PageElement } from '../app/webview/page_layer.ts'
import { openBrowser } from '../host/browser.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, openTestBrowser } from './test_browser.ts'
import { startTestServer, startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

const phone = { size: { width: 430, height: 930 }, mainMenu: 'browser-bottom-bar-menu-trigger' }
const desktop = { size: { width: 1000, height: 800 }, mainMenu: 'browser-desktop-menu' }
const pageMenu = 'browser-page-menu-button'

async function press(window: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) await window.locator(`[data-testid="${key}"]`).click()
}

/** What stands in the open menu, from top to bottom. */
const rows = (window: Page) =>
  window.$$eval('[role="menu"] :is([role^="menuitem"], hr, [role="separator"])', (items) =>
    items.map((item) => (item.role === 'separator' ? '-' : item.textContent)),
  )

async function closeMenu(window: Page): Promise<void> {
  await window.keyboard.press('Escape')
  await window.waitForSelector('[role="menu"]', { hidden: true })
}

test('what features add to a menu stands in its place in both layouts', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Found</title>' })
  for (const { size, mainMenu } of [phone, desktop]) {
    const { window } = await sharedBrowser(t, { size, urls: [site.url('/')] })
    // At this key the engine has a menu of its own, which could remove our window for good.
    await window.waitForSelector(`[data-testid="${mainMenu}"]`)
    await pressKey(window, 'Alt+f')
    const page = ['Share', 'Add Bookmark', 'Downloads', 'Extensions', '-']
    const list = [
      'Account',
      'Bookmarks',
      'Learning',
      'Settings',
      '-',
      'Vexlan AI',
      '-',
      'All Tabs',
      'New Tab',
    ]
    await eventually(() => rows(window), [...page, ...list])
    await closeMenu(window)
    await press(window, pageMenu)
    const notebooks = ['New Notebook', 'Add to Notebook']
    const tools = ['Adapt this webpage', ...notebooks, 'Learning', 'Immersive Mode']
    const wanted = ['Show Reader', 'Page view', 'Find', 'Translate', '-', ...tools, '-', 'Website Settings']
    const found = async () => (await rows(window)).map((row) => row.replace(/^(Page view).*/, '$1'))
    await eventually(found, wanted)
    // Nobody has set up a model, so the page stays as it is, and says why.
    await press(window, 'browser-page-translate-action')
    await window.waitForSelector('[data-testid="page-translation-no-model"]')
    await press(window, mainMenu, 'account')
    await window.waitForSelector('[data-testid="browser-account-overview-page"]')
    await press(window, 'browser-account-page-close')
  }
})

test('menus say whole words, however wide the letters of the system are, and signs have the forms of its language', async (t) => {
  const site = await startTestSite(t, { '/': '<html lang="en"><title>Found</title><canvas></canvas>' })
  const { LC_ALL } = process.env
  t.after(() => {
    process.env.LC_ALL = LC_ALL
  })
  /** What stands in an open menu, and whether all of it can be read. */
  const cutTexts = (window: Page) =>
    window.$$eval('[role="menu"] [role^="menuitem"] span:not(:has(*))', (texts) => {
      if (texts.length === 0) return ['no menu']
      const isCut = (text: Element) =>
        text.scrollWidth > text.clientWidth + 1 || text.scrollHeight > text.clientHeight + 3
      return texts.filter((text) => text.clientWidth > 0 && isCut(text)).map((text) => text.textContent)
    })
  /** Of a colon, which stands in the middle of its square elsewhere. */
  const isAtLeft = (page: Page) =>
    page.$eval('canvas', (canvas) => {
      const context = canvas.getContext('2d') as CanvasRenderingContext2D
      context.font = '100px sans-serif'
      context.fillText('：', 0, 100)
      return context.getImageData(0, 0, 30, 150).data.some((value) => value > 0)
    })
  for (const language of ['C', 'zh_CN.UTF-8']) {
    process.env.LC_ALL = language
    const { window, chromium } = await openTestBrowser(t, { size: phone.size, urls: [site.url('/')] })
    const page = await chromium.waitForTarget((target) => target.url() === site.url('/'))
    if (language !== 'C') assert.ok(await isAtLeft(await page.asPage()))
    for (const { size, mainMenu } of [phone, { ...desktop, size: { width: 1280, height: 800 } }]) {
      await window.setViewport(size)
      for (const keys of [[mainMenu], [pageMenu], [pageMenu, 'browser-page-secondary-menu-action']]) {
        await press(window, ...keys)
        await eventually(() => cutTexts(window), [])
        while (await window.$('[role="menu"]')) await window.keyboard.press('Escape')
      }
    }
    await window.setViewport(phone.size)
    await window.locator('[data-testid="browser-address-bar"]').click({ button: 'right' })
    await eventually(() => cutTexts(window), [])
  }
})

test('a page is zoomed step by step with the menu open, and asked for as on a desktop', async (t) => {
  const agents: string[] = []
  const site = await startTestSite(t, {
    '/': ({ headers }, response) => {
      agents.push(headers['user-agent'] ?? '')
      response.writeHead(200, { 'content-type': 'text/html' }).end('<title>Found</title>')
    },
  })
  const { window } = await openTestBrowser(t, { size: phone.size, urls: [site.url('/')] })
  await press(window, pageMenu)
  await press(window, 'browser-page-zoom-in-action', 'browser-page-zoom-in-action')
  await window.waitForSelector('::-p-text(120%)')
  await press(window, 'browser-page-secondary-menu-action', 'browser-page-request-desktop-site-action')
  while (agents.length < 2) await new Promise((resolve) => setTimeout(resolve, 20))
  assert.match(agents[0] ?? '', /Mobile/)
  assert.doesNotMatch(agents[1] ?? '', /Mobile/)
})

/** 3000 pixels wide, though nearly nothing is drawn there. */
const picture = Buffer.from('474946383961b80b0004800000000000ffffff2c00000000010001000002024401003b', 'hex')

test('on a phone, texts can be read, and what is wider is seen whole, also after Back and when it is turned', async (t) => {
  const file = (type: string, content: string | Buffer) => (_: unknown, response: ServerResponse) =>
    response.writeHead(200, { 'content-type': type }).end(content)
  const site = await startTestSite(t, {
    '/none': 'made for no phone',
    '/wide':
      '<!doctype html><meta name="viewport" content="width=device-width"><div style="width: 792px">wide',
    '/picture': file('image/gif', picture),
    '/text': file('text/plain', 'words '.repeat(1000)),
    '/tree': file('application/xml', '<list><entry>word</entry></list>'),
    '/phone': '<meta name="viewport" content="width=device-width, initial-scale=1">',
  })
  const { window, chromium } = await sharedBrowser(t, { size: phone.size, urls: [site.url('/none')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/none'))).asPage()
  const widths = { none: 980, picture: 3000, wide: 800, phone: 430, text: 430, tree: 430 }
  const untilWhole = (path: keyof typeof widths) =>
    eventually(
      () => page.evaluate(() => [location.pathname, innerWidth, Math.round(visualViewport?.width ?? 0)]),
      [`/${path}`, widths[path], widths[path]],
    )
  await untilWhole('none')
  for (const path of ['wide', 'none', 'phone', 'text', 'tree', 'none'] as const) {
    for (const next of [path, 'picture'] as const) {
      await page.evaluate((url) => void setTimeout(() => location.assign(url)), next)
      await untilWhole(next)
    }
    await page.evaluate(() => void setTimeout(() => history.back()))
    await untilWhole(path)
  }
  await page.evaluate(() => void setTimeout(() => location.assign('picture')))
  await untilWhole('picture')
  await window.setViewport({ width: 560, height: 430 })
  await page.waitForFunction(() => innerWidth > innerHeight, { polling: 20 })
  await untilWhole('picture')
})

test('on a phone, a time that is typed stays whole, though the page writes each change back', async (t) => {
  const field =
    '<input type="time" value="10:00" onchange="document.title += this.value; this.value = this.value">'
  const site = await startTestSite(t, { '/': `<title>-</title>${field}<button>Send</button>` })
  const { chromium } = await sharedBrowser(t, { size: phone.size, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/'))).asPage()
  await drawn(page)
  await page.click('input', { offset: { x: 12, y: 10 } })
  await page.keyboard.type('1130p')
  await page.click('button')
  await eventually(
    () => page.evaluate(() => [document.title, document.querySelector('input')?.value]),
    ['-23:30', '23:30'],
  )
})

test('on a phone, lists and calendars open below their field, however large the page is seen', async (t) => {
  const fields = `<body style="margin: 0"><style>select, input { position: absolute; left: 40%; top: 90px }</style>
    <select><option>One<option>Two</select><input type="date" style="top: 190px">
    <script>
      for (const type of ['input', 'change'])
        addEventListener(type, ({ target }) => (document.title += target.value))
      // Where the engine looks for the field whose calendar it opens.
      addEventListener('keydown', ({ key, target }) => {
        if (key !== 'F4') return
        window.lookedAt = undefined
        for (const soon of [setTimeout, requestAnimationFrame])
          soon(() => (window.lookedAt ??= target.getBoundingClientRect()))
      })
    </script>`
  const site = await startTestSite(t, { '/': `<!doctype html>${fields}` })
  const { window, chromium } = await openTestBrowser(t, { size: phone.size, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/'))).asPage()
  const session = await page.createCDPSession()
  await session.send('DOM.enable')
  /** In the window's pixels, from the page's corner. */
  const seenPlaceOf = async (field: string) => {
    const shownWidth = await window.$eval('controlledframe', (view) => view.getBoundingClientRect().width)
    const place = await page.$eval(field, (found) => {
      const { width, offsetLeft, offsetTop } = visualViewport as VisualViewport
      const { left, top } = found.getBoundingClientRect()
      return [(left - offsetLeft) / width, (top - offsetTop) / width]
    })
    return place.map((part) => part * shownWidth)
  }
  const placeOfList = async () => {
    const { nodes } = await session.send('DOM.getFlattenedDocument', { depth: -1, pierce: true })
    const nodeId = nodes.findLast(({ localName }) => localName === 'select')?.nodeId
    const [left = 0, top = 0] = (await session.send('DOM.getBoxModel', { nodeId })).model.border
    // The protocol counts from what is in sight.
    const { offsetX, offsetY } = (await session.send('Page.getLayoutMetrics')).cssVisualViewport
    return [left + offsetX, top + offsetY]
  }
  const placeOfCalendar = async () => {
    await page.keyboard.press('F4')
    await page.keyboard.press('Escape')
    return page.evaluate(() => {
      const { lookedAt } = globalThis as unknown as { lookedAt?: DOMRect }
      return lookedAt ? [lookedAt.left, lookedAt.top] : []
    })
  }
  const untilAt = async (findPlace: () => Promise<number[]>, field: string) => {
    const wanted = await seenPlaceOf(field)
    // The engine rounds some of them.
    const isNear = (found: number[]) => wanted.every((at, side) => Math.abs(at - (found[side] ?? -9)) < 3)
    await eventually(async () => {
      const found = await findPlace()
      return isNear(found) ? wanted : found
    }, wanted)
  }
  const checkPlaces = async () => {
    await page.evaluate(() => {
      document.title = '-'
      ;(document.querySelector('select') as HTMLSelectElement).value = 'One'
    })
    await page.focus('select')
    await page.keyboard.press('F4')
    await untilAt(placeOfList, 'select')
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    await eventually(() => page.title(), '-TwoTwo')
    await page.focus('input')
    await untilAt(placeOfCalendar, 'input')
  }

  await drawn(page)
  await checkPlaces()
  const seenWidth = () => page.evaluate(() => visualViewport?.width ?? 0)
  await press(window, pageMenu, 'browser-page-zoom-in-action', 'browser-page-zoom-in-action')
  await eventually(async () => (await seenWidth()) < 850, true)
  await closeMenu(window)
  await checkPlaces()
  await window.$eval('controlledframe', (page) => {
    const pinch = { ctrlKey: true, deltaY: -40, clientX: 200, clientY: 100 }
    page.dispatchEvent(new WheelEvent('wheel', pinch))
  })
  await eventually(async () => (await seenWidth()) < 700, true)
  await checkPlaces()
})

test('on a phone, lists and calendars of fields in frames open below them, also where a page is seen smaller', async (t) => {
  const fields = `<!doctype html><body style="margin: 0">
    <style>select, input { position: absolute; left: 40px; top: 90px }</style>
    <select><option>One<option>Two<option>Three</select><input type="date" style="top: 190px"><script>
      const said = []
      for (const type of ['input', 'change', 'blur', 'focusout'])
        addEventListener(type, ({ target }) => said.push(type + ' ' + target.value), true)
      addEventListener('keydown', ({ key, target }) => {
        if (key !== 'F4') return
        window.lookedAt = undefined
        for (const soon of [setTimeout, requestAnimationFrame])
          soon(() => (window.lookedAt ??= target.getBoundingClientRect().toJSON()))
      })
    </script>`
  const site = await startTestSite(t, {
    '/frame': fields,
    '/': `<!doctype html><body style="margin: 0; width: 980px; height: 2000px">
      <style>iframe { position: absolute; left: 430px; width: 500px; height: 300px; border: 10px solid }</style>
      <iframe src="/frame" style="top: 300px"></iframe><iframe style="top: 700px"></iframe><script>
        document.querySelectorAll('iframe')[1].src = location.href.replace('127.0.0.1', 'localhost') + 'frame'
      </script>`,
  })
  const { chromium } = await openTestBrowser(t, { size: phone.size, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/'))).asPage()
  await drawn(page)
  const session = await page.createCDPSession()
  await session.send('DOM.enable')
  const placeOfList = async () => {
    const { nodes } = await session.send('DOM.getFlattenedDocument', { depth: -1, pierce: true })
    // Those of the page have no style of their own.
    const nodeId = nodes.find(
      (node) => node.localName === 'select' && node.attributes?.includes('style'),
    )?.nodeId
    return nodeId ? (await session.send('DOM.getBoxModel', { nodeId })).model.border.slice(0, 2) : []
  }
  const isNear = (found: readonly number[], wanted: readonly number[]) =>
    wanted.every((at, side) => Math.abs(at - (found[side] ?? -9)) < 3)
  const scale = phone.size.width / 980
  for (const [host, top] of [
    ['127.0.0.1', 310],
    ['localhost', 710],
  ] as const) {
    const frame = await page.waitForFrame((found) => found.url().includes(`${host}:${site.port}/frame`))
    const corner = [440, top] as const
    const seen = (left: number, down: number) => [(corner[0] + left) * scale, (corner[1] + down) * scale]
    await frame.focus('select')
    await eventually(async () => {
      const found = await placeOfList()
      // A key that comes before the keyboard is there is lost.
      if (found.length === 0) await page.keyboard.press('F4').then(() => pause(500))
      return isNear(found, seen(40, 90))
    }, true)
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    await eventually(() => frame.evaluate('said.join()'), 'input Two,change Two')
    await frame.focus('input')
    await eventually(async () => {
      await page.keyboard.press('F4')
      await page.keyboard.press('Escape')
      const { left, top } = (await frame.evaluate('lookedAt ?? {}')) as DOMRect
      return isNear([left + corner[0], top + corner[1]], seen(40, 190))
    }, true)
  }
})

test('on a phone every page is enlarged, also when it is loaded again or turned, and then as before', async (t) => {
  const line = (content: string) => `<!doctype html><meta name="viewport" content="${content}">`
  const stiff = (width: number) => `<body style="margin: 0"><p style="width: ${width}px">stiff`
  /** How much of each page is laid out and seen in one line: without zoom, and at 120 %. */
  const pages = [
    ['/none', 'made for none', [980, 980], [816, 816]],
    ['/table', line('width=1000') + stiff(1000), [1000, 1000], [1000, 833]],
    ['/phone', `${line('width=device-width, initial-scale=1')}text`, [430, 430], [358, 358]],
    ['/code', line('width=device-width, initial-scale=1') + stiff(800), [800, 430], [800, 358]],
    ['/wide', line('width=device-width') + stiff(800), [800, 800], [800, 667]],
    ['/desktop', `${line('width=1000')}text`, [1000, 1000], [833, 833]],
  ] as const
  const site = await startTestSite(t, Object.fromEntries(pages))
  const { window, chromium } = await openTestBrowser(t, { size: phone.size, urls: [site.url('/none')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/none'))).asPage()
  await press(window, pageMenu)
  for (const [path, , usual, enlarged] of pages) {
    // The engine rounds each size.
    const untilSeen = (wanted: readonly number[]) =>
      eventually(
        () =>
          page.evaluate(
            (widths) =>
              [innerWidth, visualViewport?.width ?? 0].map((found, at) =>
                Math.abs(found - (widths[at] ?? 0)) < 2 ? widths[at] : found,
              ),
            wanted,
          ),
        [...wanted],
      )
    await page.evaluate((url) => void setTimeout(() => location.assign(url)), path)
    await page.waitForFunction((url) => location.pathname === url, { polling: 20 }, path)
    await untilSeen(usual)
    await press(window, 'browser-page-zoom-in-action', 'browser-page-zoom-in-action')
    await untilSeen(enlarged)
    await page.evaluate(() => void setTimeout(() => location.reload()))
    await untilSeen(enlarged)
    await window.setViewport({ width: 560, height: 430 })
    await page.waitForFunction(() => innerWidth > innerHeight, { polling: 20 })
    await window.setViewport(phone.size)
    await untilSeen(enlarged)
    await press(window, 'browser-page-zoom-reset-action')
    await untilSeen(usual)
  }

  // In a long page, readers stay where they are.
  await page.evaluate(() => {
    document.body.innerHTML = `${'before '.repeat(9000)}<b>here</b>${' after'.repeat(9000)}`
    document.querySelector('b')?.scrollIntoView()
  })
  await press(window, 'browser-page-zoom-in-action', 'browser-page-zoom-in-action')
  await page.waitForFunction(() => innerWidth < 900, { polling: 20 })
  const top = await page.$eval('b', (word) => word.getBoundingClientRect().top)
  assert.ok(Math.abs(top) < 50, `${top}`)

  // So do those who have enlarged it with two fingers, and it stays as much larger.
  await press(window, 'browser-page-zoom-reset-action')
  await page.waitForFunction(() => innerWidth === 1000, { polling: 20 })
  await page.$eval('b', (word) => word.scrollIntoView({ block: 'center' }))
  await window.keyboard.press('Escape')
  await drawn(window)
  await window.$eval('controlledframe', (page) => {
    const pinch = { ctrlKey: true, deltaY: -100, clientX: 200, clientY: 430 }
    page.dispatchEvent(new WheelEvent('wheel', pinch))
  })
  const isStillPinched = () =>
    page.$eval('b', (word) => {
      const { offsetTop, height, scale } = visualViewport as VisualViewport
      const place = (word.getBoundingClientRect().top - offsetTop) / height
      return scale > 0.8 && place > 0 && place < 1
    })
  await eventually(isStillPinched, true)
  await press(window, pageMenu)
  for (const width of [950, 850]) {
    await press(window, 'browser-page-zoom-in-action')
    await page.waitForFunction((width) => innerWidth < width, { polling: 20 }, width)
  }
  await eventually(isStillPinched, true)
})

test('what two fingers have enlarged stays so and in sight when a phone is turned, also in an enlarged page', async (t) => {
  const words = `${'before '.repeat(3000)}<b>here</b>${' after'.repeat(3000)}`
  const page = (viewport: string) => `<!doctype html><meta name="viewport" content="${viewport}">${words}`
  const site = await startTestSite(t, {
    '/phone': page('width=device-width, initial-scale=1'),
    '/wide': page('width=1000'),
  })
  const tall = { width: 520, height: 820 }
  const { window, chromium } = await openTestBrowser(t, { size: tall, urls: [site.url('/phone')] })
  // A size that is only pretended would change the page before anybody hears of it.
  await window.setViewport(null)
  const session = await window.createCDPSession()
  const { windowId } = await session.send('Browser.getWindowForTarget')
  const view = await (await chromium.waitForTarget((found) => found.url() === site.url('/phone'))).asPage()
  await press(window, pageMenu, 'browser-page-zoom-in-action', 'browser-page-zoom-in-action')
  await window.keyboard.press('Escape')
  // The text of the one has the same size on each side, the other shows the same part of its width.
  for (const [path, measure] of [
    ['/phone', 'scale'],
    ['/wide', 'width'],
  ] as const) {
    await view.evaluate((url) => void setTimeout(() => location.assign(url)), path)
    await view.waitForFunction(
      (url) => location.pathname === url && document.readyState === 'complete',
      { polling: 20 },
      path,
    )
    await drawn(view)
    await view.$eval('b', (word) => word.scrollIntoView({ block: 'center' }))
    const look = () =>
      view.$eval(
        'b',
        (word, measure) => {
          const sight = visualViewport as VisualViewport
          const place = (word.getBoundingClientRect().top - sight.offsetTop) / sight.height
          return { measured: sight[measure].toFixed(1), isInSight: place > 0 && place < 1 }
        },
        measure,
      )
    const { measured: unpinched } = await look()
    await window.$eval('controlledframe', (page) => {
      const pinch = { ctrlKey: true, deltaY: -100, clientX: 200, clientY: 400 }
      page.dispatchEvent(new WheelEvent('wheel', pinch))
    })
    await eventually(async () => (await look()).measured !== unpinched, true)
    const pinched = await look()
    for (const bounds of [{ width: 820, height: 520 }, tall]) {
      const width = await view.evaluate(() => screen.width)
      await session.send('Browser.setWindowBounds', { windowId, bounds })
      await view.waitForFunction((before) => screen.width !== before, { polling: 20 }, width)
      // At first the engine keeps it by itself, until the page has its enlarged width.
      await new Promise((resolve) => setTimeout(resolve, 300))
      await eventually(look, { ...pinched, isInSight: true })
    }
  }
})

test('a page has the whole window until somebody presses its top for a while', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Found</title>' })
  for (const { size } of [phone, desktop]) {
    const { window, chromium } = await sharedBrowser(t, { size, urls: [site.url('/')] })
    // A page that is only coming tells of no press.
    const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
    await page.waitForFunction(() => document.readyState === 'complete', { polling: 50 })
    const untilHeight = (isWhole: boolean) =>
      window.waitForFunction(
        (wanted) => {
          const page = document.querySelector('controlledframe')?.getBoundingClientRect()
          return (page?.height === innerHeight) === wanted
        },
        {},
        isWhole,
      )
    await press(window, pageMenu, 'browser-page-menu-immersive-action')
    await untilHeight(true)
    await drawn(window)
    await window.mouse.move(200, 20)
    await window.mouse.down()
    await untilHeight(false)
    await window.mouse.up()
    await press(window, pageMenu, 'browser-page-menu-immersive-action')
    await untilHeight(true)
    await pressKey(window, 'Control+l')
    await untilHeight(false)
    await window.keyboard.type('typed')
    assert.equal(await window.evaluate(() => (document.activeElement as HTMLInputElement).value), 'typed')
  }
})

test('in a window that fills the screen, the page has all of it, and the bars come to whoever looks for them', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Found</title>' })
  const { window, chromium } = await sharedBrowser(t, { size: desktop.size, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const session = await window.createCDPSession()
  const { windowId } = await session.send('Browser.getWindowForTarget')
  const setState = (windowState: 'fullscreen' | 'normal') =>
    session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  const places = () =>
    window.evaluate(() => {
      const page = document.querySelector('controlledframe')?.getBoundingClientRect()
      const bar = document.querySelector('[data-testid="browser-desktop-toolbar"]')?.getBoundingClientRect()
      return { isPageWhole: page?.height === innerHeight, isBarSeen: bar !== undefined && bar.bottom > 40 }
    })
  await eventually(places, { isPageWhole: false, isBarSeen: true })
  await setState('fullscreen')
  await eventually(places, { isPageWhole: true, isBarSeen: false })
  await window.mouse.move(500, 0)
  await eventually(places, { isPageWhole: true, isBarSeen: true })
  // Only of a person's mouse, the engine tells the window that it has gone to the page. This one is still below the bars
  // that come.
  const placesWithoutMouse = async () => {
    await window.$eval('controlledframe', (page) =>
      page.dispatchEvent(new PointerEvent('pointermove', { bubbles: true })),
    )
    return places()
  }
  await eventually(placesWithoutMouse, { isPageWhole: true, isBarSeen: false })
  await pressKey(window, 'Control+l')
  await eventually(places, { isPageWhole: true, isBarSeen: true })
  // There the engine shows a button of its own, which ends full screen.
  const isInMiddle = () =>
    window.$eval('[data-testid="browser-desktop-address-field"]', (field) => {
      const { left, right } = field.getBoundingClientRect()
      return left < innerWidth / 2 + 24 && right > innerWidth / 2 - 24
    })
  await eventually(isInMiddle, false)
  await window.keyboard.press('Escape')
  await eventually(places, { isPageWhole: true, isBarSeen: false })
  await page.touchscreen.tap(500, 8)
  await eventually(places, { isPageWhole: true, isBarSeen: true })
  await page.touchscreen.tap(500, 300)
  await eventually(places, { isPageWhole: true, isBarSeen: false })
  await setState('normal')
  await eventually(places, { isPageWhole: false, isBarSeen: true })
  assert.equal(await isInMiddle(), true)
})

test('the address of a page can be passed on, until another program brings the next page', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Found</title>' })
  const { window, profile } = await sharedBrowser(t, { size: phone.size, urls: [site.url('/')] })
  await press(window, phone.mainMenu, 'share', 'browser-share-copy')
  await window.waitForSelector('::-p-text(Copied)')
  assert.equal(await window.evaluate(() => navigator.clipboard.readText()), site.url('/'))
  await openBrowser({ headless: true, urls: [site.url('/next')], profile: profile.folder })
  await window.waitForSelector('[data-testid="browser-share-sheet"]', { hidden: true })
})

test('selected text is looked up in a tab of its own', async (t) => {
  const searches: (string | null)[] = []
  const site = await startTestServer(t, ({ url = '' }, response) => {
    const search = URL.parse(url, 'http://site')?.searchParams.get('q')
    if (search) searches.push(search)
    response.writeHead(200, { 'content-type': 'text/html' }).end('<a href="/tree">Quinces & pears</a>')
  })
  process.env.VEXLAN_SEARCH_ORIGIN = site.origin
  t.after(() => delete process.env.VEXLAN_SEARCH_ORIGIN)
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((found) => found.url() === site.url('/'))).asPage()
  await drawn(page)
  await page.evaluate(() => getSelection()?.selectAllChildren(document.body))
  await page.click('a', { button: 'right' })
  const entry = 'browser-text-context-search'
  await press(window, entry)
  await eventually(() => searches, ['Quinces & pears'])
  // Where the engine's own menu opens, nobody can press anything here. It takes new titles only for entries that it has.
  const renameInEngine = () =>
    window.$$eval(
      'controlledframe',
      (pages, id) =>
        Promise.all(
          pages.map((page) =>
            (page as PageElement).contextMenus.update(id, { title: 'Look' }).then(() => id),
          ),
        ),
      entry,
    )
  await eventually(renameInEngine, [entry, entry])
})
