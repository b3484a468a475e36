import type { Page } from 'puppeteer-core'
import { readBuiltInBooks } from '../core/learning/books/read_books.ts'
import { addBuiltInBook } from '../core/learning/service/notebook_from_book.ts'
import { type Bench, repeat } from './bench.ts'
import { besideStored, framesOfScrolling, storeLevels } from './learning.ts'

export const learningHomeBenches: Bench[] = [
  {
    name: 'the learning home with 200 notebooks on screen',
    unit: 'ms',
    aim: 'under 300',
    run: () => besideLibrary(openings),
  },
  {
    name: 'frames a second while somebody scrolls through a shelf of 200 notebooks',
    unit: 'frames',
    aim: '60',
    run: () =>
      besideLibrary(async (window) => {
        await opening(window)
        await window.locator('[data-testid="learning-tab-shelf"]').click()
        await window.waitForSelector('[data-testid="learning-shelf"]:not([inert])')
        return framesOfScrolling(window, 'notebook-shelf')
      }),
  },
  {
    name: 'a learning map of 200 sections on screen',
    unit: 'ms',
    aim: 'under 200',
    run: () => besideStored(storeLevels, openingsOfMap),
  },
]

function besideLibrary(measure: (window: Page) => Promise<number[]>): Promise<number[]> {
  return besideStored(async ({ core }) => {
    const [book] = await readBuiltInBooks()
    if (!book) throw new Error('there are no books')
    for (let at = 0; at < 200; at++)
      addBuiltInBook(core.db(), { ...book, id: `book-${at}` as typeof book.id })
  }, measure)
}

/** From the press in the menu to the frame after the one that shows the plan of the day. */
async function opening(window: Page): Promise<number> {
  await window.locator('[data-testid="browser-bottom-bar-menu-trigger"]').click()
  await window.waitForSelector('[data-testid="learning"]')
  return Number(
    await window.evaluate(`(async () => {
      const frame = () => new Promise(requestAnimationFrame)
      const began = performance.now()
      document.querySelector('[data-testid="learning"]').click()
      while (!document.querySelector('[data-testid^="continue-"]')) await frame()
      return (await frame()) - began
    })()`),
  )
}

/** The first one loads the program too. */
function openings(window: Page): Promise<number[]> {
  return repeat(5, async () => {
    const took = await opening(window)
    await window.waitForFunction('document.getAnimations().length === 0')
    await window.locator('[data-testid="learning-back"]').click()
    await window.waitForSelector('[data-testid="learning-home"]', { hidden: true })
    return took
  })
}

/** From the press on the notebook's cover. */
async function openingsOfMap(window: Page): Promise<number[]> {
  await opening(window)
  await window.locator('[data-testid="learning-tab-shelf"]').click()
  await window.waitForSelector('[data-testid="learning-shelf"]:not([inert]) [data-testid^="shelf-notebook-"]')
  return repeat(7, async () => {
    await window.waitForFunction('document.getAnimations().length === 0')
    const took = await window.evaluate(`(async () => {
      const frame = () => new Promise(requestAnimationFrame)
      const began = performance.now()
      document.querySelector('[data-testid^="shelf-notebook-"]').click()
      while (!document.querySelector('[data-testid^="map-unit-"]')) await frame()
      return (await frame()) - began
    })()`)
    await window.waitForFunction('document.getAnimations().length === 0')
    await window.locator('[data-testid="map-back"]').click()
    await window.waitForSelector('[data-testid="learning-map"]', { hidden: true })
    return Number(took)
  })
}
