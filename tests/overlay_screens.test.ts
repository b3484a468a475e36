import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { openGallerySection } from './gallery_page.ts'

const key = (name: string) => `[data-testid="${name}"]`

function focusedKey(page: Page): Promise<string | null | undefined> {
  return page.evaluate(() => document.activeElement?.getAttribute('data-testid'))
}

/** Resolves once the element with this key has the focus. */
async function focusReaches(page: Page, name: string): Promise<void> {
  await page.waitForFunction(
    (wanted) => document.activeElement?.getAttribute('data-testid') === wanted,
    {},
    name,
  )
}

test('pages opened inside a panel stay there, and Back leaves them before the panel', async (context) => {
  const page = await openGallerySection(context, 'overlays', { motion: 'reduced' })
  await page.click(key('open-panel'))
  await (await page.waitForSelector(key('open-page-2')))?.click()
  const second = await page.waitForSelector(key('open-page-3'))
  await page.waitForFunction(() => document.activeElement?.textContent === 'Page 2')
  assert.ok(((await second?.boundingBox())?.width ?? 0) < 640)

  await page.keyboard.press('Escape')
  await focusReaches(page, 'open-page-2')
  await page.keyboard.press('Escape')
  await focusReaches(page, 'open-panel')
})

test('a search takes the place of the screen’s top part and gives it back', async (context) => {
  const page = await openGallerySection(context, 'overlays', { motion: 'reduced' })
  const prefix = 'browser-tab-search'
  const shown = () =>
    page.$$eval('[data-testid^="browser-tab-search"]', (parts) =>
      parts.map((part) => part.getAttribute('data-testid')?.replace('browser-tab-search-', '')).join(' '),
    )
  await page.click(key('open-search'))
  await focusReaches(page, `${prefix}-input`)
  assert.equal(await shown(), 'dismiss-barrier scrim chrome bar input cancel')

  await page.keyboard.type('x')
  await page.waitForSelector(key(`${prefix}-clear`))
  assert.equal(await shown(), 'chrome empty bar input clear cancel')

  await page.click(key(`${prefix}-clear`))
  await page.waitForSelector(key(`${prefix}-dismiss-barrier`))
  assert.equal(await focusedKey(page), `${prefix}-input`)

  await page.keyboard.press('Escape')
  await focusReaches(page, 'open-search')
  assert.equal(await shown(), 'chrome')
})

test('the title of a page stands right above its content, however wide the page', async (context) => {
  const page = await openGallerySection(context, 'overlays', { motion: 'reduced' })
  await page.click(key('open-page'))
  await page.waitForSelector('h1')
  const starts = []
  for (const width of [430, 599, 600, 1280]) {
    await page.setViewport({ width, height: 860, hasTouch: true })
    starts.push(
      await page.$$eval('h1, [data-testid="open-page-2"]', (elements) =>
        elements.map((element) => {
          const text = document.createRange()
          text.selectNodeContents(element)
          return Math.round(text.getBoundingClientRect().left)
        }),
      ),
    )
  }
  assert.deepEqual(starts, [
    [24, 24],
    [24, 24],
    [48, 48],
    [75, 75],
  ])
})
