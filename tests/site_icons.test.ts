import assert from 'node:assert/strict'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { test } from 'node:test'
import { deflateSync } from 'node:zlib'
import type { Page } from 'puppeteer-core'
import { makePngChunk } from '../protocol/pictures/png_chunks.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

type Colour = readonly [number, number, number]
const colours = { red: [220, 0, 0], green: [0, 160, 0], blue: [0, 0, 230], gold: [210, 160, 0] } as const

/** A square of one colour. */
function png(size: number, colour: Colour): Buffer {
  const head = Buffer.alloc(13)
  head.writeUInt32BE(size, 0)
  head.writeUInt32BE(size, 4)
  head.set([8, 2], 8)
  const line = Buffer.from([0, ...Array.from({ length: size }, () => colour).flat()])
  const lines = Buffer.concat(Array.from({ length: size }, () => line))
  const chunks = [
    makePngChunk('IHDR', head),
    makePngChunk('IDAT', deflateSync(lines)),
    makePngChunk('IEND', new Uint8Array()),
  ]
  return Buffer.concat([Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]), ...chunks])
}

function ico(pictures: readonly { readonly size: number; readonly colour: Colour }[]): Buffer {
  const files = pictures.map(({ size, colour }) => png(size, colour))
  const head = Buffer.alloc(6 + 16 * files.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(files.length, 4)
  let offset = head.length
  for (const [index, file] of files.entries()) {
    const at = 6 + 16 * index
    const size = pictures[index]?.size ?? 0
    head.set([size, size, 0, 0, 1, 0, 32, 0], at)
    head.writeUInt32LE(file.length, at + 8)
    head.writeUInt32LE(offset, at + 12)
    offset += file.length
  }
  return Buffer.concat([head, ...files])
}

const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><style>path { fill: rgb(${colours.red}) }
  @media (prefers-color-scheme: dark) { path { fill: rgb(${colours.gold}) } }</style><path d="M0 0h9v9H0z"/></svg>`

/** In the order of the tabs behind the start page: the name of the picture's colour, or the letter in its place. */
function tabIcons(window: Page): Promise<string[]> {
  return window.$$eval(
    '[data-testid^="tab-"]',
    async (tabs, known) => {
      const nameOf = async (picture: HTMLImageElement) => {
        await picture.decode()
        const canvas = new OffscreenCanvas(1, 1).getContext('2d')
        canvas?.drawImage(picture, 0, 0, 1, 1)
        const [red = 0, green = 0, blue = 0] = canvas?.getImageData(0, 0, 1, 1).data ?? []
        const isNear = (colour: readonly number[]) =>
          Math.hypot(red - (colour[0] ?? 0), green - (colour[1] ?? 0), blue - (colour[2] ?? 0)) < 12
        return Object.entries(known).find(([, colour]) => isNear(colour))?.[0] ?? `${red} ${green} ${blue}`
      }
      return Promise.all(
        tabs.slice(1).map((tab) => {
          const picture = tab.querySelector('img')
          return picture ? nameOf(picture) : (tab.querySelector('span[aria-hidden]')?.textContent ?? '')
        }),
      )
    },
    colours,
  )
}

async function untilIcons(window: Page, wanted: readonly string[]): Promise<void> {
  await eventually(() => tabIcons(window), wanted)
}

const brightness = (window: Page, value: 'light' | 'dark') =>
  window.emulateMediaFeatures([{ name: 'prefers-color-scheme', value }])

test("tabs show their sites' icons in both themes, also after a restart without the sites", async (t) => {
  const asked: string[] = []
  const file = (name: string, type: string, content: Buffer | string) => {
    return (_: IncomingMessage, response: ServerResponse) => {
      asked.push(name)
      response.writeHead(200, { 'content-type': type }).end(content)
    }
  }
  const vector = await startTestSite(t, {
    '/': '<title>Vector</title><link rel="icon" href="/icon"><link rel="manifest" href="/manifest">',
    '/manifest': JSON.stringify({ icons: [{ src: '/large', sizes: '192x192' }] }),
    '/large': file('large', 'image/png', png(192, colours.blue)),
    '/icon': file('svg', 'image/svg+xml', svg),
  })
  const many = await startTestSite(t, {
    '/': '<title>Many</title>',
    '/favicon.ico': file(
      'ico',
      'image/x-icon',
      ico([16, 32, 48].map((size) => ({ size, colour: colours.green }))),
    ),
  })
  const dark = await startTestSite(t, {
    '/': `<title>Dark</title><link rel="icon" href="/light" media="(prefers-color-scheme: light)">
      <link rel="icon" href="/dark" media="(prefers-color-scheme: dark)">`,
    '/light': file('light', 'image/png', png(32, colours.blue)),
    '/dark': file('dark', 'image/png', png(32, colours.gold)),
  })
  const none = await startTestSite(t, { '/': '<title>None</title>' })

  const profile = newProfile()
  const urls = [vector.url('/'), many.url('/'), dark.url('/'), none.url('/')]
  const first = await openTestBrowser(t, { profile, urls })
  await brightness(first.window, 'light')
  const light = ['red', 'green', 'blue', 'N']
  await untilIcons(first.window, light)
  await brightness(first.window, 'dark')
  await untilIcons(first.window, ['gold', 'green', 'gold', 'N'])
  await eventually(() => asked.toSorted(), ['dark', 'ico', 'large', 'light', 'svg'])
  await first.close()
  for (const site of [vector, many, dark, none]) site.close()

  const { window } = await openTestBrowser(t, { profile })
  await brightness(window, 'light')
  await untilIcons(window, light)
})

test('a private tab has its icon, and no file of the profile names where it has been', async (t) => {
  const site = await startTestSite(t, {
    '/hidden-page': `<title>Hidden</title><link rel="icon" href="/hidden-icon">
      <meta property="og:image" content="/hidden-cover">`,
    '/hidden-icon': (_, response) => response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(svg),
  })
  const profile = newProfile()
  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  const press = async (...keys: readonly string[]) => {
    for (const key of keys) await window.locator(`[data-testid="${key}"]:not([inert] *)`).click()
  }
  await brightness(window, 'light')
  await pressKey(window, 'Control+Shift+n')
  await window.waitForSelector('[aria-label="Private Browsing"]')
  await pressKey(window, 'Control+t')
  await window.waitForFunction(() => document.hasFocus() && document.activeElement?.matches('input'))
  await window.keyboard.type(site.url('/hidden-page'))
  await window.keyboard.press('Enter')
  // Its window is dark in every theme.
  await untilIcons(window, ['gold'])

  await press('browser-page-menu-button', 'browser-page-secondary-menu-action')
  await press('browser-page-website-settings-action', 'browser-website-settings-camera-trigger')
  await press('browser-website-settings-camera-block', 'browser-website-settings-close')
  await pressKey(window, 'Control+h')
  await window.waitForSelector('[data-testid="browser-history-scroll"]')
  await browser.close()

  const names = ['hidden-page', 'hidden-icon', `127.0.0.1:${site.port}`]
  assert.deepEqual(filesNaming(profile, names), [])
})
