import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'
import { element } from './test_browser.ts'

/** Where the card or the page in its place is drawn, and whether the card itself is seen. */
const seen = (page: Page, name: string) =>
  page.evaluate((key) => {
    const find = (id: string) => document.querySelector(`[data-testid="${id}-${key}"]`)
    const place = (found: Element | null | undefined) => {
      const { width, height } = found?.getBoundingClientRect() ?? { width: 0, height: 0 }
      return `${Math.round(width)}x${Math.round(height)}`
    }
    const card = find('hero-card') as Element
    return {
      card: getComputedStyle(card).visibility === 'visible' ? place(card) : 'hidden',
      page: find('hero-page') ? place(find('hero-page')) : 'none',
    }
  }, name)

async function click(page: Page, key: string): Promise<void> {
  await (await element(page, key))?.click()
}

test('a page opens out of its card, fills the window, and closes back into it', async (t) => {
  const page = await openGallerySection(t, 'routes')
  const before = await seen(page, 'botany')
  await click(page, 'hero-card-botany')
  await eventually(() => seen(page, 'botany'), { card: 'hidden', page: '1000x900' })
  await page.waitForFunction(() => !document.querySelector('[data-flies]'))
  await click(page, 'hero-back')
  await page.waitForFunction(() => !document.querySelector('[data-testid="hero-page-botany"]'))
  await eventually(() => seen(page, 'botany'), before)
  await eventually(() => page.evaluate('document.activeElement.textContent'), 'Botany')
  assert.match(before.card, /^150x110$/)
})

test('a page on its way back can be caught, and closes for good the next time', async (t) => {
  const page = await openGallerySection(t, 'routes')
  const whole = { card: 'hidden', page: '1000x900' }
  await click(page, 'hero-card-astronomy')
  await eventually(() => seen(page, 'astronomy'), whole)
  await page.waitForFunction(() => !document.querySelector('[data-flies]'))
  // Nothing but a frame lies between the two, however slow the machine is.
  const sizeWhenCaught = await page.evaluate(async () => {
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    const shown = document.querySelector('[data-testid="hero-page-astronomy"]') as HTMLElement
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    while (shown.getBoundingClientRect().width > 900) await frame()
    shown.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    return shown.getBoundingClientRect().width
  })
  assert.ok(sizeWhenCaught > 150, `${sizeWhenCaught}`)
  await eventually(() => seen(page, 'astronomy'), whole)
  await page.waitForFunction(() => !document.querySelector('[data-flies]'))
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => !document.querySelector('[data-testid="hero-page-astronomy"]'))
})

test('with reduced motion the page is simply there, and gone', async (t) => {
  const page = await openGallerySection(t, 'routes', { motion: 'reduced' })
  const widths = await page.evaluate(async () => {
    const find = (id: string) => document.querySelector<HTMLElement>(`[data-testid="${id}"]`)
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    const widths = new Set<number>()
    const look = () => {
      const page = find('hero-page-botany')
      if (page) widths.add(page.getBoundingClientRect().width)
      return page !== null
    }
    document.querySelector<HTMLElement>('[data-testid="hero-card-botany"] > *')?.click()
    while (!look()) await frame()
    find('hero-back')?.click()
    while (look()) await frame()
    return [...widths]
  })
  // At its end it is as small as its card, until it has gone.
  const onTheWay = widths.filter((width) => width !== 150)
  assert.deepEqual(onTheWay, [1000])
})
