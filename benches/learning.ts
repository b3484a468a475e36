import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Page } from 'puppeteer-core'
import { readFile } from '../core/learning/reading/read_file.ts'
import { addUnits, openPath } from '../core/learning/store/paths.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { openBrowser } from '../host/browser.ts'
import { openProfile } from '../host/profile.ts'
import { createNotebook, getNotebookFlow } from '../protocol/learning/notebooks.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { NotebookPerson } from '../tests/notebook_person.ts'
import { pdfFile } from '../tests/pdf_file.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const learningBenches: Bench[] = [
  {
    name: 'reading a PDF of 400 pages for a notebook',
    unit: 'ms',
    aim: 'twice the bare library at most',
    run: () => withBook(async (path) => void (await readFile(path, 'pdf'))),
  },
  {
    name: 'a PDF of 400 pages in the bare library',
    unit: 'ms',
    aim: 'to compare',
    run: () => withBook(readBarely),
  },
  { name: 'all that a notebook with 200 levels begins with', unit: 'ms', aim: 'under 50', run: readNotebook },
  {
    name: 'a notebook with 200 levels on screen',
    unit: 'ms',
    aim: 'under 200',
    run: () => inStudy(openings),
  },
  {
    name: 'frames a second while somebody scrolls through 200 levels',
    unit: 'frames',
    aim: '60',
    run: () => inStudy(scrolling),
  },
  {
    name: 'frames a second while a PDF of 400 pages is read',
    unit: 'frames',
    aim: '60',
    run: () => inStudy(reading),
  },
]

const tries = 3
const session = Handle.standing('LearningSession')

function withBook(read: (path: string) => Promise<void>): Promise<number[]> {
  return onBook((path) =>
    repeat(tries, async () => {
      const began = performance.now()
      await read(path)
      return performance.now() - began
    }),
  )
}

async function onBook(measure: (path: string) => Promise<number[]>): Promise<number[]> {
  const folder = mkdtempSync(join(tmpdir(), 'learning-bench-'))
  const path = join(folder, 'book.pdf')
  const lines = Array.from(
    { length: 28 },
    (_, at) => `Line ${at} of a page in a long book that says something`,
  )
  writeFileSync(path, pdfFile(Array.from({ length: 400 }, () => ({ lines }))))
  const figures = await measure(path)
  removeFolder(folder)
  return figures
}

const barely = `
  import { readFileSync } from 'node:fs'
  import { workerData } from 'node:worker_threads'
  const { getDocument } = await import(workerData.library)
  const document = await getDocument({ data: new Uint8Array(readFileSync(workerData.path)), verbosity: 0 }).promise
  for (let page = 1; page <= document.numPages; page++) await (await document.getPage(page)).getTextContent()
  process.exit()`

function readBarely(path: string): Promise<void> {
  const library = import.meta.resolve('pdfjs-dist/legacy/build/pdf.mjs')
  const source = new URL(`data:text/javascript,${encodeURIComponent(barely)}`)
  const thread = new Worker(source, { workerData: { path, library }, stderr: true })
  return new Promise((resolve) => thread.once('exit', () => resolve()))
}

/** Answers the notebook's id. */
export async function storeLevels({ core, call }: ReturnType<typeof testCore>): Promise<string> {
  const { id: notebookId } = await call(createNotebook, { session, name: 'Physics', language: 'en' })
  const units = Array.from({ length: 200 }, (_, level) => ({
    title: `Level ${level}`,
    revisited: [],
    concepts: ['one', 'two', 'three'].map((title) => ({
      id: crypto.randomUUID(),
      title: `Concept ${title} of ${level}`,
      summary: 'What it says.',
      sources: [],
    })),
  }))
  addUnits(core.db(), { notebookId, pathId: 'path', isByRule: false }, units)
  openPath(core.db(), notebookId, 'path')
  return notebookId
}

async function readNotebook(): Promise<number[]> {
  const study = testCore()
  await study.open()
  const notebookId = await storeLevels(study)
  const times = await repeat(20, async () => {
    const began = performance.now()
    await study.call(getNotebookFlow, { session, notebookId })
    return performance.now() - began
  })
  study.core.close()
  removeFolder(study.folder)
  return times
}

function inStudy(measure: (window: Page) => Promise<number[]>): Promise<number[]> {
  return besideStored(storeLevels, async (window) => {
    await window.waitForSelector('[data-testid^="home-learning-row-"]')
    return measure(window)
  })
}

type TestCore = ReturnType<typeof testCore>

/** On a phone, with what `store` has put into the profile before. */
export async function besideStored(
  store: (core: TestCore) => Promise<unknown>,
  measure: (window: Page) => Promise<number[]>,
): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const stored = testCore(openProfile(profile).support)
  await stored.open()
  await store(stored)
  stored.core.close()
  const size = { width: 430, height: 930 }
  const browser = await openBrowser({ headless: true, urls: ['vexlan://home'], profile, size })
  if (!browser) throw new Error('the profile is in use')
  const figures = await measure(browser.window)
  await browser.close()
  removeFolder(profile)
  return figures
}

/** From the press on the start page to the frame after the one that shows the levels. */
async function opening(window: Page): Promise<number> {
  return Number(
    await window.evaluate(`(async () => {
      const frame = () => new Promise(requestAnimationFrame)
      const began = performance.now()
      document.querySelector('[data-testid^="home-learning-row-"]').click()
      while (!document.querySelector('[data-testid="level-card-1"]')) await frame()
      return (await frame()) - began
    })()`),
  )
}

function openings(window: Page): Promise<number[]> {
  return repeat(5, async () => {
    const took = await opening(window)
    await window.waitForFunction('document.getAnimations().length === 0')
    await window.keyboard.press('Escape')
    await window.waitForFunction(`!document.querySelector('[data-testid="notebook-page"]')`)
    return took
  })
}

async function scrolling(window: Page): Promise<number[]> {
  await opening(window)
  return framesOfScrolling(window, 'learning-path-ready')
}

/** Of whatever scrolls the element with this key, in a second. */
export function framesOfScrolling(window: Page, key: string): Promise<number[]> {
  return repeat(3, async () =>
    Number(
      await window.evaluate(`(async () => {
        const frame = () => new Promise(requestAnimationFrame)
        let area = document.querySelector('[data-testid="${key}"]')
        while (getComputedStyle(area).overflowY !== 'auto') area = area.parentElement
        const first = await frame()
        let last = first
        let frames = 0
        for (; last - first < 1500; frames++) {
          area.scrollBy(0, 40)
          last = await frame()
        }
        return (frames * 1000) / (last - first)
      })()`),
    ),
  )
}

/** From the press that adds the book until its sheet has gone. */
function reading(window: Page): Promise<number[]> {
  return onBook(async (path) => {
    const person = new NotebookPerson(window)
    await opening(window)
    return repeat(tries, async () => {
      await person.chooseFiles(path)
      return Number(
        await window.evaluate(`(async () => {
          const frame = () => new Promise(requestAnimationFrame)
          document.querySelector('[data-testid="upload-materials"]').click()
          const first = await frame()
          let last = first
          let frames = 0
          for (; document.querySelector('[data-testid="add-materials-sheet"]'); frames++) last = await frame()
          return (frames * 1000) / (last - first)
        })()`),
      )
    })
  })
}
