import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, type TestContext, test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import { filesWith } from './files_with.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TimedWindow } from './timed_window.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

/** By path, with the text of each. */
function filesOnDisk(t: TestContext, texts: Readonly<Record<string, string>>): (path: string) => string {
  const place = mkdtempSync(join(tmpdir(), 'vexlan-chosen-'))
  t.after(() => rmSync(place, { recursive: true }))
  for (const [path, text] of Object.entries(texts)) {
    mkdirSync(join(place, path, '..'), { recursive: true })
    writeFileSync(join(place, path), text)
  }
  return (path) => join(place, path)
}

async function choose(page: Page, button: string, ...files: string[]): Promise<void> {
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click(button)])
  await chooser.accept(files)
}

async function drop(page: Page, place: string, file: string): Promise<void> {
  const session = await page.createCDPSession()
  const { x, y } = (await (await page.$(place))?.clickablePoint()) ?? { x: 0, y: 0 }
  const data = { items: [], files: [file], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x, y, data })
}

/** Of each field, and what the page has heard. */
const chosenIn = (page: Page) =>
  page.evaluate(async () => {
    const fields = [...document.querySelectorAll<HTMLInputElement>('input[type=file]')]
    const read = async (file: File) => `${file.webkitRelativePath || file.name}: ${await file.text()}`
    const chosen = fields.map(async ({ id, files }) => [
      id,
      ...(await Promise.all([...(files ?? [])].map(read))),
    ])
    return [...(await Promise.all(chosen)), document.title]
  })

test('files chosen in a form are in their fields again after a crash, and the page does not send them twice', async (t) => {
  const site = await startTestSite(t, {
    '/': `<title>-</title><input type="file" id="photos" multiple>
      <button onclick="covered.click()">Choose</button><input type="file" id="covered" hidden><input type="file" id="gone">
      <p ondragover="event.preventDefault()" ondrop="event.preventDefault(); dropped.files = event.dataTransfer.files">
      Drop here</p><input type="file" id="dropped" hidden><input type="file" id="none"><script>onchange = () => { document.title += 'sent' }</script>`,
  })
  const onDisk = filesOnDisk(t, {
    'one.png': '1',
    'two.png': '2',
    'lost.png': '3',
    'letter.txt': 'Dear',
    'soon a folder': '',
    'dropped.pdf': 'PDF',
  })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tabId = await window.openTab(site.url('/'))
  const page = await window.page(site.url('/'))
  await choose(page, '#photos', onDisk('one.png'), onDisk('lost.png'), onDisk('two.png'))
  await choose(page, 'button', onDisk('letter.txt'))
  await choose(page, '#gone', onDisk('soon a folder'))
  await drop(page, 'p', onDisk('dropped.pdf'))
  for (const name of ['two.png', 'dropped.pdf', 'letter.txt', 'soon a folder'])
    await window.untilStored(tabId, name)
  await window.killAll()

  rmSync(onDisk('lost.png'))
  rmSync(onDisk('soon a folder'))
  mkdirSync(onDisk('soon a folder'))
  const again = await TimedWindow.open(t, folder, { profile })
  await again.until(site.url('/'))
  await eventually(
    async () => chosenIn(await again.page(site.url('/'))),
    [
      ['photos', 'one.png: 1', 'two.png: 2'],
      ['covered', 'letter.txt: Dear'],
      ['gone'],
      ['dropped', 'dropped.pdf: PDF'],
      ['none'],
      '-',
    ],
  )
})

test('files are there again for who goes back after a crash, and of those of private tabs nothing is stored', async (t) => {
  const field = '<input type="file" id="photo">'
  const site = await startTestSite(t, { '/': field, '/private': field, '/next': 'next' })
  const onDisk = filesOnDisk(t, { 'photo.png': '1', 'well-kept.png': '2' })
  const profile = newProfile()
  const window = await TimedWindow.open(t, folder, { profile })
  const tabId = await window.openTab(site.url('/'))
  await choose(await window.page(site.url('/')), 'input', onDisk('photo.png'))
  await window.untilStored(tabId, 'photo.png')
  await window.load(site.url('/next'))
  await window.untilStored(tabId, 'photo.png')
  const secret = await window.openTab(site.url('/private'), await window.windowId('private'))
  await choose(await window.page(site.url('/private')), 'input', onDisk('well-kept.png'))
  await window.untilStored(secret, 'well-kept.png')
  await window.killAll()
  assert.notDeepEqual(filesWith(profile, ['photo.png']), [])
  assert.deepEqual(filesWith(profile, ['well-kept.png']), [])

  const again = await TimedWindow.open(t, folder, { profile })
  await again.until(site.url('/next'))
  await again.run(() => testTabs.tabInFront().navigation.go(-1))
  await again.until(site.url('/'))
  await eventually(async () => chosenIn(await again.page(site.url('/'))), [['photo', 'photo.png: 1'], ''])
})
