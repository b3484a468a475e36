import { after, type TestContext } from 'node:test'
import puppeteer, { type Browser, type Page } from 'puppeteer-core'
import { findChromium } from '../host/chromium.ts'
import { type GalleryServer, serveGallery } from '../scripts/gallery_server.ts'

/** One gallery and one plain browser for all tests of a file. */
let opened: Promise<{ readonly gallery: GalleryServer; readonly browser: Browser }> | undefined

async function open() {
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const browser = await puppeteer.launch({ executablePath: findChromium() ?? '', args })
  return { browser, gallery: await serveGallery() }
}

after(async () => {
  const { gallery, browser } = (await opened) ?? {}
  await browser?.close()
  await gallery?.close()
})

/**
 * One section of the gallery in a plain page, for what a person does with single components. Query parameters:
 * `theme`, `glass`, `lang`, `motion`.
 */
export async function openGallerySection(
  test: TestContext,
  section: string,
  query: Record<string, string> = {},
): Promise<Page> {
  opened ??= open()
  const { gallery, browser } = await opened
  const page = await browser.newPage()
  test.after(() => page.close())
  // A busy machine is no fault of the page.
  page.setDefaultTimeout(120_000)
  await page.setViewport({ width: 1000, height: 900, hasTouch: true })
  const failure = new Promise<never>((_, fail) => page.on('pageerror', fail))
  await page.goto(`${gallery.address}?${new URLSearchParams({ section, lang: 'en', ...query })}`)
  await Promise.race([page.waitForSelector('[data-gallery-ready]'), failure])
  return page
}
