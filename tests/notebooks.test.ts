import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { officeFile } from '../core/learning/reading/test_files.ts'
import { openProfile } from '../host/profile.ts'
import { startAiServer } from './ai_server.ts'
import { answerLearning } from './learning_model.ts'
import { NotebookPerson, storeModel } from './notebook_person.ts'
import { pdfFile } from './pdf_file.ts'
import { filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }

test('a page, a scanned book and a Word file become a path, whatever ends meanwhile; deleted, nothing of them is left', async (t) => {
  const server = await startAiServer(t)
  const profile = newProfile()
  await storeModel(openProfile(profile).support, server)
  const site = await startTestSite(t, {
    '/': `<title>Rivers</title><article><h1>Rivers</h1><h2>Bends</h2>${'<p>The outer bank loses what the inner bank wins, year after year.</p>'.repeat(8)}</article>`,
  })
  const files = newProfile()
  const [book, notes, broken] = ['book.pdf', 'notes.docx', 'broken.docx'].map((name) => join(files, name))
  const scanned = { lines: [], hasPicture: true }
  writeFileSync(book as string, pdfFile([{ lines: ['Lakes fill with mud.'] }, scanned, scanned]))
  writeFileSync(notes as string, await officeFile('# Notes\n\nSalt stays where water goes.', 'docx'))
  writeFileSync(broken as string, 'no document')

  const isHeld = Promise.withResolvers<void>()
  const questions = answerLearning(server, async ({ form }) => {
    if (form !== 'nameLevels' || isAgain) return undefined
    isHeld.resolve()
    return { text: [], until: new Promise(() => {}) }
  })
  let isAgain = false

  const first = await openTestBrowser(t, { profile, urls: [site.url('/')], size: phone })
  const person = new NotebookPerson(first.window)
  await person.createNotebook('Water')
  await person.addPage()
  await person.addFiles(book as string, notes as string, broken as string)
  await person.sees('add-materials-sheet', 'Could not read learning source file')
  await person.press('notebook-sheet-close', 'notebook-tab-learn', 'review-materials')
  await person.sees('quality-notices', 'Pages 2, 3 contain images')
  await person.press('confirm-compilation')
  await isHeld.promise
  await person.sees('compilation-progress', 'Refine stage titles')
  process.kill(-first.processId, 'SIGKILL')
  await first.core.kill()
  await first.close()

  isAgain = true
  const answered = questions.filter(({ form }) => form !== 'nameLevels').map(({ asked }) => asked)
  const second = await openTestBrowser(t, { profile, urls: ['vexlan://home'], size: phone })
  const again = new NotebookPerson(second.window)
  await again.window.locator('[data-testid^="home-learning-row-"]').click()
  await again.sees('learning-path-ready', 'About')
  assert.deepEqual(
    questions.filter(({ form }) => form !== 'nameLevels').map(({ asked }) => asked),
    answered,
    'no question was asked twice',
  )
  const path = await again.window.$eval(
    '[data-testid="learning-path-ready"]',
    (view) => view.textContent ?? '',
  )
  for (const words of ['The outer bank', 'Lakes fill', 'Salt stays']) assert.ok(path.includes(words), words)

  await again.press('notebook-menu', 'delete', 'confirm-delete-notebook')
  await again.sees('home-learning-list', 'Create a notebook')
  await second.close()
  assert.deepEqual(filesNaming(profile, ['Lakes fill with mud', 'Salt stays where']), [])
})
