import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { readFile } from '../core/learning/reading/read_file.ts'
import { addUnits, openPath } from '../core/learning/store/paths.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { createNotebook, getNotebookFlow } from '../protocol/learning/notebooks.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { pdfFile } from '../tests/pdf_file.ts'
import { type Bench, removeFolder } from './bench.ts'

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
  { name: 'all that a notebook with 200 levels begins with', unit: 'ms', aim: 'under 50', run: openNotebook },
]

const tries = 3

async function withBook(read: (path: string) => Promise<void>): Promise<number[]> {
  const folder = mkdtempSync(join(tmpdir(), 'learning-bench-'))
  const path = join(folder, 'book.pdf')
  const lines = Array.from(
    { length: 28 },
    (_, at) => `Line ${at} of a page in a long book that says something`,
  )
  writeFileSync(path, pdfFile(Array.from({ length: 400 }, () => ({ lines }))))
  const times: number[] = []
  for (let done = 0; done < tries; done++) {
    const began = performance.now()
    await read(path)
    times.push(performance.now() - began)
  }
  removeFolder(folder)
  return times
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

async function openNotebook(): Promise<number[]> {
  const { core, call, open, folder } = testCore()
  await open()
  const session = Handle.standing('LearningSession')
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
  const times: number[] = []
  for (let done = 0; done < 20; done++) {
    const began = performance.now()
    await call(getNotebookFlow, { session, notebookId })
    times.push(performance.now() - began)
  }
  core.close()
  removeFolder(folder)
  return times
}
