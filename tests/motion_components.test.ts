import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { openGallerySection } from './gallery_page.ts'

const turn = (page: Page, name: string) => page.click(`[data-testid="turn-${name}"]`)

/** The texts of the animated list, those on their way out marked. */
const rowsOf = (page: Page) =>
  page.$$eval('[data-testid="list"] > :nth-child(2) > *', (rows) =>
    rows.map((row) => `${row.hasAttribute('inert') ? '-' : ''}${row.textContent?.[0]}`).join(' '),
  )

test('a list keeps the elements of its rows, and lets go of those that left', async (context) => {
  const page = await openGallerySection(context, 'motion')
  await page.$$eval('[data-testid="list"] > :nth-child(2) > *', (rows) => {
    for (const row of rows) (row as HTMLElement).dataset.from = row.textContent ?? ''
  })
  for (const expected of ['A B X C D', 'D B C A', 'U V W X Y Z']) {
    await turn(page, 'list')
    await page.waitForFunction(
      (rows) =>
        [...document.querySelectorAll('[data-testid="list"] > :nth-child(2) > *')]
          .map((row) => row.textContent?.[0])
          .join(' ') === rows,
      {},
      expected,
    )
    const from = await page.$$eval('[data-from]', (rows) =>
      rows.every((row) => (row as HTMLElement).dataset.from === row.textContent),
    )
    assert.ok(from, 'a row moves with its element')
  }
  await turn(page, 'list')
  await page.waitForFunction(() =>
    document.querySelector('[data-testid="list"]')?.textContent?.includes('No matching courses'),
  )
})

test('with reduced motion every change is there at once', async (context) => {
  const page = await openGallerySection(context, 'motion', { motion: 'reduced' })
  await turn(page, 'list')
  await turn(page, 'list')
  await eventually(() => rowsOf(page), 'D B C A')
  await turn(page, 'list')
  await eventually(() => rowsOf(page), 'U V W X Y Z')
  const sections = () => page.$eval('body', (body) => body.textContent.includes('Second'))
  await turn(page, 'reveals')
  await eventually(sections, false)
  await turn(page, 'reveals')
  await eventually(sections, true)
})

test('a callout leaves by a tap beside it, by Escape and by its button', async (context) => {
  const page = await openGallerySection(context, 'motion')
  const scrim = '[data-testid="feature-guide-callout-scrim"]'
  const isGone = () => page.waitForSelector(scrim, { hidden: true })

  await turn(page, 'callout-below')
  await page.waitForSelector(scrim)
  await page.click(scrim, { offset: { x: 5, y: 5 } })
  await isGone()

  await turn(page, 'callout-below')
  await page.waitForSelector(scrim)
  await page.keyboard.press('Escape')
  await isGone()

  await turn(page, 'callout-below')
  await (await page.waitForSelector('[data-testid="feature-guide-callout-close"]'))?.click()
  await isGone()
})
