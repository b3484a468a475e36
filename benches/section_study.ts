import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { openBrowser } from '../host/browser.ts'
import { NotebookPerson } from '../tests/notebook_person.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const sectionStudyBenches: Bench[] = [
  {
    name: 'frames until what hangs on a slider of an explainer has moved with it',
    unit: 'frames',
    aim: '1',
    run: () => inSection(moving),
  },
  {
    name: 'the answer to a card, from the press to its result',
    unit: 'ms',
    aim: 'under 100',
    run: () => inSection(answering),
  },
  {
    name: 'the next part of a section, from the press to its first card',
    unit: 'ms',
    aim: 'under 100',
    run: () => inSection(turning),
  },
]

/** The second part of a book's first section: an explainer, then questions. */
async function inSection(measure: (window: Page) => Promise<number[]>): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const size = { width: 430, height: 930 }
  const browser = await openBrowser({ headless: true, urls: ['vexlan://home'], profile, size })
  if (!browser) throw new Error('the profile is in use')
  const { window } = browser
  const person = new NotebookPerson(window)
  await person.press('browser-bottom-bar-menu-trigger', 'learning')
  await window.locator('[data-testid^="continue-"]').click()
  await person.press('textbook-main-action', 'section-part-1')
  await window.waitForSelector('[data-testid="section-study"] input[type="range"]')
  await window.waitForFunction('document.getAnimations().length === 0')
  const figures = await measure(window)
  await browser.close()
  removeFolder(profile)
  return figures
}

/** Until something is so, looked at once in each frame. */
const until = (isSo: string, begin: string, figure = 'performance.now() - began') => `;(async () => {
  const frame = () => new Promise(requestAnimationFrame)
  await frame()
  const began = performance.now()
  let frames = 0
  ${begin}
  for (; !(${isSo}); frames++) await frame()
  return ${figure}
})()`

function moving(window: Page): Promise<number[]> {
  return repeat(20, async () =>
    Number(
      await window.evaluate(`{
        const slider = document.querySelector('[data-testid="section-study"] input[type="range"]')
        const hanging = () => slider.closest('article').querySelectorAll('b')[1].textContent
        const before = hanging()
        const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set
        ${until(
          'hanging() !== before',
          `set.call(slider, slider.value === '60' ? 65 : 60)
          slider.dispatchEvent(new Event('change', { bubbles: true }))
          await frame()`,
          'frames + 1',
        )}
      }`),
    ),
  )
}

async function answering(window: Page): Promise<number[]> {
  const person = new NotebookPerson(window)
  await person.press('card-submit')
  return repeat(5, async () => {
    await person.press('card-choice-0')
    const took = Number(
      await window.evaluate(
        until(
          `document.querySelector('[data-testid="card-outcome"]')`,
          `document.querySelector('[data-testid="card-submit"]').click()`,
        ),
      ),
    )
    await person.press('card-again')
    return took
  })
}

function turning(window: Page): Promise<number[]> {
  let part = 1
  return repeat(10, async () => {
    part = part === 1 ? 0 : 1
    return Number(
      await window.evaluate(`{
        const card = () => document.querySelector('[data-testid="section-study"] article')
        const before = card()
        ${until('card() !== before', `document.querySelector('[data-testid="section-part-${part}"]').click()`)}
      }`),
    )
  })
}
