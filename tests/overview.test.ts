import assert from 'node:assert/strict'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { test } from 'node:test'
import type { CDPSession, ElementHandle, Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import type { Browser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { intent } from '../protocol/host_channels.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { focusTab, tabHandle, windowHandle } from '../protocol/workspace/operations.ts'
import { createTab, createWindow, updateTabNavigationTitle } from '../protocol/workspace/record_operations.ts'
import { eventually, patienceMs } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { element, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const numberedPages = {
  '/loading': (_: IncomingMessage, response: ServerResponse) => {
    response.writeHead(200, { 'content-type': 'text/html' }).write('<title>Loading</title>It never ends.')
  },
  '/': ({ url }: IncomingMessage, response: ServerResponse) => {
    response.writeHead(200, { 'content-type': 'text/html' }).end(`<title>Page ${url?.split('?')[1]}</title>`)
  },
}

/** A window as an earlier run has left it, with tabs called `Page 1`, `Page 2` and so on. */
async function storeTabs(profile: string, count: number, url: string): Promise<void> {
  const { call, core, open } = testCore(openProfile(profile).support)
  await open()
  const { id: windowId } = await call(createWindow, { workspace: Handle.standing('BrowserWorkspace') })
  for (let number = 1; number <= count; number++) {
    const { id } = await call(createTab, { window: windowHandle(windowId), url: `${url}?${number}` })
    const details = { tab: tabHandle(id), title: `Page ${number}`, navigationIndex: 0 }
    await call(updateTabNavigationTitle, details)
    if (number === 1) await call(focusTab, { tab: tabHandle(id) })
  }
  core.close()
}

/** The overview as a person sees it and works with it. */
class Overview {
  readonly window: Page
  readonly #input: CDPSession

  private constructor(window: Page, input: CDPSession) {
    this.window = window
    this.#input = input
  }

  static async open({ window }: Browser): Promise<Overview> {
    const overview = new Overview(window, await window.createCDPSession())
    await overview.show()
    return overview
  }

  async show(): Promise<void> {
    await this.press('browser-bottom-bar-menu-trigger')
    await this.press('all_tab_list')
    await this.window.waitForSelector('[data-testid="workspace-scene-overview"][aria-busy="false"]')
  }

  async press(key: string): Promise<void> {
    await this.window.locator(`[data-testid="${key}"]`).click()
  }

  /** The titles of the cards that are in the document, in their order. */
  titles(): Promise<string[]> {
    return this.window.$$eval('[data-testid="browser-tab-grid"] > li button[aria-current]', (cards) =>
      cards.map((card) => card.ariaLabel ?? ''),
    )
  }

  async until(first: readonly string[]): Promise<void> {
    await this.window.waitForFunction(
      (wanted) => {
        const cards = document.querySelectorAll('[data-testid="browser-tab-grid"] > li button[aria-current]')
        const titles = [...cards].map((card) => card.ariaLabel)
        return (
          titles.slice(0, wanted.length).join() === wanted.join() &&
          (wanted.length > 0 || titles.length === 0)
        )
      },
      {},
      first,
    )
  }

  /** Once it stands still: cards move to new places when others go. */
  async card(title: string): Promise<ElementHandle<HTMLElement>> {
    const found = await this.window.waitForFunction(
      (name) => {
        const grid = document.querySelector('[data-testid="browser-tab-grid"]') as HTMLElement
        const isMoving = grid
          .getAnimations({ subtree: true })
          .some(({ playState }) => playState === 'running')
        return !isMoving && grid.querySelector<HTMLElement>(`[aria-label="${name}"]`)
      },
      {},
      title,
    )
    return found as ElementHandle<HTMLElement>
  }

  /** The card has a picture of the page with this colour and title. */
  async untilPictured(colour: string, timeout = patienceMs): Promise<void> {
    await this.window.waitForFunction(
      (name) => {
        const grid = '[data-testid="browser-tab-grid"]'
        const picture = document.querySelector<HTMLCanvasElement>(`${grid} [aria-label="${name}"] canvas`)
        const copy = new OffscreenCanvas(1, 1).getContext('2d')
        if (picture) copy?.drawImage(picture, 20, 20, 1, 1, 0, 0, 1, 1)
        return copy?.getImageData(0, 0, 1, 1).data.slice(0, 3).join() === name
      },
      { timeout },
      colour,
    )
  }

  /** On a busy machine a picture can come too late. Then the next one counts. */
  async showUntilPictured(colour: string): Promise<void> {
    for (const end = Date.now() + patienceMs; ; ) {
      await this.show()
      const isThere = await this.untilPictured(colour, 10_000).then(
        () => true,
        () => false,
      )
      if (isThere) return
      assert.ok(Date.now() < end, `no picture of ${colour}`)
      await this.press('browser-window-bar-done-button')
    }
  }

  /** Which stands in the card's corner, also when a live page covers the card. */
  async closeByButton(title: string): Promise<void> {
    const { x = 0, y = 0, width = 0 } = (await (await this.card(title)).boundingBox()) ?? {}
    await this.window.mouse.click(x + width - 20, y + 20)
  }

  /** Without looking: the next card may still be on its way. */
  async closeInARow(title: string, count: number): Promise<void> {
    const { x = 0, y = 0, width = 0 } = (await (await this.card(title)).boundingBox()) ?? {}
    for (let closed = 0; closed < count; closed++) {
      await this.window.mouse.click(x + width - 20, y + 20, { delay: 90 })
      await new Promise((resolve) => setTimeout(resolve, 240))
    }
  }

  /** The second one where it stands now, though the cards have begun to move when it is pressed. */
  async closeBoth(first: string, second: string): Promise<void> {
    const { x = 0, y = 0, width = 0 } = (await (await this.card(second)).boundingBox()) ?? {}
    await this.closeByButton(first)
    const gone = await this.window.waitForFunction(
      (name) =>
        !document.querySelector(`[data-testid="browser-tab-grid"] [aria-label="${name}"]`) && Date.now(),
      { polling: 'mutation' },
      first,
    )
    const timestamp = Number(await gone.jsonValue()) / 1000 + 0.1
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      const place = { x: x + width - 20, y: y + 20 }
      await this.#input.send('Input.dispatchMouseEvent', {
        type,
        ...place,
        timestamp,
        button: 'left',
        clickCount: 1,
      })
    }
  }

  /** A finger that goes this far to the side and down, and stands still before it lets go. */
  async swipe(title: string, pixels: number, down = 0): Promise<void> {
    const { x = 0, y = 0, width = 0, height = 0 } = (await (await this.card(title)).boundingBox()) ?? {}
    const touch = (type: 'touchStart' | 'touchMove', part: number) =>
      this.#input.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: [{ x: x + width / 2 + pixels * part, y: y + height / 2 + down * part }],
      })
    // Until the first touch has been answered, the engine may take the way for scrolling.
    await touch('touchStart', 0)
    // All at once: on a slow machine a finger that waits for an answer holds the card until its menu opens.
    await Promise.all(Array.from({ length: 8 }, (_, step) => touch('touchMove', (step + 1) / 8)))
    await new Promise((resolve) => setTimeout(resolve, 120))
    await this.#input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }

  async dragByMouse(title: string, pixels: number): Promise<void> {
    const { x = 0, y = 0, width = 0, height = 0 } = (await (await this.card(title)).boundingBox()) ?? {}
    const { mouse } = this.window
    await mouse.move(x + width / 2, y + height / 2)
    await mouse.down()
    await mouse.move(x + width / 2 + pixels, y + height / 2, { steps: 8 })
    await mouse.up()
  }

  /** When the window answers late, the engine takes the finger away from it. Then the next swipe counts. */
  async throwAway(title: string): Promise<void> {
    const isGone = (name: string) =>
      !document.querySelector(`[data-testid="browser-tab-grid"] [aria-label="${name}"]`)
    while (!(await this.window.evaluate(isGone, title))) {
      await this.swipe(title, -120)
      await this.window.waitForFunction(isGone, { timeout: 3000 }, title).catch(() => {})
    }
  }
}

/** In a new tab of the window in front. */
async function openPage({ channels, chromium }: Browser, url: string): Promise<void> {
  channels.call(intent.onUrlReceived, url)
  const target = await chromium.waitForTarget((candidate) => candidate.url() === url)
  await (await target.asPage()).waitForFunction('document.readyState === "complete"')
}

const phone = { width: 430, height: 930 }

test('200 tabs: only those near are there, and each is found, thrown away, closed and kept as asked', async (t) => {
  const site = await startTestSite(t, numberedPages)
  const profile = newProfile()
  await storeTabs(profile, 200, site.url('/'))
  const browser = await openTestBrowser(t, { profile, size: phone, movesAsForPeople: true })
  // Whoever comes back to a page goes on there.
  await browser.window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  const overview = await Overview.open(browser)
  await overview.until(['Page 1', 'Page 2', 'Page 3'])
  assert.ok((await overview.titles()).length < 12)

  await overview.press('browser-tab-search-open')
  await overview.window.keyboard.type('page 17')
  await overview.until(['Page 17', 'Page 170', 'Page 171'])
  // It would lie over the button that ends the search.
  assert.equal(await overview.window.$('[data-testid="browser-feedback-floating-button"]'), null)
  await overview.press('browser-tab-search-cancel')
  await overview.until(['Page 1', 'Page 2', 'Page 3'])

  const scroll = (top: number) =>
    overview.window.$eval(
      '[data-testid="browser-tab-grid"]',
      (cards, to) => cards.parentElement?.scrollTo(0, to),
      top,
    )
  await scroll(12_000)
  await overview.card('Page 73')
  for (const size of [{ width: 930, height: 430 }, phone]) {
    await overview.window.setViewport(size)
    const { y = -1 } = (await (await overview.card('Page 73')).boundingBox()) ?? {}
    assert.ok(y > -size.height / 2 && y < size.height / 2, `${y}`)
  }
  await scroll(0)
  await overview.until(['Page 1', 'Page 2', 'Page 3'])

  await overview.swipe('Page 2', 40)
  // Whoever scrolls draws an arc.
  await overview.swipe('Page 2', 90, -80)
  const grid = '[data-testid^="browser-tab-grid-scroll"]'
  await overview.window.waitForFunction((key) => document.querySelector(key)?.scrollTop, {}, grid)
  await overview.window.$eval(grid, (scroller) => scroller.scrollTo(0, 0))
  await overview.dragByMouse('Page 2', -200)
  await overview.throwAway('Page 3')
  await overview.until(['Page 1', 'Page 2', 'Page 4'])
  await overview.closeByButton('Page 2')
  await overview.until(['Page 1', 'Page 4', 'Page 5'])

  const database = new DatabaseSync(join(openProfile(profile).support, 'vexlan.sqlite'), { timeout: 5000 })
  database.exec("CREATE TRIGGER keep BEFORE DELETE ON tab BEGIN SELECT RAISE(ABORT, 'not now'); END")
  await overview.closeByButton('Page 4')
  const notice = await overview.window.waitForSelector('[role="alertdialog"]')
  assert.match((await notice?.evaluate((dialog) => dialog.textContent)) ?? '', /^Operation Failed/)
  await overview.press('task-error-dialog-ok-button')
  await overview.until(['Page 1', 'Page 4', 'Page 5'])
  database.exec('DROP TRIGGER keep')
  database.close()

  await overview.closeInARow('Page 4', 5)
  await overview.until(['Page 1', 'Page 9', 'Page 10'])
  await overview.closeBoth('Page 1', 'Page 9')
  await overview.until(['Page 10', 'Page 11'])

  await overview.press('browser-tab-more-button')
  await overview.press('close_all_tabs')
  await overview.press('tab-close-all-confirm')
  await overview.until([])

  browser.channels.call(intent.onUrlReceived, site.url('/loading'))
  await element(overview.window, 'workspace-scene-fullscreen')
  await overview.show()
  await overview.until(['Loading'])
  await overview.closeByButton('Loading')
  await overview.until([])
})

test('by keyboard a person goes through the cards, closes one, opens one and comes back', async (t) => {
  const site = await startTestSite(t, numberedPages)
  const profile = newProfile()
  await storeTabs(profile, 9, site.url('/'))
  const browser = await openTestBrowser(t, { profile, size: phone, movesAsForPeople: true })
  const overview = await Overview.open(browser)
  const { keyboard } = overview.window
  const focused = () => overview.window.evaluate(() => document.activeElement?.ariaLabel)
  for (const [key, title] of [
    // After a click nobody sees which card this would close.
    ['Delete', 'Page 1'],
    ['ArrowDown', 'Page 3'],
    ['ArrowRight', 'Page 4'],
    ['End', 'Page 9'],
  ] as const) {
    await keyboard.press(key)
    await eventually(focused, title)
  }
  // The second comes while the last card is still on its way out.
  for (const key of ['Delete', 'Delete'] as const) await keyboard.press(key)
  await eventually(focused, 'Page 7')
  await keyboard.press('ArrowUp')
  await eventually(focused, 'Page 5')
  // Past the card that is just going, which could not keep the keyboard.
  for (const key of ['Delete', 'ArrowLeft'] as const) await keyboard.press(key)
  await overview.until(['Page 1', 'Page 2', 'Page 3', 'Page 4', 'Page 6'])
  await eventually(focused, 'Page 4')
  await keyboard.press('ArrowRight')
  await eventually(focused, 'Page 6')
  await pressKey(overview.window, 'Control+w')
  await overview.until(['Page 1', 'Page 2', 'Page 3', 'Page 4', 'Page 7'])
  await eventually(focused, 'Page 7')
  await keyboard.press('Enter')
  await element(overview.window, 'workspace-scene-fullscreen')
  await overview.show()
  await eventually(focused, 'Page 7')

  // Keys mean the cards, and not the page behind them.
  await pressKey(overview.window, 'Control+f')
  await keyboard.type('page 4')
  await eventually(() => overview.titles(), ['Page 4'])
  for (let letter = 0; letter < 2; letter++) await keyboard.press('Backspace')
  await overview.until(['Page 1', 'Page 2', 'Page 3', 'Page 4', 'Page 7'])
  // The same press doesn't open one of them.
  await keyboard.press('Enter')
  await eventually(focused, 'Page 1')
  await element(overview.window, 'workspace-scene-overview')
  await pressKey(overview.window, 'Control+f')
  await keyboard.press('Escape')
  await overview.until(['Page 1', 'Page 2', 'Page 3', 'Page 4', 'Page 7'])
  await pressKey(overview.window, 'Alt+Home')

  // One slip below "Close Tab" costs nothing.
  const others = async (answer: string) => {
    await (await overview.card('Page 7')).click({ button: 'right' })
    await overview.press('tab-close-others')
    await overview.press(answer)
    await overview.window.waitForSelector('[role="alertdialog"]', { hidden: true })
  }
  await others('tab-close-others-cancel')
  await overview.until(['Page 1', 'Page 2', 'Page 3', 'Page 4', 'Page 7'])
  await others('tab-close-others-confirm')
  await eventually(() => overview.titles(), ['Page 7'])
  // On a phone a new tab has the field for what one types.
  await pressKey(overview.window, 'Control+l')
  await keyboard.type('new')
  await element(overview.window, 'workspace-scene-fullscreen')
  const typed = () => (document.activeElement instanceof HTMLInputElement ? document.activeElement.value : '')
  await eventually(() => overview.window.evaluate(typed), 'new')
  await keyboard.press('Escape')
  await overview.show()
  await eventually(() => overview.titles(), ['Page 7', 'Home'])
  await keyboard.press('Escape')
  await element(overview.window, 'workspace-scene-fullscreen')
})

test('a new group gets a name past the last window, a tab of its own, is there after a restart, and can be renamed and deleted', async (t) => {
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile, size: phone, movesAsForPeople: true })
  const overview = await Overview.open(browser)
  const bar = await element(overview.window, 'browser-tab-bottom-bar')
  const { x = 0, y = 0, width = 0, height = 0 } = (await bar?.boundingBox()) ?? {}
  const { mouse } = overview.window
  await mouse.move(x + width / 2, y + height / 2)
  await mouse.down()
  await mouse.move(x, y + height / 2, { steps: 5 })
  await mouse.move(x - 400, y - 300, { steps: 5 })
  await mouse.up()
  await overview.window.waitForFunction(
    () => document.activeElement?.getAttribute('data-testid') === 'browser-window-name-field',
  )
  await overview.window.keyboard.type('Reading list')
  await overview.window.keyboard.press('Enter')
  const isChosen = (name: string, { window } = overview) =>
    window.waitForFunction(
      (wanted) => document.querySelector('[role="tab"][aria-selected="true"]')?.textContent === wanted,
      {},
      name,
    )
  await isChosen('Reading list')
  await overview.until(['Home'])
  await overview.press('browser-window-bar-add-button')
  await element(overview.window, 'workspace-scene-fullscreen')
  await browser.close()

  const again = await Overview.open(
    await openTestBrowser(t, { profile, size: phone, movesAsForPeople: true }),
  )
  await eventually(() => again.titles(), ['Home', 'Home'])
  const windows = () => again.window.$$eval('[role="tab"]', (tabs) => tabs.map((tab) => tab.textContent))
  await eventually(windows, ['1 Tab', 'Reading list', 'Private', ''])
  await isChosen('Reading list', again)
  await again.window.mouse.move(x + width / 2, y + height / 2)
  await again.window.mouse.wheel({ deltaY: 100 })
  await isChosen('Private', again)

  await again.press('browser-tab-more-button')
  await again.press('manage-tab-groups')
  await again.window.locator('[data-testid^="tab-group-"] ::-p-text(Reading list)').click()
  await again.window.locator('[data-testid="tab-group-name-field"]').fill('Books')
  await again.press('tab-group-name-save')
  await eventually(windows, ['1 Tab', 'Books', 'Private', ''])
  await again.window.locator('[data-testid^="tab-group-delete-"]').click()
  await again.press('tab-group-delete-confirm')
  await eventually(windows, ['1 Tab', 'Private', ''])
})

test('in a window of another width, and after half a page, a card shows how its page looks now', async (t) => {
  const rest = Promise.withResolvers<void>()
  const colour = (name: string) =>
    `<script>document.title = '${name}'; document.body.style.background = 'rgb(${name})'</script>`
  const site = await startTestSite(t, {
    '/other': 'other',
    '/slow': async (_, response) => {
      response.setHeader('content-type', 'text/html')
      response.write(`<body>${colour('0,128,0')}<p>half</p>`)
      await rest.promise
      response.end(colour('128,0,128'))
    },
    '/': `<meta name="viewport" content="width=device-width"><body><script>
      (onresize = () => {
        document.title = innerWidth < 600 ? '255,0,0' : '0,128,255'
        document.body.style.background = 'rgb(' + document.title + ')'
      })()
    </script>`,
  })
  const browser = await openTestBrowser(t, { size: phone, movesAsForPeople: true })
  await openPage(browser, site.url('/'))
  const overview = await Overview.open(browser)
  // The live page has left the card to its picture. What waits within a hidden page stands still with it.
  const page = await (await browser.chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  while (!(await page.evaluate(() => document.hidden))) await new Promise((next) => setTimeout(next, 50))
  await browser.window.setViewport({ width: 1000, height: 800 })
  await overview.untilPictured('0,128,255')

  // Left for another tab before its next page has come whole, it never shows the one before.
  await browser.window.setViewport(phone)
  await overview.press('browser-window-bar-done-button')
  await page.evaluate(() => void setTimeout(() => location.assign('/slow')))
  await eventually(() => page.title(), '0,128,0')
  await openPage(browser, site.url('/other'))
  await overview.show()
  await overview.untilPictured('0,128,0')
  rest.resolve()
  await overview.untilPictured('128,0,128')

  await (await overview.card('128,0,128')).click({ button: 'right' })
  await overview.press('tab-duplicate')
  const pictures = '[data-testid="browser-tab-grid"] [aria-label="128,0,128"] canvas'
  await eventually(() => browser.window.$$eval(pictures, ({ length }) => length), 2)
})

test('after a restart every card has its picture though no site answers, and none of a private tab is kept', async (t) => {
  const colours = ['0,128,255', '255,128,0', '0,128,0', '128,0,128']
  let isAnswering = true
  const page = (colour: string) => (_: unknown, response: ServerResponse) => {
    if (!isAnswering) return
    response.setHeader('content-type', 'text/html')
    response.end(`<title>${colour}</title><body style="background:rgb(${colour})">`)
  }
  const pages = Object.fromEntries(colours.map((colour, at) => [`/${at}`, page(colour)]))
  const site = await startTestSite(t, { ...pages, '/secret': page('9,9,9') })
  const profile = newProfile()
  const urls = [site.url('/0'), site.url('/1')]
  const browser = await openTestBrowser(t, { profile, size: phone, urls, movesAsForPeople: true })
  const { window } = browser
  const stored = new DatabaseSync(join(openProfile(profile).support, 'vexlan.sqlite'), { readOnly: true })
  const pictureCount = () => stored.prepare('SELECT count(*) AS count FROM tab_thumbnail').get()?.count
  // The first page has come behind the second one, and nobody has looked at it.
  await eventually(() => Number(pictureCount()) > 0, true)
  const overview = await Overview.open(browser)
  await overview.press('browser-window-bar-done-button')
  await overview.showUntilPictured('255,128,0')
  for (const [at, colour] of [...colours.entries()].slice(2)) {
    await openPage(browser, site.url(`/${at}`))
    await overview.showUntilPictured(colour)
  }
  await window.locator('[role="tab"] ::-p-text(Private)').click()
  await window.waitForSelector('[data-private="true"]')
  await openPage(browser, site.url('/secret'))
  await overview.showUntilPictured('9,9,9')
  await eventually(pictureCount, colours.length)
  await browser.close()
  isAnswering = false

  assert.equal(pictureCount(), colours.length)
  stored.close()

  const size = { ...phone, width: 600 }
  const again = await Overview.open(await openTestBrowser(t, { profile, size, movesAsForPeople: true }))
  await again.until(['Home', ...colours])
  for (const colour of colours) await again.untilPictured(colour)

  // It stands for the page until that is there, though the window has another width.
  await (await again.card('0,128,0')).click()
  const picture = await again.window.waitForSelector('[data-shown-tab]:has([data-fits="false"]) > canvas')
  const opacity = await picture?.evaluate(async (element) => {
    await Promise.all(element.getAnimations().map(({ finished }) => finished))
    return getComputedStyle(element).opacity
  })
  assert.equal(opacity, '1')
})
