import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, element } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

const size = { width: 430, height: 930 }

async function press(window: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) await window.locator(`[data-testid="${key}"]`).click()
}

async function hold(window: Page, key: string): Promise<void> {
  await window.waitForSelector('[role="menu"]', { hidden: true })
  const { x = 0, y = 0, width = 0, height = 0 } = (await (await element(window, key))?.boundingBox()) ?? {}
  await window.mouse.move(x + width / 2, y + height / 2)
  await window.mouse.down()
  await window.waitForSelector('[role="menu"]')
  await window.mouse.up()
}

async function open(window: Page, address: string): Promise<void> {
  await press(window, 'browser-address-bar')
  await window.waitForSelector('[data-testid="browser-address-bar-editable"]:focus')
  await window.keyboard.type(address)
  await window.keyboard.press('Enter')
}

test('a held button leads several pages back, and forward is there once something lies ahead', async (t) => {
  const pages = { '/1': '<title>One</title>', '/2': '<title>Two</title>', '/3': '<title>Three</title>' }
  const site = await startTestSite(t, pages)
  const { window, chromium } = await sharedBrowser(t, { size })
  const until = (path: string) => chromium.waitForTarget((target) => target.url() === site.url(path))
  for (const path of ['/1', '/2', '/3']) {
    await open(window, site.url(path))
    await until(path)
  }
  assert.equal(await window.$('[data-testid="browser-navigation-forward"]'), null)
  await hold(window, 'browser-navigation-back')
  await press(window, 'history-1')
  await until('/1')
  await hold(window, 'browser-navigation-forward')
  await press(window, 'history-3')
  await until('/3')
})

test('a finger comes to any letter of an open address: the next tap enters it, and a swipe moves it', async (t) => {
  const site = await startTestSite(t, { '/1': '<title>One</title>' })
  const url = site.url(`/1?${'long'.repeat(20)}`)
  const { window, chromium } = await sharedBrowser(t, { size, urls: [url] })
  await chromium.waitForTarget((target) => target.url() === url)
  const field = await window.waitForSelector('input[data-testid="browser-address-bar-editable"]')
  const placeAt = async (offset: number) => {
    const { x = 0, y = 0, height = 0 } = (await field?.boundingBox()) ?? {}
    return [x + offset, y + height / 2] as const
  }
  const selection = () =>
    field?.evaluate(({ selectionStart, selectionEnd }) => [selectionStart, selectionEnd])
  await window.touchscreen.tap(...(await placeAt(60)))
  await eventually(selection, [0, url.length])
  // Sooner, it would be a double tap.
  await pause(600)
  await window.touchscreen.tap(...(await placeAt(2)))
  await eventually(selection, [0, 0])
  assert.equal(await window.$('[role="menu"]'), null)

  const [x, y] = await placeAt(200)
  const finger = await window.touchscreen.touchStart(x, y)
  for (const way of [40, 80, 120, 160]) await finger.move(x - way, y)
  await finger.end()
  await eventually(() => field?.evaluate(({ scrollLeft }) => scrollLeft > 50), true)
})

test('a held address is copied, and pasted it opens', async (t) => {
  const site = await startTestSite(t, { '/1': '<title>One</title>', '/2': '<title>Two</title>' })
  const { window, chromium } = await sharedBrowser(t, { size, urls: [site.url('/1')] })
  await chromium.waitForTarget((target) => target.url() === site.url('/1'))
  await hold(window, 'browser-address-bar')
  await press(window, 'address-bar-copy-link')
  await window.waitForFunction(
    async (url) => (await navigator.clipboard.readText()) === url,
    {},
    site.url('/1'),
  )
  await window.evaluate((url) => navigator.clipboard.writeText(` ${url}\n`), site.url('/2'))
  await hold(window, 'browser-address-bar')
  await press(window, 'address-bar-paste-and-go')
  await chromium.waitForTarget((target) => target.url() === site.url('/2'))
})

test('the address can be edited though the bar has given way to the page', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Long</title><p style="height: 5000px">text' })
  const { window, chromium } = await sharedBrowser(t, { size, urls: [site.url('/')] })
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
  const isSmall = () => window.$('[data-testid="browser-collapsed-address-bar"]:not([inert])')
  while (!(await isSmall())) {
    await window.mouse.move(200, 400)
    await window.mouse.wheel({ deltaY: 60 })
    await pause(50)
  }
  await pressKey(window, 'Control+l')
  await window.waitForSelector('[data-testid="browser-address-bar-editable"]:focus')
  await window.keyboard.type('half')
  await eventually(isSmall, null)

  // A menu only interrupts the typing; a press beside the suggestions ends it.
  await press(window, 'browser-bottom-bar-menu-trigger')
  await window.waitForSelector('[role="menu"]')
  await window.keyboard.press('Escape')
  await window.waitForSelector('[data-testid="browser-address-bar-editable"]:focus')
  await window.keyboard.type(' a text')
  const untilText = (text: string) =>
    window.waitForFunction(
      (wanted) =>
        document.querySelector<HTMLInputElement>('[data-testid="browser-address-bar-editable"]')?.value ===
        wanted,
      {},
      text,
    )
  await untilText('half a text')
  await window.locator('::-p-text(Search Suggestions)').click()
  await untilText(site.url('/'))

  // What lies over the tab is closed before it.
  await pressKey(window, 'Control+j')
  await window.waitForSelector('[data-testid="quick-qa-panel"] textarea:focus')
  await pressKey(window, 'Control+w')
  await window.waitForSelector('[data-testid="quick-qa-panel"]', { hidden: true })
  await untilText(site.url('/'))
  // Whoever opens a tab by a key has a keyboard, and types on.
  for (const key of ['Control+t', 'Control+n']) {
    await pressKey(window, key)
    await window.keyboard.type('typed')
    await untilText('typed')
    await window.keyboard.press('Escape')
  }
})

test('the bar follows a page that scrolls, not a finger or wheel that the page has a use of its own for', async (t) => {
  const site = await startTestSite(t, {
    '/': `<meta name="viewport" content="width=device-width"><body style="margin: 0">
      <p style="height: 250px; margin: 0">text
      <p style="height: 300px; margin: 0; touch-action: none">drawing
      <p style="height: 5000px; margin: 0">map
      <script>
        const map = document.querySelectorAll('p')[2]
        for (const type of ['touchmove', 'wheel'])
          map.addEventListener(type, (event) => event.preventDefault(), { passive: false })
      </script>`,
  })
  const { window, chromium } = await sharedBrowser(t, { size, urls: [site.url('/')] })
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  await drawn(page)
  const isSmall = async () =>
    (await window.$('[data-testid="browser-collapsed-address-bar"]:not([inert])')) !== null
  const swipe = async (fromY: number, distance: number) => {
    const finger = await window.touchscreen.touchStart(200, fromY)
    for (let step = 1; step <= 10; step++) {
      await finger.move(200, fromY + (distance * step) / 10)
      await pause(16)
    }
    await finger.end()
  }
  const turnWheel = async (deltaY: number) => {
    await window.mouse.move(200, 680)
    for (let step = 1; step <= 10; step++) await window.mouse.wheel({ deltaY })
  }
  const actInPage = async (way: 1 | -1) => {
    for (const y of [420, 680]) await swipe(y, -way * 250)
    await turnWheel(way * 60)
    await pause(500)
  }
  await actInPage(1)
  assert.equal(await isSmall(), false)
  await swipe(190, -180)
  await eventually(isSmall, true)
  await page.evaluate(() => scrollTo(0, 0))
  await actInPage(-1)
  assert.equal(await isSmall(), true)
})

test('the way out of immersive mode is told for longer than the engine speaks of a key that a phone has not', async (t) => {
  const site = await startTestSite(t, { '/': '<title>One</title>' })
  const { window, chromium } = await sharedBrowser(t, { size, urls: [site.url('/')] })
  await chromium.waitForTarget((target) => target.url() === site.url('/'))
  const toldForMs = window.evaluate(async () => {
    const until = async (isWanted: boolean) => {
      const isTold = () =>
        [...document.querySelectorAll('[role="status"]')].some((status) =>
          status.textContent?.includes('top of the screen'),
        )
      while (isTold() !== isWanted) await new Promise(requestAnimationFrame)
      return performance.now()
    }
    return -(await until(true)) + (await until(false))
  })
  await press(window, 'browser-page-menu-button', 'browser-page-menu-immersive-action')
  assert.ok((await toldForMs) > 5500)
})

test('the keyboard on the screen never hides what it types into, be it in a frame of another site', async (t) => {
  const below = '<p style="height: 600px"><p><input><p style="height: 1900px">'
  const site = await startTestSite(t, {
    '/': `<meta name="viewport" content="width=device-width">${below}`,
    '/order': `<meta name="viewport" content="width=device-width"><p style="height: 350px"><p><input><p style="height: 1900px">
      <div style="position: fixed; inset: auto 0 0; height: 99px">Pay</div>`,
    '/form':
      '<meta name="viewport" content="width=device-width"><iframe height="2600" src="/to-other"></iframe>',
    '/to-other': (request, response) =>
      response.writeHead(302, { location: `http://localhost:${request.headers.host?.split(':')[1]}/` }).end(),
  })
  // Some keyboards lie over the window in place of making it lower.
  const cover = (window: Page, pixels: number) =>
    window.evaluate((covered) => {
      const viewport = visualViewport as VisualViewport
      Reflect.deleteProperty(viewport, 'height')
      const height = viewport.height - covered
      if (covered > 0) Object.defineProperty(viewport, 'height', { configurable: true, value: height })
      viewport.dispatchEvent(new Event('resize'))
    }, pixels)
  const comings = {
    '/': (window: Page) => window.setViewport({ ...size, height: 500 }),
    '/order': (window: Page) => cover(window, 430),
    '/form': (window: Page) => cover(window, 430),
  }
  for (const [path, comeUp] of Object.entries(comings)) {
    const { window, chromium } = await sharedBrowser(t, { size, urls: [site.url(path)] })
    const page = await (await chromium.waitForTarget((target) => target.url() === site.url(path))).asPage()
    const isInSight = async () => {
      const frame = page.frames().at(-1)
      const field = await frame?.waitForSelector('input')
      const isOnTop = await field?.evaluate((input) => {
        const { x, bottom } = input.getBoundingClientRect()
        return document.elementFromPoint(x + 9, bottom - 3) === input
      })
      return isOnTop === true && (await field?.isIntersectingViewport({ threshold: 1 }))
    }
    await eventually(isInSight, true)
    await drawn(page)
    await (await page.frames().at(-1)?.$('input'))?.click()
    await comeUp(window)
    await page.waitForFunction(() => innerHeight < 500)
    await eventually(isInSight, true)
    await cover(window, 0)
    if (path !== '/') continue
    // Whoever has scrolled on reads something else.
    await window.setViewport(size)
    await page.waitForFunction(() => innerHeight > 800)
    await page.evaluate(() => scrollTo(0, 5000))
    await pause(300)
    const place = await page.evaluate(() => scrollY)
    await cover(window, 430)
    await page.waitForFunction(() => innerHeight < 500)
    await pause(300)
    assert.equal(await page.evaluate(() => scrollY), place)
    await cover(window, 0)
  }
})
