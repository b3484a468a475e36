import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, openBrowser } from '../host/browser.ts'
import { pdfFile } from '../tests/pdf_file.ts'
import { pressKey } from '../tests/person_keys.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'
import { memoryOf } from './process_memory.ts'

const pageCount = 660

export const pdfBenches: Bench[] = [
  {
    name: 'first page of a PDF with 660 pages, after its last byte',
    unit: 'ms',
    aim: 'under 1000',
    run: () => withDocument((document) => repeat(5, () => document.open())),
  },
  {
    name: 'frames of a PDF scrolled at 6,000 pixels a second, more than of plain text',
    unit: 'a second',
    aim: 'no fewer',
    run: () =>
      withDocument(async (document) => {
        await document.open()
        await document.scroll('.pdf-pages')
        return repeat(
          5,
          async () => (await document.scroll('.pdf-pages')) - (await document.scroll('#plain')),
        )
      }),
  },
  {
    name: 'frames without a page in the middle while a PDF is scrolled like that',
    unit: '%',
    aim: '0',
    run: () =>
      withDocument(async (document) => {
        await document.open()
        await document.scroll('.pdf-pages')
        return repeat(5, () => document.blankFrames())
      }),
  },
  {
    name: 'memory that paging through a PDF adds',
    unit: 'MB',
    aim: 'under 350',
    run: () => withDocument(async (document) => [(await document.memory()).added]),
  },
  {
    name: 'memory that is left of it once its tab has closed',
    unit: 'MB',
    aim: 'hardly any',
    run: () => withDocument(async (document) => [(await document.memory()).left]),
  },
]

class OpenDocument {
  readonly #browser: Browser
  readonly #url: string
  readonly #sentAtMs: () => number

  constructor(browser: Browser, url: string, sentAtMs: () => number) {
    this.#browser = browser
    this.#url = url
    this.#sentAtMs = sentAtMs
  }

  async open(): Promise<number> {
    const { window } = this.#browser
    await pressKey(window, 'Control+t')
    await window.waitForFunction('document.activeElement?.localName === "input"')
    await window.keyboard.type(`${this.#url}?${Math.random()}\n`)
    await window.waitForSelector('.pdf-pages [data-loaded] canvas')
    const time = performance.now() - this.#sentAtMs()
    await window.evaluate('new Promise((resolve) => setTimeout(resolve, 2000))')
    return time
  }

  scroll(selector: string): Promise<number> {
    return this.#browser.window.evaluate(
      `scrolled('${selector}').then(({ frames }) => frames)`,
    ) as Promise<number>
  }

  blankFrames(): Promise<number> {
    return this.#browser.window.evaluate(
      `scrolled('.pdf-pages').then(({ blank }) => blank * 100)`,
    ) as Promise<number>
  }

  async memory(): Promise<{ added: number; left: number }> {
    const { window, processId } = this.#browser
    const used = async () => (await memoryOf(processId)) / 2 ** 20
    // What the first document needs stays for the next.
    await this.open()
    await pressKey(window, 'Control+w')
    const before = await used()
    await this.open()
    await window.evaluate(`(async () => {
      const pages = document.querySelector('.pdf-pages')
      for (let page = 0; page < ${pageCount}; page++) {
        pages.scrollTop = (page * pages.scrollHeight) / ${pageCount}
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
    })()`)
    const added = (await used()) - before
    await pressKey(window, 'Control+w')
    return { added, left: (await used()) - before }
  }
}

async function withDocument(measure: (document: OpenDocument) => Promise<number[]>): Promise<number[]> {
  const lines = Array.from({ length: 28 }, (_, line) => `Line ${line} of a long document with its words`)
  const file = pdfFile(Array.from({ length: pageCount }, () => ({ lines, fillingBytes: 37_000 })))
  let sentAtMs = 0
  const site = createServer((_, response) => {
    response.writeHead(200, { 'content-type': 'application/pdf', 'content-length': file.length })
    response.end(file, () => {
      sentAtMs = performance.now()
    })
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const size = { width: 1280, height: 800 }
  const browser = await openBrowser({ headless: true, urls: [], profile, size })
  if (!browser) throw new Error('the profile is in use')
  const { window } = browser
  await window.waitForSelector('[data-startup="ready"]')
  await window.evaluate(scrollFigures)
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const figures = await measure(new OpenDocument(browser, url, () => sentAtMs))
  await browser.close()
  site.close()
  removeFolder(profile)
  return figures
}

/** Runs in the window. */
const scrollFigures = `(() => {
  const plain = Object.assign(document.createElement('pre'), { id: 'plain' })
  plain.style = 'position: fixed; inset: 134px 0 0; z-index: 9999; overflow: auto; margin: 0; background: white; display: none'
  plain.textContent = 'A line of a long text with its words\\n'.repeat(40000)
  document.body.append(plain)
  globalThis.scrolled = async (selector) => {
    const pages = document.querySelector(selector)
    const { top, height } = pages.getBoundingClientRect()
    plain.style.display = pages === plain ? 'block' : 'none'
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    const began = await nextFrame()
    let [now, frames, blank] = [began, 0, 0]
    const start = pages.scrollTop > 1e5 ? 0 : pages.scrollTop
    for (; now - began < 3000; frames++) {
      pages.scrollTop = start + (now - began) * 6
      now = await nextFrame()
      const page = [...pages.querySelectorAll('.page')].find((each) => each.getBoundingClientRect().bottom > 500)
      if (page && !page.querySelector('canvas')) blank++
    }
    plain.style.display = 'none'
    return { frames: (frames * 1000) / (now - began), blank: blank / frames }
  }
})()`
