import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser } from '../host/browser.ts'
import { openBrowser } from '../host/browser.ts'
import { type Bench, removeFolder, serveHtml } from './bench.ts'
import { storeTabs } from './tabs.ts'

const phone = { width: 430, height: 930 }
const desktop = { width: 1280, height: 800 }

export const sceneBenches: Bench[] = [
  {
    name: 'frames while nothing moves over a live page, on a phone',
    unit: 'a second',
    aim: '60',
    run: () => withTabs(phone, (browser) => sample(5, () => framesFor(browser, 'rest'))),
  },
  {
    name: 'frames while a live page flies into its card and back, on a phone',
    unit: 'a second',
    aim: 'as while nothing moves',
    run: () => withTabs(phone, (browser) => sample(5, () => framesFor(browser, 'flight'))),
  },
  {
    name: 'frames while a finger drags a live page, on a phone',
    unit: 'a second',
    aim: 'as while nothing moves',
    run: () => withTabs(phone, (browser) => sample(5, () => framesOfDrag(browser))),
  },
  {
    name: 'frames while a live page flies into its card and back, on a desktop',
    unit: 'a second',
    aim: '60',
    run: () => withTabs(desktop, (browser) => sample(5, () => framesFor(browser, 'flight'))),
  },
  {
    name: 'from the press of a card to its first moved frame',
    unit: 'ms',
    aim: 'under 50',
    run: () => withTabs(phone, (browser) => sample(9, () => firstMovedFrame(browser))),
  },
]

async function sample(count: number, measure: () => Promise<number>): Promise<number[]> {
  const figures: number[] = []
  // What runs for the first time is still being compiled.
  await measure()
  while (figures.length < count) figures.push(await measure())
  return figures
}

/** A page whose every frame is new, in front of 100 other tabs. */
async function withTabs(
  size: typeof phone,
  measure: (browser: Browser) => Promise<number[]>,
): Promise<number[]> {
  const { url, close } =
    await serveHtml(`<title>Live</title><h1 style="animation: 1s infinite alternate move">Live</h1>
    <style>@keyframes move { to { translate: 200px 500px } }</style>${'<p>Some text</p>'.repeat(200)}`)
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  await storeTabs(profile, 100, url)
  const browser = await openBrowser({ headless: true, urls: [`${url}?live`], profile, size })
  if (!browser) throw new Error('the profile is in use')
  await browser.window.waitForSelector('[data-startup="ready"]')
  const target = await browser.chromium.waitForTarget((candidate) => candidate.url() === `${url}?live`)
  await (await target.asPage()).waitForFunction('document.readyState === "complete"')
  await browser.window.evaluate(sceneFigures)
  await browser.window.evaluate('sceneFigures.pause(2000)')
  const figures = await measure(browser)
  await browser.close()
  close()
  removeFolder(profile)
  return figures
}

const framesFor = ({ window }: Browser, what: string) =>
  window.evaluate(`sceneFigures.${what}()`) as Promise<number>

async function firstMovedFrame({ window }: Browser): Promise<number> {
  return (await window.evaluate('sceneFigures.firstMovedFrame()')) as number
}

/** A second of a finger that goes up and down. */
async function framesOfDrag({ window }: Browser): Promise<number> {
  const session = await window.createCDPSession()
  const touch = (type: 'touchStart' | 'touchMove' | 'touchCancel', y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 250, y }] })
  await touch('touchStart', 893)
  await touch('touchMove', 850)
  const counting = window.evaluate('sceneFigures.count(1000)') as Promise<number>
  for (const began = Date.now(); Date.now() - began < 1000; ) {
    await touch('touchMove', 780 + 70 * Math.sin((Date.now() - began) / 150))
    await new Promise((resolve) => setTimeout(resolve, 12))
  }
  const figure = await counting
  await touch('touchCancel')
  await session.detach()
  await window.evaluate('sceneFigures.rests()')
  return figure
}

/** Runs in the window. */
const sceneFigures = `(() => {
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
  const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms))
  const isBusy = () => !!document.querySelector('[aria-busy="true"][data-testid^="workspace-scene"]')
  const count = async (durationMs) => {
    const began = await nextFrame()
    let last = began
    let frames = 0
    for (; last - began < durationMs; frames++) last = await nextFrame()
    return (frames * 1000) / (last - began)
  }
  const rests = async () => {
    while (isBusy()) await nextFrame()
    await pause(600)
  }
  const countFlight = async (start) => {
    start()
    while (!isBusy()) await nextFrame()
    const began = await nextFrame()
    let last = began
    let frames = 0
    for (; isBusy(); frames++) last = await nextFrame()
    await rests()
    return { frames, durationMs: last - began }
  }
  const card = () => document.querySelector('[data-testid^="browser-tab-card-"] [aria-current="true"]')
  const toOverview = () => {
    document.querySelector('[data-testid="browser-desktop-menu"], [data-testid="browser-bottom-bar-menu-trigger"]').click()
    return (async () => {
      while (!document.querySelector('[data-testid="all_tab_list"]')) await nextFrame()
      await pause(500)
      document.querySelector('[data-testid="all_tab_list"]').click()
    })()
  }
  globalThis.sceneFigures = {
    count, pause, rests,
    rest: () => count(1000),
    async flight() {
      const there = await countFlight(toOverview)
      const back = await countFlight(() => card().click())
      return ((there.frames + back.frames) * 1000) / (there.durationMs + back.durationMs)
    },
    async firstMovedFrame() {
      await countFlight(toOverview)
      const began = performance.now()
      const surface = () => document.querySelector('[data-testid^="browser-tab-surface-"]')
      card().click()
      let first
      while (!surface()?.style.transform) await nextFrame()
      first = surface().style.transform
      while (surface().style.transform === first) await nextFrame()
      const moved = performance.now() - began
      await rests()
      return moved
    },
  }
})()`
