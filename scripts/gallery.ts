import { spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { context } from 'esbuild'
import puppeteer, { type Page } from 'puppeteer-core'
import { findChromium } from '../host/chromium.ts'

const project = fileURLToPath(new URL('..', import.meta.url))
const folder = `${project}/.build/gallery`
const html = `<!doctype html>
<html>
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width">
  <title>Gallery</title>
  <link rel="stylesheet" href="main.css">
  <body><div id="root"></div><script type="module" src="main.js"></script></body>
</html>`

const { values: options } = parseArgs({
  options: { pictures: { type: 'string' }, section: { type: 'string' }, port: { type: 'string' } },
})

mkdirSync(folder, { recursive: true })
writeFileSync(join(folder, 'index.html'), html)
// Each load of the page builds anew, so a reload shows the latest sources.
const building = await context({
  absWorkingDir: project,
  entryPoints: { main: 'app/design/gallery/main.tsx' },
  outdir: folder,
  bundle: true,
  format: 'esm',
  target: 'chrome140',
  jsx: 'automatic',
  sourcemap: true,
  define: { 'process.env.NODE_ENV': '"development"' },
  loader: { '.svg': 'file', '.png': 'file', '.woff2': 'file' },
  logLevel: 'warning',
})
const { port } = await building.serve({
  servedir: folder,
  host: '127.0.0.1',
  port: Number(options.port ?? 0),
})
const address = `http://127.0.0.1:${port}/`

if (options.pictures) {
  await takePictures(options.pictures)
  await building.dispose()
} else {
  console.log(`The gallery is at ${address}`)
  openInBrowser()
}

function openInBrowser(): void {
  const openers: Partial<Record<NodeJS.Platform, string>> = { darwin: 'open', win32: 'explorer' }
  // Without a desktop there is no opener; the address above is enough then.
  spawn(openers[process.platform] ?? 'xdg-open', [address], { stdio: 'ignore' }).on('error', () => {})
}

async function takePictures(pictures: string): Promise<void> {
  mkdirSync(pictures, { recursive: true })
  const executablePath = findChromium()
  if (!executablePath) throw new Error('Chromium was not found; `npm start` installs it.')
  const browser = await puppeteer.launch({
    executablePath, // Chromium refuses to start as root otherwise.
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  const page = await browser.newPage()
  const sections = options.section ? [options.section] : await sectionNames(page)
  for (const width of [430, 1280]) {
    await page.setViewport({ width, height: 860 })
    for (const theme of ['light', 'dark']) {
      for (const glass of ['classic', 'liquid']) {
        for (const section of sections) {
          // Languages take turns, so that both are seen without twice the pictures.
          const lang = glass === 'classic' ? 'zh' : 'en'
          await open(page, { theme, glass, lang, section, motion: 'reduced' })
          const name = `${section}-${width}-${theme}-${glass}.png`
          await page.screenshot({ path: join(pictures, name), fullPage: true })
        }
      }
    }
  }
  await browser.close()
  console.log(`${sections.length * 8} pictures in ${pictures}`)
}

async function sectionNames(page: Page): Promise<string[]> {
  await open(page, {})
  const names = await page.$eval('[data-gallery-ready]', (main) => main.getAttribute('data-gallery-ready'))
  return names?.split(' ') ?? []
}

async function open(page: Page, query: Record<string, string>): Promise<void> {
  await page.goto(`${address}?${new URLSearchParams(query)}`)
  await page.waitForSelector('[data-gallery-ready]')
  await page.waitForNetworkIdle({ idleTime: 50 })
}
