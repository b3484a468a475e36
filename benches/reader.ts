import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { openBrowser } from '../host/browser.ts'
import { type Bench, removeFolder, repeat, serveHtml } from './bench.ts'

export const readerBenches: Bench[] = [
  {
    name: 'an article of 10,000 words in the reader',
    unit: 'ms',
    aim: 'under 500',
    run: () => inArticle(10_000, (window) => repeat(5, () => whenRead(window))),
  },
  {
    name: 'longest frame while an article of 100,000 words opens in the reader',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inArticle(100_000, (window) =>
        repeat(3, async () => {
          await window.evaluate(followFrames)
          await whenRead(window, false)
          await window.waitForFunction(isWhole)
          const longest = Number(await window.evaluate('endFrames().longestMs'))
          await leave(window)
          return longest
        }),
      ),
  },
  {
    name: 'frames while a page turns in the reader',
    unit: 'a second',
    aim: 'over 50',
    run: () =>
      inArticle(10_000, async (window) => {
        await whenRead(window, false)
        await window.waitForFunction(isWhole)
        return repeat(5, async () => {
          await window.evaluate(followFrames)
          await window.keyboard.press('ArrowRight')
          await new Promise((resolve) => setTimeout(resolve, 440))
          return Number(await window.evaluate('endFrames().perSecond'))
        })
      }),
  },
]

const sentence =
  'The river had been low all summer, and the old mill stood over it like a man without a plan. '
const wordsInParagraph = 95

export async function inArticle(
  words: number,
  measure: (window: Page) => Promise<number[]>,
): Promise<number[]> {
  const paragraphs = `<p>${sentence.repeat(5)}</p>`.repeat(Math.ceil(words / wordsInParagraph))
  const site = await serveHtml(`<title>The Mill</title><article><h1>The Mill</h1>${paragraphs}</article>`)
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const size = { width: 1280, height: 800 }
  const browser = await openBrowser({ headless: true, urls: [site.url], profile, size })
  if (!browser) throw new Error('the profile is in use')
  await browser.window.waitForSelector('::-p-text(The Mill)')
  const figures = await measure(browser.window)
  await browser.close()
  site.close()
  removeFolder(profile)
  return figures
}

/** From the press, by the window's clock, until there is a page to read. */
async function whenRead(window: Page, leavesAfterwards = true): Promise<number> {
  await window.locator('[data-testid="browser-page-menu-button"]').click()
  await window.locator('[data-testid="browser-page-menu-reader-action"]').wait()
  const time = await window.evaluate(`new Promise((resolve) => {
    const beganAt = performance.now()
    const look = () => document.querySelector('[data-testid^="reader-page-"]')
      ? requestAnimationFrame(() => resolve(performance.now() - beganAt)) : requestAnimationFrame(look)
    document.querySelector('[data-testid="browser-page-menu-reader-action"]').click()
    look()
  })`)
  if (leavesAfterwards) await leave(window)
  return Number(time)
}

async function leave(window: Page): Promise<void> {
  await window.locator('[data-testid="reader-close"]').click()
  await window.waitForSelector('[data-testid="reader"]', { hidden: true })
}

/** Pages say how many there are once all are known. */
const isWhole = `/\\d \\/ \\d/.test(document.querySelector('[data-testid^="reader-page-"] footer')?.textContent)`

const followFrames = `{
  const times = []
  let isOver = false
  const follow = (time) => {
    times.push(time)
    if (!isOver) requestAnimationFrame(follow)
  }
  requestAnimationFrame(follow)
  globalThis.endFrames = () => {
    isOver = true
    const gaps = times.slice(1).map((time, index) => time - times[index])
    return { longestMs: Math.max(...gaps), perSecond: (1000 * gaps.length) / (times.at(-1) - times[0]) }
  }
}`
