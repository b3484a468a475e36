import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { officeFile } from '../core/learning/reading/test_files.ts'
import { openProfile } from '../host/profile.ts'
import { startAiServer } from './ai_server.ts'
import { ChatPerson } from './chat_person.ts'
import { answerLearning } from './learning_model.ts'
import { NotebookPerson, storeModel } from './notebook_person.ts'
import { pdfFile } from './pdf_file.ts'
import { filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }
const wide = { width: 1280, height: 800 }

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
  const isWatched = Promise.withResolvers<void>()
  const questions = answerLearning(server, async ({ form }) => {
    if (form !== 'nameLevels') return undefined
    if (isAgain) {
      await isWatched.promise
      return undefined
    }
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
  await person.press('notebook-sheet-close')
  await person.reviewMaterials()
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
  await again.sees('compilation-progress', 'Refine stage titles')
  isWatched.resolve()
  await again.sees('learning-path-ready', 'About')
  // Whoever has waited for the path comes to its first level.
  await again.sees('generate-unit-content')
  await again.press('level-back')
  assert.deepEqual(
    questions.filter(({ form }) => form !== 'nameLevels').map(({ asked }) => asked),
    answered,
    'no question was asked twice',
  )
  for (const words of ['The outer bank', 'Lakes fill', 'Salt stays'])
    await again.sees('learning-path-ready', words)

  await again.press('notebook-menu', 'delete', 'confirm-delete-notebook')
  await again.sees('home-learning-list', 'Create a notebook')
  await second.close()
  assert.deepEqual(filesNaming(profile, ['Lakes fill with mud', 'Salt stays where']), [])
})

test('without a model headings make the levels of an open document; with one they are made anew when asked for', async (t) => {
  const book = pdfFile([
    { lines: ['Chapter 1', 'Lakes fill with mud.'] },
    { lines: ['Chapter 2', 'Salt stays where water goes.'] },
  ])
  const site = await startTestSite(t, {
    '/lakes.pdf': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(book),
  })
  const { window } = await openTestBrowser(t, { urls: [site.url('/lakes.pdf')], size: wide })
  const person = new NotebookPerson(window)
  await window.waitForSelector('.pdf-pages .textLayer span')
  await person.createNotebookOfPage('Water')
  await person.press('notebook-tab-materials')
  await person.sees('material-card', `${book.length} bytes`)
  await person.makePath()
  await person.sees('learning-path-ready', 'Chapter 2')

  const server = await startAiServer(t)
  let isSilent = false
  answerLearning(server, async () => (isSilent ? { text: [], until: new Promise(() => {}) } : undefined))
  await person.press('set-up-model')
  await new ChatPerson(window).addProvider(server)
  server.failures.push({ status: 401, message: 'No more credit' })
  await person.press('remake-path', 'confirm-remake-path')
  await person.sees('learning-task-failure', 'No more credit')
  await person.sees('learning-path-ready', 'Chapter 2')
  await person.press('retry-compilation')
  await person.sees('learning-path-ready', 'About Lakes')
  await window.waitForSelector('[data-testid="made-without-ai"]', { hidden: true })

  isSilent = true
  await person.press('notebook-menu', 'remake', 'confirm-remake-path', 'stop-compilation')
  await person.sees('notebook-status', 'stopped')
  isSilent = false
  await person.press('retry-compilation')
  await person.sees('notebook-status', 'Your learning path is ready')
})
