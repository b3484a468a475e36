import type { Page } from 'puppeteer-core'
import { pressKey } from '../tests/person_keys.ts'
import type { Bench } from './bench.ts'
import { inArticle } from './reader.ts'

export const findBenches: Bench[] = [
  {
    name: 'a letter of a search in a page of 1 MB, until its matches are counted',
    unit: 'ms',
    aim: 'under 250',
    run: () => inArticle(205_000, letterTimes),
  },
]

const input = '[data-testid="browser-page-find-input"]'

async function letterTimes(window: Page): Promise<number[]> {
  // A page that has only just come ends the search.
  await window.waitForSelector('[aria-label="Reload"]')
  await pressKey(window, 'Control+f')
  await window.waitForSelector(`${input}:focus`)
  const times: number[] = []
  // Each of them leaves fewer matches than the one before.
  for (const letter of 'the') {
    // Begun before the letter is typed: it would else come too late to hear of it.
    await window.evaluate(`void (globalThis.counted = new Promise((resolve) => {
      const count = () => /\\d+\\/(\\d+)/.exec(document.querySelector('[data-testid="browser-page-find-surface"]').innerText)?.[1]
      const before = count()
      document.querySelector('${input}').addEventListener('input', () => {
        const beganAt = performance.now()
        const look = () => count() && count() !== before
          ? resolve(performance.now() - beganAt) : requestAnimationFrame(look)
        look()
      }, { once: true })
    }))`)
    await window.keyboard.type(letter)
    times.push(Number(await window.evaluate('counted')))
  }
  return times
}
