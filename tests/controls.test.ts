import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

const textOf = (page: Page, key: string) =>
  page.$eval(`[data-testid="${key}"]`, (element) => element.textContent)

const waitForText = (page: Page, key: string, text: string) =>
  page.waitForFunction(
    (key, text) => document.querySelector(`[data-testid="${key}"]`)?.textContent === text,
    {},
    key,
    text,
  )

/** Waits until the pages lie still, on a whole one. */
const restingPage = (page: Page) =>
  page.$eval('[data-testid="pager"]', async (pager) => {
    for (let still = 0, last = -1; still < 10; still = pager.scrollLeft === last ? still + 1 : 0) {
      last = pager.scrollLeft
      await new Promise(requestAnimationFrame)
    }
    return pager.scrollLeft / pager.clientWidth
  })

async function swipePages(page: Page, distance: number): Promise<void> {
  const pager = await page.$eval('[data-testid="pager"]', (pager) => pager.getBoundingClientRect().toJSON())
  const x = pager.left + pager.width / 2
  const y = pager.top + pager.height / 2
  const touch = await page.touchscreen.touchStart(x, y)
  for (let step = 1; step <= 10; step++) await touch.move(x + (distance * step) / 10, y)
  await touch.end()
}

test('a pager reports the page asked for and those reached by a swipe, not those passed', async (context) => {
  const page = await openGallerySection(context, 'controls')
  await page.click('[data-testid="segment-2"]')
  await waitForText(page, 'pages-reported', '2')
  assert.equal(await restingPage(page), 2)
  await swipePages(page, 300)
  await waitForText(page, 'pages-reported', '2 1')
  assert.equal(await restingPage(page), 1)
  await page.waitForSelector('[data-testid="segment-1"][aria-checked="true"]')
})

test('a finger stops pages on their way, and the one that it leaves them on is reported', async (context) => {
  const page = await openGallerySection(context, 'controls')
  await page.$eval('[data-testid="pager"]', (pager) => {
    const box = pager.getBoundingClientRect()
    const touch = new Touch({ identifier: 1, target: pager, clientX: box.left + 9, clientY: box.top + 9 })
    pager.addEventListener('scroll', function stop() {
      if (pager.scrollLeft < pager.clientWidth * 0.8) return
      pager.removeEventListener('scroll', stop)
      const touches = { bubbles: true, changedTouches: [touch] }
      pager.dispatchEvent(new TouchEvent('touchstart', { ...touches, touches: [touch] }))
      pager.dispatchEvent(new TouchEvent('touchend', touches))
    })
  })
  await page.click('[data-testid="segment-2"]')
  await page.waitForFunction(() => document.querySelector('[data-testid="pages-reported"]')?.textContent)
  const rest = await restingPage(page)
  assert.ok(Number.isInteger(rest))
  await eventually(async () => (await textOf(page, 'pages-reported'))?.split(' ').at(-1), String(rest))
})

test('with reduced motion another page is there at once and reported all the same', async (context) => {
  const page = await openGallerySection(context, 'controls', { motion: 'reduced' })
  await page.click('[data-testid="segment-2"]')
  assert.equal(await page.$eval('[data-testid="pager"]', (row) => row.scrollLeft / row.clientWidth), 2)
  await waitForText(page, 'pages-reported', '2')
})

test('clearing a search empties it once and leaves it ready to type', async (context) => {
  const page = await openGallerySection(context, 'controls')
  await page.click('[data-testid="search-clear"]')
  await waitForText(page, 'search-changes', '[""]')
  await page.waitForSelector('[data-testid="search-clear"]', { hidden: true })
  await page.keyboard.type('a')
  await waitForText(page, 'search-changes', '["","a"]')
})

test('the mark of a chip group comes to rest on the chosen chip, wherever that has moved', async (context) => {
  const page = await openGallerySection(context, 'controls')
  const isMarked = (chip: string) =>
    page.waitForFunction(
      (chip) => {
        const rects = [chip, 'chip-mark'].map((key) => {
          const box = document.querySelector(`[data-testid="${key}"]`)?.getBoundingClientRect()
          return box && [box.x, box.y, box.width, box.height].map(Math.round).join()
        })
        return rects[0] === rects[1]
      },
      {},
      chip,
    )
  await isMarked('chip-all')
  await page.click('[data-testid="chip-pictures"]')
  await isMarked('chip-pictures')
  await page.$eval('[data-testid="chip-all"]', (chip) => {
    ;(chip as HTMLElement).style.width = '140px'
  })
  await isMarked('chip-pictures')
})

test('a switch in a row is called what the row says', async (context) => {
  const page = await openGallerySection(context, 'lists')
  const found = await page.$('aria/Block trackers[role="switch"]')
  assert.ok(found)
  await found.press('Space')
  await page.waitForFunction(() => !document.querySelector('[data-testid="block-trackers"][data-selected]'))
})

test('who copies a sentence with a formula has its source in its place', async (context) => {
  const page = await openGallerySection(context, 'markdown')
  const formula = '[data-formula="inline"] [data-source]'
  await page.waitForSelector(formula)
  await page.$eval(formula, (source) => getSelection()?.selectAllChildren(source.closest('p') as Element))
  const copied = await page.evaluate(() => {
    const { promise, resolve } = Promise.withResolvers<string | undefined>()
    addEventListener('copy', ({ clipboardData }) => resolve(clipboardData?.getData('text/plain')))
    document.execCommand('copy')
    return promise
  })
  assert.equal(copied, 'It costs $5, and $\\lambda = \\frac{c}{f}$ is a formula.')

  // Its signs can be moved anywhere, but not over the words beside it.
  const overflows = await page.$$eval('[data-formula="inline"] .katex-html > *', (boxes) =>
    boxes.map((box) => getComputedStyle(box).overflowX),
  )
  assert.deepEqual(new Set(overflows), new Set(['clip']))
})
