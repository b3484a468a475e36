import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { openBrowser } from '../host/browser.ts'
import { AgentPerson, storeModel } from '../tests/agent_person.ts'
import { startAiServer, testKey } from '../tests/ai_server.ts'
import { answerByScript } from '../tests/scripted_model.ts'
import { type Bench, removeFolder, repeat, serveHtml } from './bench.ts'

export const adaptationBenches: Bench[] = [
  {
    name: 'frames while a finger draws the sheet of an adaptation over a live page',
    unit: 'a second',
    aim: '60',
    run: () => withAdaptedPage(({ window }) => repeat(5, () => framesOfDrag(window))),
  },
  {
    name: 'from the press of "Compare Original" until the page is the original, or back',
    unit: 'ms',
    aim: 'under 100',
    run: () => withAdaptedPage(({ window }, page) => repeat(10, () => timeOfChange(window, page))),
  },
]

const toggle = '[data-testid="adaptation-toggle-preview-button"]:not([aria-disabled="true"])'

/** With a draft that makes its text larger. */
async function withAdaptedPage(
  measure: (person: AgentPerson, page: Page) => Promise<number[]>,
): Promise<number[]> {
  const ends: (() => void)[] = []
  const server = await startAiServer({ after: (end) => void ends.push(end) })
  answerByScript(server, () => async ({ use }) => {
    await use('writeSource', { file: 'styles', text: 'p { font-size: 20px !important; }' })
    await use('adaptationPreview', {})
    return 'Done.'
  })
  const site = await serveHtml(`<title>Live</title><h1 style="animation: 1s infinite alternate move">Live</h1>
    <style>@keyframes move { to { translate: 200px 500px } }</style>${'<p>Some text</p>'.repeat(200)}`)
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const provider = { protocol: 'openAiCompatible', apiKey: testKey, baseUrl: server.url } as const
  await storeModel(profile, { provider, model: 'gpt-5' })
  const size = { width: 430, height: 930 }
  const browser = await openBrowser({ headless: true, urls: [], profile, size })
  if (!browser) throw new Error('the profile is in use')
  await browser.window.waitForSelector('[data-startup="ready"]')
  const person = new AgentPerson(browser)
  const page = await person.openPage(site.url)
  await person.press('browser-page-menu-button', 'browser-page-menu-adapt-webpage-action')
  await person.press('adaptation-chip-larger-font')
  await browser.window.waitForSelector(toggle)
  const figures = await measure(person, page)
  await browser.close()
  site.close()
  for (const end of ends) end()
  removeFolder(profile)
  return figures
}

/** A second of a finger that goes up and down. */
async function framesOfDrag(window: Page): Promise<number> {
  const session = await window.createCDPSession()
  const handle = await window.$('[data-testid="webpage-adaptation-drag-handle"]')
  const { y: top = 0 } = (await handle?.boundingBox()) ?? {}
  const touch = (type: 'touchStart' | 'touchMove' | 'touchCancel', y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 150, y }] })
  await touch('touchStart', top + 20)
  await touch('touchMove', top + 60)
  const counting = window.evaluate(`new Promise((resolve) => {
    let frames = 0
    const began = performance.now()
    const count = () => {
      frames++
      const passed = performance.now() - began
      if (passed < 1000) requestAnimationFrame(count)
      else resolve((frames * 1000) / passed)
    }
    requestAnimationFrame(count)
  })`) as Promise<number>
  for (const began = Date.now(); Date.now() - began < 1000; ) {
    await touch('touchMove', top + 20 + 250 * Math.sin((Date.now() - began) / 150))
    await new Promise((resolve) => setTimeout(resolve, 12))
  }
  const figure = await counting
  await touch('touchMove', top + 20)
  await touch('touchCancel')
  await session.detach()
  await new Promise((resolve) => setTimeout(resolve, 600))
  return figure
}

async function timeOfChange(window: Page, page: Page): Promise<number> {
  await window.waitForSelector(toggle)
  const changed = page.evaluate(`new Promise((resolve) => {
    const size = () => getComputedStyle(document.querySelector('p')).fontSize
    const before = size()
    const look = () => (size() === before ? requestAnimationFrame(look) : resolve(Date.now()))
    look()
  })`) as Promise<number>
  const pressed = window.evaluate(`new Promise((resolve) => {
    addEventListener('pointerup', () => resolve(Date.now()), { once: true, capture: true })
  })`) as Promise<number>
  await window.locator(toggle).click()
  return (await changed) - (await pressed)
}
