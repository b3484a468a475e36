import assert from 'node:assert/strict'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { test } from 'node:test'
import { testNotebook } from '../core/learning/test_notebook.ts'
import { openProfile } from '../host/profile.ts'
import { NotebookPerson, shownAs } from './notebook_person.ts'
import { pdfFile } from './pdf_file.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'

const phone = { width: 430, height: 930 }

test('a section goes on with the same card and the same words, though everything ended meanwhile', async (t) => {
  const profile = newProfile()
  const own = await testNotebook(t, openProfile(profile).support)
  const file = join(newProfile(), 'ice.pdf')
  writeFileSync(file, pdfFile([{ lines: ['Glaciers carve valleys into the mountains.'] }]))
  await own.addFiles(file)
  await own.makePath()
  own.core.close()
  const open = async () => {
    const browser = await openTestBrowser(t, { profile, size: phone })
    const person = new NotebookPerson(browser.window)
    await person.press('browser-bottom-bar-menu-trigger', 'learning')
    await browser.window.locator('[data-testid^="continue-"] ::-p-text(货币)').click()
    await person.press('textbook-main-action')
    await person.sees('section-study')
    return { browser, person, window: browser.window }
  }
  const first = await open()
  const { person, window } = first
  const pressInFollowup = (key: string) => window.locator(`[data-followup] [data-testid="${key}"]`).click()

  // Something to play with, then a question that is answered wrong.
  await person.press('section-part-1')
  const slider = await window.waitForSelector('[data-testid="section-study"] input[type="range"]')
  await slider?.focus()
  await window.keyboard.press('ArrowRight')
  await person.sees('section-study', '65 万元')
  await person.press('card-submit', 'card-choice-0', 'card-submit')
  await person.sees('card-outcome', 'Needs more practice')
  await person.press('card-followup')
  for (const key of ['card-submit', 'card-choice-2', 'card-submit', 'card-next']) await pressInFollowup(key)
  await window.waitForSelector('[data-followup]', { hidden: true })

  // Where its words come from.
  await person.press('section-sources')
  await person.sees('source-figure', '货币时间价值与 NPV')
  await person.press('source-text')
  await person.sees('source-document', '净现值')
  await person.press('vexlan-glass-popup-sheet-close', 'section-part-2')
  await person.press('card-flip', 'card-rating-recalled', 'card-submit')
  // The second click of a double one doesn't skip the verdict that has come below it.
  const next = await window.waitForSelector(shownAs('card-next'))
  await next?.hover()
  const place = await next?.clickablePoint()
  const session = await window.createCDPSession()
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    const click = { type, x: place?.x ?? 0, y: place?.y ?? 0, button: 'left', clickCount: 2 } as const
    await session.send('Input.dispatchMouseEvent', click)
  }
  await person.sees('card-outcome')
  await person.press('card-next')
  await window.waitForSelector('[data-testid="section-study"] article:focus')
  // As when Tab has led out of the window for a moment.
  await window.evaluate(async () => {
    document.hasFocus = () => false
    dispatchEvent(new Event('blur'))
    await new Promise((resolve) => setTimeout(resolve, 50))
    Reflect.deleteProperty(document, 'hasFocus')
  })
  await person.press('card-answer')
  await window.keyboard.type('Money that comes later')
  const database = new DatabaseSync(join(first.browser.profile.support, 'vexlan.sqlite'), { readOnly: true })
  const stored = database.prepare(
    "SELECT session FROM learning_card_session WHERE session LIKE '%comes later%'",
  )
  while (!stored.get()) await new Promise((resolve) => setTimeout(resolve, 20))
  const { telemetry } = JSON.parse(String(stored.get()?.session))
  const presence = telemetry
    .map(({ kind }: { kind: string }) => kind)
    .filter((kind: string) => /pause|resume/.test(kind))
  assert.deepEqual(presence, ['pause', 'resume'], 'whoever types is here')
  database.close()
  process.kill(-first.browser.processId, 'SIGKILL')
  await first.browser.core.kill()
  await first.browser.close()

  const again = await open()
  await again.window.waitForFunction(
    () =>
      document.querySelector<HTMLTextAreaElement>('[data-testid="card-answer"]')?.value ===
      'Money that comes later',
  )
  // What is written while somebody judges would stand above a verdict on something else.
  const isLockedBefore = again.window.$eval('[data-testid="card-answer"]', async (field) => {
    const { promise, resolve } = Promise.withResolvers<boolean>()
    const hasOutcome = () => document.querySelector('[data-testid="card-outcome"]') !== null
    new MutationObserver(() => resolve(!hasOutcome())).observe(field, { attributeFilter: ['readonly'] })
    return promise
  })
  await again.person.press('card-submit')
  assert.equal(await isLockedBefore, true)
  await again.person.sees('card-outcome')
  const leaveSection = async () => {
    await again.person.press('section-back')
    await again.window.waitForSelector('[data-testid="section-study"]', { hidden: true })
  }
  const readCard = () =>
    again.window.$eval('article:has([data-testid="card-answer"])', (card) => [
      card.querySelector('textarea')?.value,
      card.querySelector('[data-testid="card-outcome"]')?.parentElement?.textContent,
    ])
  const written = await readCard()
  await leaveSection()

  // Who comes back later reads it again, and may write it anew.
  await again.person.press('textbook-main-action', 'section-part-2', 'card-previous')
  await again.person.sees('card-outcome')
  assert.deepEqual(await readCard(), written)
  await again.person.press('card-again', 'card-submit')
  await again.person.sees('card-outcome')
  await leaveSection()

  // What was made from a document shows its page.
  await again.person.press('close-textbook')
  await again.window.locator('[data-testid^="today-task-"] ::-p-text(Ice)').click()
  await again.window.locator('[data-testid^="card-source-"] ::-p-text(Page 1 · ice.pdf)').click()
  await again.window.waitForSelector('[data-testid="source-figure"][data-drawn] > canvas + span')

  // The engine would keep what was typed, also after the notebook is deleted.
  await again.browser.close()
  assert.equal(existsSync(join(again.browser.profile.engine, 'Default', 'Sessions')), false)
})
