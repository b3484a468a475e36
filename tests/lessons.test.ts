import assert from 'node:assert/strict'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { type TestContext, test } from 'node:test'
import { readBuiltInBooks } from '../core/learning/books/read_books.ts'
import { testNotebook } from '../core/learning/test_notebook.ts'
import { openProfile } from '../host/profile.ts'
import { listShelf } from '../protocol/learning/service.ts'
import { eventually } from './eventually.ts'
import { NotebookPerson, shownAs } from './notebook_person.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'

const phone = { width: 430, height: 930 }

/** Somebody in a notebook, with a finger and a keyboard. */
async function openNotebook(t: TestContext, profile: string, title: string) {
  const browser = await openTestBrowser(t, { profile, size: phone })
  const { window } = browser
  await window.locator(`[data-testid^="home-learning-row-"]:not([inert] *) ::-p-text(${title})`).click()

  /** Once it lies still. */
  const placeOf = async (key: string) => {
    const element = await window.waitForSelector(shownAs(key))
    assert.ok(element)
    return element.evaluate(async (found) => {
      found.scrollIntoView({ block: 'nearest' })
      for (let last = ''; ; ) {
        const { x, y, width, height } = found.getBoundingClientRect()
        const place = { x: x + width / 2, y: y + height / 2 }
        if (JSON.stringify(place) === last) return place
        last = JSON.stringify(place)
        for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
      }
    })
  }
  const focusedKey = () =>
    window.evaluate(() => document.activeElement?.closest('[data-testid]')?.getAttribute('data-testid'))

  return {
    ...browser,
    person: new NotebookPerson(window),
    tap: async (...keys: readonly string[]) => {
      for (const key of keys) {
        const { x, y } = await placeOf(key)
        const press = await window.evaluateHandle(() => {
          const { promise: comes, resolve } = Promise.withResolvers<void>()
          addEventListener('click', () => resolve(), { capture: true, once: true })
          return { comes }
        })
        await window.touchscreen.tap(x, y)
        // The engine says it up to 0.1 s later, and not at all to somebody who touches again before.
        await press.evaluate(({ comes }) => comes)
      }
    },
    drag: async (from: string, to: string) => {
      const start = await placeOf(from)
      const end = await placeOf(to)
      const finger = await window.touchscreen.touchStart(start.x, start.y)
      await finger.move(end.x, (start.y + end.y) / 2)
      await finger.move(end.x, end.y)
      await finger.end()
    },
    /** With the Tab key to each of them, and then Enter. */
    reach: async (...keys: readonly string[]) => {
      for (const key of keys) {
        await window.waitForSelector(shownAs(key))
        for (let steps = 0; (await focusedKey()) !== key; steps++) {
          assert.ok(steps < 60, `the keyboard doesn't get to ${key}`)
          await window.keyboard.press('Tab')
        }
        await window.keyboard.press('Enter')
      }
    },
    /** Each slot with the option at its own place. */
    slotsInOrder: () =>
      window.$$eval('[data-slot]:not([inert] *)', (slots) =>
        slots.map((_, place) => `activity-slot-${place}-${place}`),
      ),
    rowsInOrder: () =>
      window.$$eval('[data-testid="activity-ordering"]:not([inert] *) li', (rows) =>
        rows.map((row) => row.textContent?.replace(/^\d/, '')),
      ),
  }
}

test('the seven activities of a level are done by touch and by keyboard, and a killed browser goes on with page, words and grades', async (t) => {
  const book = (await readBuiltInBooks()).find(({ id }) => id === 'law')
  const rightAt = (level: number) => {
    const { correctOptionId, diagnosticOptions } = book?.cards[level - 1] ?? assert.fail('no card')
    return diagnosticOptions.findIndex(({ id }) => id === correctOptionId)
  }
  const profile = newProfile()
  const learner = await testNotebook(t, openProfile(profile).support)
  await learner.call(listShelf, { session: learner.of.session })
  learner.core.close()

  const first = await openNotebook(t, profile, book?.title ?? '')
  const { person, tap } = first
  const answerSurely = async () => {
    // A slot that has just been filled closes, and all below it moves up.
    const isOpen = '[data-slot]:not([inert] *) [aria-expanded="true"]'
    await first.window.waitForSelector(isOpen, { hidden: true })
    await tap('activity-confident', 'activity-submit')
  }
  await tap('level-card-1', 'lesson-next')
  await tap('activity-confident', 'activity-reveal', 'activity-rating-4')
  await person.sees('activity-status', 'Response recorded')

  await tap('lesson-next', `activity-option-${(rightAt(1) + 1) % 3}`)
  await answerSurely()
  await person.sees('activity-status', 'Needs practice')
  const wrong = book?.cards[0]?.diagnosticOptions[(rightAt(1) + 1) % 3]
  await person.sees('activity-explanation', wrong?.feedback)
  await tap('activity-again', `activity-option-${rightAt(1)}`)
  await answerSurely()
  await person.sees('activity-status', 'Correct')

  await tap('lesson-next')
  await person.sees('activity-slot-0-0')
  await tap(...(await first.slotsInOrder()))
  await answerSurely()
  await person.sees('activity-status')

  await tap('lesson-next')
  await person.sees('activity-slot-0-0')
  await tap(...(await first.slotsInOrder()))
  await answerSurely()
  await person.sees('activity-status')

  await tap('lesson-next')
  await person.sees('activity-ordering')
  const [one, two, three, ...others] = await first.rowsInOrder()
  await first.drag('activity-move-0', 'activity-move-2')
  await first.window.waitForSelector(shownAs('activity-accept-order'), { hidden: true })
  await eventually(first.rowsInOrder, [two, three, one, ...others])
  await answerSurely()
  await person.sees('activity-status')

  await tap('lesson-next', 'activity-reference')
  for (const step of [one, two, three, ...others].keys()) await tap(`activity-step-${step}-1`)
  await answerSurely()
  await person.sees('activity-status', 'Correct')

  await tap('lesson-next', 'activity-text')
  await first.window.keyboard.type('Half a sentence')
  const database = new DatabaseSync(join(first.profile.support, 'vexlan.sqlite'), { readOnly: true })
  const stored = database.prepare(
    "SELECT 1 FROM learning_activity_draft WHERE draft LIKE '%Half a sentence%'",
  )
  while (!stored.get()) await new Promise((resolve) => setTimeout(resolve, 20))
  database.close()
  process.kill(-first.processId, 'SIGKILL')
  await first.core.kill()
  await first.close()

  const second = await openNotebook(t, profile, book?.title ?? '')
  const { keyboard } = second.window
  const { reach } = second
  await second.person.press('level-card-1')
  await second.window.waitForFunction(
    (field) => document.querySelector<HTMLTextAreaElement>(field)?.value === 'Half a sentence',
    {},
    shownAs('activity-text'),
  )
  await reach('activity-confident', 'activity-submit')
  await second.person.sees('activity-status', 'Response recorded')
  await reach('lesson-contents-open', 'contents-2')
  await second.person.sees('activity-status', 'Correct')
  await reach('level-back')
  await second.person.sees('level-progress', '7 / 7')
  await reach('level-card-2')

  await second.person.sees('lesson-page-0')
  const turnPage = async (to: number) => {
    await keyboard.press('ArrowRight')
    await second.person.sees(`lesson-page-${to}`)
    await second.window.waitForSelector(`[data-testid="lesson-page-${to}"] :focus`)
  }
  await turnPage(1)
  await reach('activity-unsure', 'activity-reveal', 'activity-rating-3')
  await second.person.sees('activity-status', 'Response recorded')
  await turnPage(2)
  await turnPage(3)
  await reach('activity-slot-0-0', 'activity-slot-1-1', 'activity-slot-2-2')
  await reach('activity-confident', 'activity-submit')
  await second.person.sees('activity-status')
  await turnPage(4)
  await turnPage(5)
  const [top] = await second.rowsInOrder()
  await reach('activity-move-0')
  await keyboard.press('ArrowDown')
  await keyboard.press('ArrowDown')
  await eventually(async () => (await second.rowsInOrder())[2], top)
  await reach('activity-confident', 'activity-submit')
  await second.person.sees('activity-status')

  // Whoever looks for it where the notebook goes on finds the way there.
  await second.person.press('level-back', 'notebook-back')
  await second.person.press('browser-bottom-bar-menu-trigger', 'learning', 'learning-tab-shelf')
  await second.window
    .locator(`[data-testid^="shelf-notebook-"]:not([inert] *) ::-p-text(${book?.title})`)
    .click()
  await second.person.press('map-go-on', 'section-level')
  await second.person.sees('lesson-page-5')
})
