import assert from 'node:assert/strict'
import test from 'node:test'
import { testNotebook } from '../core/learning/test_notebook.ts'
import { openProfile } from '../host/profile.ts'
import { NotebookPerson } from './notebook_person.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'

test('a map finds its sections, keeps a goal, and its notebook is on the square until it is withdrawn; an empty one asks for material', async (t) => {
  const profile = newProfile()
  const empty = await testNotebook(t, openProfile(profile).support)
  empty.core.close()
  const { window } = await openTestBrowser(t, { profile, size: { width: 430, height: 860 } })
  const person = new NotebookPerson(window)
  const choose = async (menu: string, entry: string) => {
    await person.press(menu)
    await window.locator(`[role="menuitem"]::-p-text(${entry})`).click()
  }
  const units = () =>
    window.$$eval('[data-testid^="map-unit-"] strong', (all) => all.map(({ textContent }) => textContent))
  const openMap = (title: string) =>
    window.locator(`[data-testid^="shelf-notebook-"]:not([inert] *) ::-p-text(${title})`).click()
  await choose('browser-bottom-bar-menu-trigger', 'Learning')
  await person.press('learning-tab-shelf')
  await openMap('公司金融')
  await person.sees('map-head', '公司金融与资产定价')
  await window.waitForSelector('[data-testid^="map-unit-"]')
  const core = await units()

  await window.locator('[data-testid="map-search"]').fill('WACC')
  await window.waitForFunction(() => document.querySelectorAll('[data-testid^="map-unit-"]').length === 1, {
    polling: 50,
  })
  assert.ok(!core.some((title) => title?.includes('WACC')), 'a search looks into closed tracks')
  assert.match(String(await units()), /WACC/)

  await person.press('map-goal', 'goal-exam')
  await window.locator('[data-testid="goal-date"]').fill('next summer')
  await person.press('save-goal')
  await person.sees('learning-goal-editor', 'Write the date like')
  await window.locator('[data-testid="goal-date"]').fill('2020-01-01')
  await person.press('save-goal')
  await person.sees('learning-goal-editor', 'That day is already over')
  await window.locator('[data-testid="goal-date"]').fill('2099/6/30')
  await person.press('save-goal')
  await window.waitForSelector('[data-testid="learning-goal-editor"]', { hidden: true })
  await person.press('map-goal')
  await window.waitForFunction(
    () => document.querySelector<HTMLInputElement>('[data-testid="goal-date"]')?.value === '2099-06-30',
    { polling: 50 },
  )
  await window.keyboard.press('Escape')
  await window.waitForSelector('[data-testid="learning-goal-editor"]', { hidden: true })

  await choose('map-menu', 'Share to the Square')
  await person.press('confirm-sharing')
  await window.waitForSelector('::-p-text(Shared to the square)')
  await choose('map-menu', 'Withdraw from the Square')
  await person.press('confirm-sharing')
  await window.waitForSelector('::-p-text(Withdrawn from the square)')

  await person.press('map-back')
  await openMap('合同')
  for (const [choice, outcome] of [
    ['card-choice-2', 'You can test the next section'],
    ['card-choice-1', 'Your learning begins with “表见代理'],
  ] as const) {
    await person.press('map-placement', choice, 'card-submit', 'card-next')
    await window.waitForSelector(`::-p-text(${outcome})`)
  }

  // Nothing is being prepared where there is nothing to prepare.
  await person.press('map-back')
  await openMap('Physics')
  await person.press('map-add-material')
  await person.sees('notebook-from-text')
})
