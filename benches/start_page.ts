import type { Page } from 'puppeteer-core'
import { pressKey } from '../tests/person_keys.ts'
import { type Bench, repeat } from './bench.ts'
import { whenKeyed, withPlaces } from './many_places.ts'

export const startPageBenches: Bench[] = [
  {
    name: 'a new tab with its start page, beside 10,000 bookmarks',
    unit: 'ms',
    aim: 'under 200',
    run: () => withPlaces({ visits: 100_000, bookmarks: 10_000 }, newTabTimes),
  },
  {
    name: 'frames while a favourite moves among 200',
    unit: 'a second',
    aim: '60',
    run: () => withPlaces({ visits: 0, bookmarks: 200 }, framesOfMovedTile),
  },
]

async function newTabTimes(window: Page): Promise<number[]> {
  await window.evaluate(`
    globalThis.tabInFront = () => document.querySelector('[data-testid^="tab-"][data-active="true"]')
    globalThis.isTileShown = () => [...document.querySelectorAll('[data-node]')].some(
      (tile) => !tile.closest('[inert]') && tile.checkVisibility() && tile.querySelector('img, [aria-hidden]'),
    )
  `)
  const times = await repeat(6, async () => {
    await window.evaluate('globalThis.lastTab = tabInFront()')
    const time = await whenKeyed(window, 'Control+t', 'tabInFront() !== lastTab && isTileShown()')
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return time
  })
  // The first time, what it needs is built.
  return times.slice(1)
}

async function framesOfMovedTile(window: Page): Promise<number[]> {
  await window.locator('[data-testid="home-favorites-toggle"]').click()
  const tile = await window.waitForSelector('[data-node]')
  const { x = 0, y = 0 } = (await tile?.boundingBox()) ?? {}
  await window.mouse.move(x + 32, y + 32)
  await window.mouse.down()
  const figures = await repeat(4, async () => {
    const counting = window.evaluate(`new Promise((resolve) => {
      let frames = 0
      const count = (began) => (now) =>
        now - began < 2000 ? requestAnimationFrame(count(began), ++frames) : resolve((frames * 1000) / (now - began))
      requestAnimationFrame((now) => requestAnimationFrame(count(now)))
    })`)
    for (const began = Date.now(); Date.now() - began < 2000; ) {
      const way = (Date.now() - began) / 400
      await window.mouse.move(x + 350 + 300 * Math.sin(way), y + 90 + 60 * Math.cos(way * 0.7))
      await new Promise((resolve) => setTimeout(resolve, 12))
    }
    return Number(await counting)
  })
  await window.mouse.up()
  await pressKey(window, 'Escape')
  return figures.slice(1)
}
