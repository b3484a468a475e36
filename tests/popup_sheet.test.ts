import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { openGallerySection } from './gallery_page.ts'
import { drawn } from './test_browser.ts'

/** A sheet with a list longer than itself, at rest. */
async function openList(context: TestContext) {
  const page = await openGallerySection(context, 'overlays')
  await page.click('[data-testid="open-list"]')
  await page.waitForSelector('[role="dialog"]')
  const restingTop = await topAtRest(page)
  return {
    page,
    restingTop,
    /** Where the sheet is while the finger still holds it, and how far its list has scrolled. */
    async drag(distance: number, from: 'list' | 'handle' = 'list') {
      const start = from === 'list' ? 500 : (await topOf(page)) + 12
      const touch = await page.touchscreen.touchStart(500, start)
      for (let step = 1; step <= 10; step++) await touch.move(500, start + (distance * step) / 10)
      // The engine scrolls by itself and tells the page later: what is under the finger has to come to rest.
      let scrolled = -1
      for (let still = 0; still < 5; ) {
        await drawn(page)
        const now = await page.$eval('[data-scrolls]', (list) => list.scrollTop)
        still = now === scrolled ? still + 1 : 0
        scrolled = now
      }
      return { touch, moved: (await topOf(page)) - restingTop, scrolled }
    },
  }
}

function topOf(page: Page): Promise<number> {
  return page.$eval('[role="dialog"]', (card) => card.getBoundingClientRect().top)
}

/** Waits until the sheet moves no more. */
function topAtRest(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const top = () => document.querySelector('[role="dialog"]')?.getBoundingClientRect().top ?? 0
    for (let still = 0, last = -1; still < 10; still = top() === last ? still + 1 : 0) {
      last = top()
      await new Promise(requestAnimationFrame)
    }
    return top()
  })
}

test('a finger scrolls where there is more to see, and moves the sheet where there is not', async (context) => {
  const { page, restingTop, drag } = await openList(context)
  const down = await drag(80)
  await down.touch.end()
  assert.ok(down.moved > 40 && down.scrolled === 0)
  assert.equal(await topAtRest(page), restingTop)

  const up = await drag(-80)
  await up.touch.end()
  assert.ok(up.moved === 0 && up.scrolled > 40)
})

test('a sheet caught on its way out stays', async (context) => {
  const { page, restingTop, drag } = await openList(context)
  const away = await drag(350)
  // Time stands still, so that no machine is too slow to catch it.
  await page.evaluate(() => {
    const { requestAnimationFrame } = window
    const waiting: FrameRequestCallback[] = []
    window.requestAnimationFrame = (callback) => waiting.push(callback)
    Object.assign(window, {
      goOn() {
        window.requestAnimationFrame = requestAnimationFrame
        for (const callback of waiting) requestAnimationFrame(callback)
      },
    })
  })
  await away.touch.end()
  const back = await drag(-250, 'handle')
  await back.touch.end()
  await page.evaluate('goOn()')
  assert.equal(await topAtRest(page), restingTop)
})

test('a drag that begins on a row moves the sheet and does not press the row', async (context) => {
  const { page } = await openList(context)
  await page.mouse.move(500, 500)
  await page.mouse.down()
  await page.mouse.move(500, 515, { steps: 5 })
  await page.mouse.up()
  await topAtRest(page)
  await page.mouse.click(500, 500)
  const toasts = await page.waitForSelector('[role="status"] > div')
  assert.equal(await toasts?.evaluate((toast) => toast.parentElement?.childElementCount), 1)
})
