import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { CDPSession, Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import { playingPage, playsOn } from './playing_page.ts'
import { drawn, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

type Point = readonly [x: number, y: number]

/** The browser's window with a finger and a mouse. */
class Scene {
  readonly browser: Browser
  readonly #input: CDPSession

  constructor(browser: Browser, input: CDPSession) {
    this.browser = browser
    this.#input = input
  }

  static async open(
    t: TestContext,
    urls: readonly string[],
    size = { width: 430, height: 930 },
  ): Promise<Scene> {
    const browser = await openTestBrowser(t, { urls, size, movesAsForPeople: true })
    for (const url of urls) await browser.chromium.waitForTarget((target) => target.url() === url)
    const scene = new Scene(browser, await browser.window.createCDPSession())
    await scene.rests('fullscreen')
    return scene
  }

  get window(): Page {
    return this.browser.window
  }

  async page(url: string): Promise<Page> {
    const target = await this.browser.chromium.waitForTarget((candidate) => candidate.url() === url)
    return target.asPage()
  }

  async rests(destination: 'overview' | 'fullscreen'): Promise<void> {
    await this.window.waitForSelector(`[data-testid="workspace-scene-${destination}"][aria-busy="false"]`)
  }

  /** The title of the tab in front. */
  async inFront(url: string): Promise<void> {
    await this.rests('fullscreen')
    const { host, pathname } = new URL(url)
    await this.window.waitForFunction(
      (address) =>
        document
          .querySelector<HTMLInputElement>('[data-testid="browser-address-bar-editable"]')
          ?.value.includes(address),
      {},
      host + pathname,
    )
  }

  async hasKeyboardInPage(): Promise<void> {
    await this.window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  }

  async handle(): Promise<Point> {
    const field = await this.window.waitForSelector('[data-moves-tabs]')
    const { x = 0, y = 0, width = 0, height = 0 } = (await field?.boundingBox()) ?? {}
    // It may still be growing or shrinking after a press; whole pixels make a way exactly as long as it says.
    return [Math.round(x + width / 2), Math.round(y + height / 2)]
  }

  async touch(
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    ...points: readonly Point[]
  ): Promise<void> {
    const touchPoints = points.map(([x, y], id) => ({ x, y, id }))
    // Without its own time, a finger that rests on a busy machine still seems to move.
    const timestamp = Date.now() / 1000
    await this.#input.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
  }

  /** A finger that goes this far, and stands still before it lets go. */
  async drag(from: Point, by: Point): Promise<void> {
    await this.#move(from, by)
    await new Promise((resolve) => setTimeout(resolve, 120))
    await this.touch('touchEnd')
  }

  async flick(from: Point, by: Point): Promise<void> {
    await this.#move(from, by)
    await this.touch('touchEnd')
  }

  async #move([x, y]: Point, [byX, byY]: Point): Promise<void> {
    const distance = Math.hypot(byX, byY)
    const steps = Math.min(8, Math.ceil(distance / 8))
    const moveTo = (step: number) =>
      this.touch('touchMove', [x + (byX * step) / steps, y + (byY * step) / steps])
    // Sent at once until it has clearly left its place: a finger that rests there while the machine is busy presses long,
    // which opens a menu.
    const leaving = Math.min(steps, Math.ceil((20 * steps) / distance))
    const atOnce = [this.touch('touchStart', [x, y])]
    for (let step = 1; step <= leaving; step++) atOnce.push(moveTo(step))
    await Promise.all(atOnce)
    for (let step = leaving + 1; step <= steps; step++) await moveTo(step)
  }

  async lift(): Promise<void> {
    await this.drag(await this.handle(), [0, -200])
    await this.rests('overview')
  }
}

test('a page goes into the overview and back, also caught on its way, and notices nothing', async (t) => {
  const playing = playingPage()
  const site = await startTestSite(t, { '/': playing.answer })
  const url = site.url('/')
  const scene = await Scene.open(t, [url])
  const page = await scene.page(url)
  await page.waitForFunction('document.querySelector("video").currentTime > 0')
  await page.type('input', 'half a sen')

  for (let round = 0; round < 5; round++) {
    await scene.lift()
    await scene.window.click('[data-testid^="browser-tab-card-"] button[aria-current="true"]')
    await scene.rests('fullscreen')
  }
  for (let round = 0; round < 3; round++) {
    // Let go, it flies into its card; a tap turns it round, wherever it is by now.
    await scene.drag(await scene.handle(), [0, -200])
    const card = await scene.window.evaluate(() => {
      const frames = [...document.querySelectorAll('[data-testid="page-layer"] > div')]
      const inFront = '[data-testid^="browser-tab-card-"] [aria-current="true"]'
      const seen = frames.find((frame) => frame.checkVisibility()) ?? document.querySelector(inFront)
      const { left = 0, top = 0, width = 0, height = 0 } = seen?.getBoundingClientRect() ?? {}
      return [left + width / 2, top + height / 2] as const
    })
    await scene.touch('touchStart', card)
    await scene.touch('touchEnd')
    await scene.rests('fullscreen')
  }
  // The window gets another layout while the page flies.
  await scene.drag(await scene.handle(), [0, -200])
  await scene.window.setViewport({ width: 1280, height: 800 })
  await scene.rests('overview')
  await scene.window.keyboard.press('Escape')
  await scene.rests('fullscreen')
  await scene.window.waitForSelector('[data-testid="browser-desktop-toolbar"]')

  await playsOn(page)
  // The keyboard is in the page again, behind what was typed.
  await scene.hasKeyboardInPage()
  await page.keyboard.type('tence')
  assert.deepEqual([await page.$eval('input', (input) => input.value), playing.loads], ['half a sentence', 1])
})

test('a tap counts right after a card was thrown away', async (t) => {
  const site = await startTestSite(t, {
    '/a': '<title>Page a</title>',
    '/b': '<title>Page b</title>',
    '/c': '<title>Page c</title>',
  })
  const scene = await Scene.open(t, ['/a', '/b', '/c'].map(site.url))
  const middleOf = (title: string) =>
    scene.window.$eval(`[data-testid="browser-tab-grid"] [aria-label="${title}"]`, (card) => {
      const { left, top, width, height } = card.getBoundingClientRect()
      return [left + width / 2, top + height / 2] as const
    })
  await scene.lift()
  const a = await middleOf('Page a')
  await scene.flick(await middleOf('Page b'), [-120, 0])
  await scene.touch('touchStart', a)
  await scene.touch('touchEnd')
  await scene.inFront(site.url('/a'))
})

test('the address moves the tabs, with a finger and with a mouse that lets go over the page', async (t) => {
  const site = await startTestSite(t, { '/a': 'a', '/b': 'b', '/c': 'c' })
  const [a, b, c] = ['/a', '/b', '/c'].map(site.url) as [string, string, string]
  const scene = await Scene.open(t, [a, b, c])
  await scene.inFront(c)
  await scene.drag(await scene.handle(), [63, 0])
  await scene.inFront(c)
  await scene.drag(await scene.handle(), [64, 0])
  await scene.inFront(b)
  // In one go to the next but one, which is not there: only one follows.
  await scene.drag(await scene.handle(), [-64, 0])
  await scene.inFront(c)

  const { mouse } = scene.window
  const [x, y] = await scene.handle()
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + 80, y - 40, { steps: 8 })
  await mouse.up()
  await scene.inFront(b)
  // What was a drag has not entered the field.
  await scene.hasKeyboardInPage()
  // A second finger on the way changes nothing.
  await scene.touch('touchStart', [x, y])
  await scene.touch('touchMove', [x + 40, y])
  await scene.touch('touchStart', [x + 40, y], [x, y - 400])
  await scene.touch('touchMove', [x + 80, y], [x, y - 400])
  await scene.touch('touchEnd')
  await scene.inFront(a)
  // A finger that only rolls a little enters the field.
  await scene.drag(await scene.handle(), [9, -9])
  await scene.window.waitForSelector('[data-testid="browser-address-bar-editable"]:focus')
})

test('the bar gives way to a page that is read; its last link and what stands at its edge stay in reach', async (t) => {
  const sections = Array.from(
    { length: 9 },
    (_, index) => `<section style="height:100vh"><h1 id="s${index}">${index}</h1></section>`,
  )
  const site = await startTestSite(t, {
    '/': `<!doctype html><meta name="viewport" content="width=device-width"><body style="margin:0">
      ${sections.join('')}<a id="last" href="#last" style="margin-left:200px">last</a>
      <footer style="position:fixed;bottom:0"><a id="fixed" href="#fixed">fixed</a></footer>`,
  })
  const scene = await Scene.open(t, [site.url('/')])
  const page = await scene.page(site.url('/'))
  await drawn(page)
  const height = () => page.evaluate(() => innerHeight)
  const whole = await height()
  await page.evaluate(() => document.getElementById('s5')?.scrollIntoView({ block: 'center' }))
  const before = await page.$eval('#s5', (fifth) => fifth.getBoundingClientRect().top)
  await scene.drag([200, 700], [0, -150])
  await page.waitForFunction((less) => innerHeight > less, {}, whole)
  // It follows the finger, though the sections above have grown by 200 pixels. A busy machine may lose some of the way.
  await page.waitForFunction(
    (from) => {
      const moved = from - (document.getElementById('s5')?.getBoundingClientRect().top ?? 0)
      return moved > 0 && moved < 200
    },
    {},
    before,
  )
  await scene.drag([200, 300], [0, 270])
  await page.waitForFunction((same) => innerHeight === same, {}, whole)

  await page.evaluate(() => scrollTo(0, document.body.scrollHeight))
  const press = async (id: string) => {
    const [x, y] = await page.$eval(`#${id}`, (link) => {
      const { left, top, width, height } = link.getBoundingClientRect()
      return [left + width / 2, top + height / 2] as const
    })
    await scene.touch('touchStart', [x, y])
    await scene.touch('touchEnd')
    await page.waitForFunction((hash) => location.hash === hash, {}, `#${id}`)
  }
  await press('fixed')
  await press('last')
})
