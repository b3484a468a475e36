import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

const boxOf = (page: Page, key: string) =>
  page.$eval(`[data-testid="${key}"]`, (element) => element.getBoundingClientRect().toJSON())

/** Drags from one share of the bar's width to another, slowly at the end. */
async function dragOnBar(page: Page, key: string, from: number, to: number): Promise<void> {
  const { left, top, width, height } = await boxOf(page, key)
  const y = top + height / 2
  await page.mouse.move(left + width * from, y)
  await page.mouse.down()
  await page.mouse.move(left + width * to, y, { steps: 20 })
  await new Promise((resolve) => setTimeout(resolve, 120))
  await page.mouse.up()
}

const choices = (page: Page) => page.$eval('[data-testid="bar-choices"]', (output) => output.textContent)

test('the mark of a glass bar can be dragged to another item; the press does not tap', async (context) => {
  const page = await openGallerySection(context, 'bars', { glass: 'liquid' })
  await dragOnBar(page, 'theme-bar', 0.16, 0.84)
  await eventually(() => choices(page), '2')
  await dragOnBar(page, 'theme-bar', 0.84, 0.7)
  assert.equal(await choices(page), '2', 'it came back to the same item')
  await page.click('[data-testid="theme-bar"] [aria-label="Auto"]')
  // A tap on the selected item counts.
  await eventually(() => choices(page), '2 2')
})

test('a drag on a bar moves the pages that belong to it, as a swipe on them would', async (context) => {
  const page = await openGallerySection(context, 'bars')
  const isSelected = (label: string) =>
    page.waitForSelector(`[data-testid="tab-bar"] [aria-label="${label}"][aria-pressed="true"]`)
  await dragOnBar(page, 'tab-bar', 0.84, 0.5)
  await isSelected('Shelf')
  await dragOnBar(page, 'tab-bar', 0.2, 0.54)
  await isSelected('Today')
})

test('the items of a page give way to a finger that scrolls, not to one that moves sideways', async (context) => {
  const page = await openGallerySection(context, 'bars')
  const bar = '[data-testid="nav-page"] nav > *'
  await page.$eval('[data-testid="nav-page"]', (device) => device.scrollIntoView({ block: 'center' }))
  const { left, top, width, height } = await boxOf(page, 'nav-page')
  const drag = async (byX: number, byY: number) => {
    const x = left + width / 2
    const y = top + height / 2
    const touch = await page.touchscreen.touchStart(x, y)
    for (let step = 1; step <= 10; step++) await touch.move(x + (byX * step) / 10, y + (byY * step) / 10)
    await touch.end()
  }
  await drag(-120, -60)
  assert.equal(await page.$eval(bar, (bar) => getComputedStyle(bar).visibility), 'visible')
  await drag(0, -120)
  await page.waitForSelector(bar, { hidden: true })
  await drag(0, 120)
  await page.waitForSelector(bar, { visible: true })
})
