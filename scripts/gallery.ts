import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import puppeteer, { type Page } from 'puppeteer-core'
import { findChromium } from '../host/find_chromium.ts'
import { serveGallery } from './gallery_server.ts'
import { takePanelPictures } from './panel_pictures.ts'

const { values: options } = parseArgs({
  options: { pictures: { type: 'string' }, section: { type: 'string' }, port: { type: 'string' } },
})
const gallery = await serveGallery(Number(options.port ?? 0))

if (options.pictures) {
  await takePictures(options.pictures)
  await gallery.close()
} else {
  console.log(`The gallery is at ${gallery.address}`)
  openInBrowser()
}

function openInBrowser(): void {
  const openers: Partial<Record<NodeJS.Platform, string>> = { darwin: 'open', win32: 'explorer' }
  // Without a desktop there is no opener; the address above is enough then.
  spawn(openers[process.platform] ?? 'xdg-open', [gallery.address], { stdio: 'ignore' }).on('error', () => {})
}

async function takePictures(folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true })
  const panelCount = [undefined, 'panels'].includes(options.section) ? await takePanelPictures(folder) : 0
  const count = options.section === 'panels' ? 0 : await takeComponentPictures(folder)
  console.log(`${panelCount + count} pictures in ${folder}`)
}

async function takeComponentPictures(folder: string): Promise<number> {
  const executablePath = findChromium()
  if (!executablePath) throw new Error('Chromium was not found; `npm start` installs it.')
  // Chromium refuses to start as root otherwise.
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const browser = await puppeteer.launch({ executablePath, args })
  const sections = options.section ? [options.section] : await sectionNames(await browser.newPage())
  let count = 0
  const take = async (page: Page, name: string, fullPage: boolean) => {
    count++
    await page.screenshot({ path: join(folder, `${name}.png`), fullPage })
  }
  for (const width of [430, 1280]) {
    for (const theme of ['light', 'dark']) {
      for (const glass of ['classic', 'liquid']) {
        // Languages take turns, so that both are seen without twice the pictures.
        const lang = (glass === 'classic') === (theme === 'light') ? 'zh' : 'en'
        for (const section of sections) {
          // The fonts of a page that was left never count as loaded.
          const page = await browser.newPage()
          await page.setViewport({ width, height: 860 })
          await open(page, { theme, glass, lang, section, motion: 'reduced' })
          const look = `${width}-${theme}-${glass}`
          await take(page, `${section}-${look}`, true)
          for (const opener of await openersOf(page)) {
            const button = `[data-testid="${opener}"]`
            await page.$eval(button, (element) => element.scrollIntoView({ block: 'center' }))
            await page.click(button)
            await page.waitForNetworkIdle({ idleTime: 50 })
            await take(page, `${section}-${opener}-${look}`, false)
            await page.keyboard.press('Escape')
          }
          await page.close()
        }
      }
    }
  }
  await browser.close()
  return count
}

async function openersOf(page: Page): Promise<string[]> {
  const openers = await page.$eval('section', (section) => section.dataset.openers)
  return openers?.split(' ') ?? []
}

async function sectionNames(page: Page): Promise<string[]> {
  await open(page, {})
  const names = await page.$eval('[data-gallery-ready]', (main) => main.getAttribute('data-gallery-ready'))
  return names?.split(' ') ?? []
}

async function open(page: Page, query: Record<string, string>): Promise<void> {
  await page.goto(`${gallery.address}?${new URLSearchParams(query)}`)
  await page.waitForSelector('[data-gallery-ready]')
  await page.waitForNetworkIdle({ idleTime: 50 })
}
