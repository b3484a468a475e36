import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { readBuiltInBooks } from '../core/learning/books/read_books.ts'
import { addBuiltInBook } from '../core/learning/service/notebook_from_book.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { openBrowser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const lessonBenches: Bench[] = [
  {
    name: 'a lesson with 170 formulas can be read',
    unit: 'ms',
    aim: 'under 200',
    run: () => inLongLesson((window) => repeat(5, () => opening(window))),
  },
  {
    name: 'the grade of a choice in a lesson after the press',
    unit: 'ms',
    aim: 'under 100',
    run: () =>
      inLongLesson(async (window) => {
        await opening(window)
        const press = (key: string) => window.locator(`[data-testid="${key}"]:not([inert] *)`).click()
        for (const key of ['lesson-next', 'lesson-next', 'activity-option-0', 'activity-unsure'])
          await press(key)
        return repeat(5, async () => {
          const took = await timeUntil(window, 'activity-submit', 'activity-again')
          await press('activity-again')
          await press('activity-unsure')
          return took
        })
      }),
  },
]

async function inLongLesson(measure: (window: Page) => Promise<number[]>): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const library = testCore(openProfile(profile).support)
  await library.open()
  const [book] = await readBuiltInBooks()
  const card = book?.cards[0]
  if (!book || !card) throw new Error('there are no books')
  const text = Array.from(
    { length: 170 },
    (_, at) => `Line ${at}, with $x_{${at}}^2 + \\frac{${at}}{y}$ in it, is one of many.`,
  ).join('\n\n')
  // Its first choice is wrong, and can be tried again.
  const correctOptionId = card.diagnosticOptions[1]?.id ?? ''
  addBuiltInBook(library.core.db(), { ...book, cards: [{ ...card, correctOptionId, explanation: [text] }] })
  library.core.close()
  const size = { width: 430, height: 930 }
  const browser = await openBrowser({ headless: true, urls: ['vexlan://home'], profile, size })
  if (!browser) throw new Error('the profile is in use')
  await browser.window.locator('[data-testid^="home-learning-row-"]:not([inert] *)').click()
  const figures = await measure(browser.window)
  await browser.close()
  removeFolder(profile)
  return figures
}

/** From the press on the level's card to the frame after the one that shows its text. */
async function opening(window: Page): Promise<number> {
  if (await window.$('[data-testid="level-back"]')) {
    await window.locator('[data-testid="level-back"]').click()
    await window.waitForSelector('[data-testid="level-screen"]', { hidden: true })
  }
  await window.waitForSelector('[data-testid="level-card-1"]:not([inert] *)')
  await window.waitForFunction('document.getAnimations().length === 0')
  return timeUntil(window, 'level-card-1', 'lesson-page-0')
}

async function timeUntil(window: Page, pressed: string, seen: string): Promise<number> {
  return Number(
    await window.evaluate(`(async () => {
      const frame = () => new Promise(requestAnimationFrame)
      const shown = (key) => document.querySelector('[data-testid="' + key + '"]:not([inert] *)')
      const began = performance.now()
      shown('${pressed}').click()
      while (!shown('${seen}')) await frame()
      return (await frame()) - began
    })()`),
  )
}
