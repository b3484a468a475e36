import type { TestContext } from 'node:test'
import puppeteer, { type Page } from 'puppeteer-core'
import { findChromium } from '../host/chromium.ts'
import { serveGallery } from '../scripts/gallery_server.ts'

/**
 * One section of the gallery in a plain page, for what a person does with single components. Query parameters:
 * `theme`, `glass`, `lang`, `motion`.
 */
export async function openGallerySection(
  test: TestContext,
  section: string,
  query: Record<string, string> = {},
): Promise<Page> {
  const gallery = await serveGallery()
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const browser = await puppeteer.launch({ executablePath: findChromium() ?? '', args })
  test.after(async () => {
    await browser.close()
    await gallery.close()
  })
  const page = await browser.newPage()
  await page.setViewport({ width: 1000, height: 900, hasTouch: true })
  await page.goto(`${gallery.address}?${new URLSearchParams({ section, lang: 'en', ...query })}`)
  await page.waitForSelector('[data-gallery-ready]')
  return page
}
