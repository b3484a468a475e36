import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

const key = (name: string) => `[data-testid="${name}"]`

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
  await eventually(shown, 'dismiss-barrier scrim chrome bar input cancel')

  await page.keyboard.type('x')
  await page.waitForSelector(key(`${prefix}-clear`))
  await eventually(shown, 'chrome empty bar input clear cancel')

  await page.click(key(`${prefix}-clear`))
  await page.waitForSelector(key(`${prefix}-dismiss-barrier`))
  await focusReaches(page, `${prefix}-input`)

  await page.keyboard.press('Escape')
  await focusReaches(page, 'open-search')
  await eventually(shown, 'chrome')
})

test('the title of a page stands right above its content, however wide the page', async (context) => {
  const page = await openGallerySection(context, 'overlays', { motion: 'reduced' })
  await page.click(key('open-page'))
  await page.waitForSelector('h1')
  const starts = () =>
    page.$$eval('h1, [data-testid="open-page-2"]', (elements) =>
      elements.map((element) => {
        const text = document.createRange()
        text.selectNodeContents(element)
        return Math.round(text.getBoundingClientRect().left)
      }),
    )
  for (const [width, start] of [
    [430, 24],
    [599, 24],
    [600, 48],
    [1280, 75],
  ] as const) {
    await page.setViewport({ width, height: 860, hasTouch: true })
    await eventually(starts, [start, start])
  }
})
