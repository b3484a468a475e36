import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const playingPage = `<input autofocus><canvas></canvas><video muted autoplay></video><script>
  const context = document.querySelector('canvas').getContext('2d')
  setInterval(() => context.fillRect(Math.random() * 90, 0, 9, 9), 20)
  const video = document.querySelector('video')
  video.srcObject = context.canvas.captureStream()
  video.onpause = () => { document.body.dataset.stopped = '' }
</script>`

/** What lies over the page, from the lowest to the top, and what has the focus. */
function overlays(window: Page) {
  return window.evaluate(() => ({
    open: [...document.querySelectorAll('[role="dialog"], [role="alertdialog"]')].map(({ role }) => role),
    focus: document.activeElement?.getAttribute('data-testid') ?? document.activeElement?.localName,
  }))
}

async function openPlayingPage(t: TestContext) {
  const site = await startTestSite(t, { '/': playingPage })
  const pages = await openPageWindow('tests/overlay_window.tsx')
  const view = await pages.open()
  await view.load(site.url('/'))
  return { window: pages.browser.window, page: await view.web(site.url('/')) }
}

test('each Back closes only the top overlay, and at last the page, which never stopped, has the focus', async (t) => {
  const { window, page } = await openPlayingPage(t)
  await page.click('input')

  await window.evaluate('testOverlays.openSheet()')
  const ask = await window.waitForSelector('[data-testid="ask"]')
  const hasKeyboard = () => page.evaluate(() => document.hasFocus())
  await eventually(hasKeyboard, false)
  // The engine may bring it to the page late, though nobody can press that any more.
  const brought = page.evaluate(
    () => new Promise((resolve) => addEventListener('focus', () => resolve(true), { once: true })),
  )
  await page.click('input')
  await brought
  await eventually(hasKeyboard, false)
  await ask?.press('Enter')
  await window.waitForSelector('[role="alertdialog"]')

  await window.keyboard.press('Escape')
  await window.waitForSelector('[role="alertdialog"]', { hidden: true })
  await eventually(() => overlays(window), { open: ['dialog'], focus: 'ask' })
  await window.mouse.click(500, 100, { button: 'back' })
  await window.waitForSelector('[role="dialog"]', { hidden: true })
  await eventually(() => overlays(window), { open: [], focus: 'controlledframe' })
  await eventually(hasKeyboard, true)
  await page.keyboard.type('goes on')
  const lookAtPage = () =>
    page.evaluate(() => ({
      typed: document.querySelector('input')?.value,
      hasStopped: 'stopped' in document.body.dataset,
      hasPlayed: (document.querySelector('video')?.currentTime ?? 0) > 0,
    }))
  await eventually(lookAtPage, { typed: 'goes on', hasStopped: false, hasPlayed: true })
})

test('over a live page, finger, mouse, right click and key choose from a menu that is seen whole', async (t) => {
  const { window } = await openPlayingPage(t)
  const menu = '[role="menu"]'
  const centreOf = async (key: string) => {
    const box = await (await window.waitForSelector(`[data-testid="${key}"]`))?.boundingBox()
    if (!box) throw new Error(`${key} is not on the screen`)
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  }
  const gone = () => window.waitForSelector(menu, { hidden: true })
  const row = await centreOf('bookmark')

  const touch = await window.touchscreen.touchStart(row.x, row.y)
  const copy = await centreOf('copy')
  await touch.move(copy.x, copy.y)
  await touch.end()
  await gone()

  await window.mouse.move(row.x, row.y)
  await window.mouse.down()
  const open = await centreOf('open')
  await window.mouse.move(open.x, open.y, { steps: 5 })
  await window.mouse.up()
  await gone()

  await window.mouse.click(row.x, row.y, { button: 'right' })
  const entry = await centreOf('delete')
  const isInside = () =>
    window.$eval(menu, (element) => {
      const { left, top, right, bottom } = element.getBoundingClientRect()
      return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
    })
  await eventually(isInside, true)
  await window.mouse.click(entry.x, entry.y)
  await gone()

  await window.focus('[data-testid="bookmark"]')
  await window.keyboard.press('ContextMenu')
  await window.waitForSelector(`${menu} :focus`)
  await window.keyboard.press('ArrowDown')
  await window.keyboard.press('Enter')
  await gone()
  const chosen = () => window.$eval('[data-testid="bookmark"]', (element) => element.textContent)
  await eventually(chosen, 'Bookmark copy open delete copy')
})

test('each of several notices can be read, and what must come soon is drawn before anything else runs', async () => {
  const { browser } = await openPageWindow('tests/overlay_window.tsx')
  const gaps = () =>
    browser.window.$$eval('[role="status"] > * > *', (notices) => {
      const places = notices.map((notice) => notice.getBoundingClientRect())
      return places.slice(1).map(({ top }, at) => Math.round(top - (places[at]?.bottom ?? 0)))
    })
  await browser.window.evaluate('testOverlays.showToasts()')
  await eventually(gaps, [8, 8])
  assert.equal(await browser.window.evaluate('testOverlays.isNoticeDrawnSoon()'), true)
})
