import assert from 'node:assert/strict'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { openProfile } from '../host/profile.ts'
import { startAiServer } from './ai_server.ts'
import { eventually } from './eventually.ts'
import { answerLearning } from './learning_model.ts'
import { NotebookPerson, storeModel } from './notebook_person.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'

const phone = { width: 430, height: 930 }
const article = `# Bends

The outer bank loses what the inner bank wins, year after year.

# Lakes

Lakes fill with mud, and end as meadows.`

test('a pasted text becomes a notebook on the shelf, though its preparation was paused and everything ended meanwhile', async (t) => {
  const server = await startAiServer(t)
  const profile = newProfile()
  await storeModel(openProfile(profile).support, server)
  let isSlow = true
  answerLearning(server, async ({ form }) =>
    isSlow && form === 'nameLevels' ? { text: [], until: new Promise(() => {}) } : undefined,
  )

  const first = await openTestBrowser(t, { profile, size: phone })
  const person = new NotebookPerson(first.window)
  await person.press('browser-bottom-bar-menu-trigger', 'learning')
  // The plan of the books that everybody begins with.
  await person.sees('今日继续学习区')
  await person.press('learning-tab-shelf', 'new-notebook', 'text-name')
  await first.window.keyboard.type('Rivers')
  await person.press('text-to-learn')
  await first.window.keyboard.type(article)
  // Closed by mistake, it is still there the next time.
  await person.press('vexlan-glass-popup-sheet-close')
  await first.window.waitForSelector('[data-testid="notebook-from-text"]', { hidden: true })
  await person.press('new-notebook', 'learn-from-text')
  await person.press('preparation-pause')
  await person.sees('preparation-goOn')
  process.kill(-first.processId, 'SIGKILL')
  await first.core.kill()
  await first.close()

  isSlow = false
  const { window } = await openTestBrowser(t, { profile, size: phone })
  const again = new NotebookPerson(window)
  await again.press('browser-bottom-bar-menu-trigger', 'learning')
  await window.locator('[data-testid^="preparing-"]').click()
  await again.press('preparation-goOn')
  await again.sees('preparation-openMap')
  await again.press('vexlan-glass-popup-sheet-close', 'learning-tab-shelf')
  await again.sees('notebook-shelf', '1 material · 2 sections')

  // In a wide window it is the same page.
  await window.setViewport({ width: 1280, height: 800 })
  await again.sees('learning-home', 'My shelf')
  await window.waitForSelector('[data-testid="learning-tab-shelf"][aria-current="page"]')

  // Files go in from here too: the new notebook asks for them at once.
  await again.press('new-notebook', 'learn-from-files', 'browser-create-notebook-title-field')
  await window.keyboard.type('Files')
  await again.press('browser-create-notebook-confirm-button')
  await again.sees('choose-material-files')
  await window.keyboard.press('Escape')
  await window.waitForSelector('[data-testid="add-materials-sheet"]', { hidden: true })
  await again.press('notebook-back')

  await again.press('search-shelf')
  await window.keyboard.type('River')
  await window.waitForFunction(
    () => document.querySelectorAll('[data-testid^="shelf-notebook-"]').length === 1,
  )
  await window.locator('[data-testid^="shelf-notebook-"]').click()
  // Once the page is at rest, its card gets a picture of it, which goes when the notebook does.
  await window.waitForSelector('[data-testid^="shelf-notebook-"] img')
  const pictures = join(openProfile(profile).support, 'hero_snapshots_v1')
  await eventually(() => readdirSync(pictures).length, 1)
  await again.press('map-menu', 'open-notebook', 'notebook-menu', 'delete', 'confirm-delete-notebook')
  await again.sees('empty-shelf', 'No matching notebooks')
  await eventually(() => readdirSync(pictures), [])

  await again.press('learning-tab-square')
  const add = await window.waitForSelector('[data-testid^="add-"]:not([inert] *)')
  const slug = (await add?.evaluate((button) => button.getAttribute('data-testid')))?.slice('add-'.length)
  assert.ok(slug)
  await again.press(`add-${slug}`)
  await window.waitForSelector(
    `[data-testid="课本详情卡-${slug}"]:not([inert] *) [data-testid="textbook-main-action"] ::-p-text(Keep reading)`,
  )
  await again.press('close-textbook')
  await again.sees(`read-${slug}`)
  await again.press('learning-back')
  await window.waitForSelector('[data-testid="learning-home"]', { hidden: true })
})
