import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deflateSync } from 'node:zlib'
import { type Browser, openBrowser } from '../host/browser.ts'
import { makePngChunk } from '../protocol/pictures/png_chunks.ts'
import { buildTestWindow } from '../tests/build_test_window.ts'
import { type Bench, removeFolder, serveHtml } from './bench.ts'
import { storeTabs } from './tabs.ts'

const phone = { width: 430, height: 930 }
const desktop = { width: 1280, height: 800 }

export const overviewBenches: Bench[] = [
  {
    name: 'frames while 200 cards with pictures are scrolled, on a phone',
    unit: 'a second',
    aim: '60',
    run: () => withCards(phone, scrolledFrames),
  },
  {
    name: 'frames while 200 cards with pictures are scrolled, on a desktop',
    unit: 'a second',
    aim: '60',
    run: () => withCards(desktop, scrolledFrames),
  },
  {
    name: 'decoded pictures after 200 cards were scrolled past, on a desktop',
    unit: 'MB',
    aim: 'under 64',
    run: () =>
      withCards(desktop, async (browser) => {
        await scrolledFrames(browser)
        return [await decodedMegabytes(browser)]
      }),
  },
  {
    name: 'frames while assistants work in 30 tabs whose cards glow, on a desktop',
    unit: 'a second',
    aim: '60',
    run: async () => {
      const folder = await buildTestWindow('tests/agent_window.ts')
      const figures = await withCards(desktop, glowingFrames, { count: 30, folder })
      removeFolder(folder)
      return figures
    },
  },
]

async function withCards(
  size: typeof phone,
  measure: (browser: Browser) => Promise<number[]>,
  { count = 200, folder }: { readonly count?: number; readonly folder?: string } = {},
): Promise<number[]> {
  const { url, close } = await serveHtml('<title>Page</title>')
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  await storeTabs(profile, count, url, { windowCount: 1, image: pictureOf(size) })
  const browser = await openBrowser({ headless: true, urls: [], profile, size }, folder)
  if (!browser) throw new Error('the profile is in use')
  const { window } = browser
  await window.waitForSelector('[data-startup="ready"]')
  await window.click('[data-testid="browser-bottom-bar-menu-trigger"], [data-testid="browser-desktop-menu"]')
  await window.locator('[data-testid="all_tab_list"]').click()
  await window.waitForSelector('[data-testid="workspace-scene-overview"][aria-busy="false"]')
  await new Promise((resolve) => setTimeout(resolve, 3000))
  const figures = await measure(browser)
  await browser.close()
  close()
  removeFolder(profile)
  return figures
}

/** As large as one of a page full of text. */
export function pictureOf({ width, height }: typeof phone): Uint8Array<ArrayBuffer> {
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  head.set([8, 2], 8)
  const lines = Buffer.alloc((width * 3 + 1) * height, 255)
  for (let row = 0; row < height; row++) {
    lines[row * (width * 3 + 1)] = 0
    if (row % 20 < 12)
      for (let at = 90; at < width * 2; at++) lines[row * (width * 3 + 1) + at] = (at * row * 7919) % 251
  }
  const chunks = [
    makePngChunk('IHDR', head),
    makePngChunk('IDAT', deflateSync(lines)),
    makePngChunk('IEND', new Uint8Array()),
  ]
  return new Uint8Array(Buffer.concat([Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]), ...chunks]))
}

async function glowingFrames({ window }: Browser): Promise<number[]> {
  return (await window.evaluate(`(async () => {
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    for (let id = 1; id <= 30; id++) await testAgents.claim(String(id), 'acting', 'Reading the page')
    while (document.querySelectorAll('[data-testid^="agent-tab-claim-glow-"]').length < 12) await nextFrame()
    const figures = []
    for (let run = 0; run < 5; run++) {
      const began = await nextFrame()
      let last = began
      let frames = 0
      for (; last - began < 1000; frames++) last = await nextFrame()
      figures.push((frames * 1000) / (last - began))
    }
    return figures
  })()`)) as number[]
}

/** Up from the last card and down again, as fast as after a strong flick. */
async function scrolledFrames({ window }: Browser): Promise<number[]> {
  return (await window.evaluate(`(async () => {
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    const grid = document.querySelector('[data-testid^="browser-tab-grid-scroll"]')
    const figures = []
    for (const direction of [-1, 1, -1, 1]) {
      const began = await nextFrame()
      let last = began
      for (let frame = 0; frame < 120; frame++) {
        grid.scrollTop += direction * 80
        last = await nextFrame()
      }
      figures.push(120_000 / (last - began))
      await new Promise((resolve) => setTimeout(resolve, 1500))
    }
    return figures
  })()`)) as number[]
}

/** In the document or kept for later. */
async function decodedMegabytes({ window }: Browser): Promise<number> {
  const session = await window.createCDPSession()
  const { result } = await session.send('Runtime.evaluate', { expression: 'HTMLCanvasElement.prototype' })
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId: result.objectId ?? '' })
  const { result: bytes } = await session.send('Runtime.callFunctionOn', {
    objectId: objects.objectId ?? '',
    functionDeclaration:
      'function () { return this.reduce((bytes, { width, height }) => bytes + width * height * 4, 0) }',
  })
  return Number(bytes.value) / 2 ** 20
}
