import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { test } from 'node:test'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

test('a page gets what the person answers to its dialogs', async (t) => {
  const site = await startTestSite(t, {
    '/': `<script>
      const ask = () => [alert('Hi'), confirm('Sure?'), prompt('Name?', 'nobody'), prompt('Why?')].map(String)
    </script>`,
  })
  const page = await window.open()
  await page.run(({ answers }) => {
    answers.onJsConfirm = async () => ({ action: 'CONFIRM' })
    answers.onJsPrompt = async (_, { message }) =>
      message === 'Name?' ? { action: 'CONFIRM', value: 'Ada' } : { action: 'CANCEL' }
  })
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  assert.deepEqual(await web.evaluate('ask()'), ['undefined', 'true', 'Ada', 'null'])
  const request = { isMainFrame: true, url: site.url('/') }
  assert.deepEqual(await page.event('onJsAlert'), [{ ...request, message: 'Hi' }])
  assert.deepEqual(await page.event('onJsPrompt'), [{ ...request, message: 'Name?', defaultValue: 'nobody' }])
})

test('a page that is closed while it asks on takes nothing with it', async (t) => {
  const site = await startTestSite(t, { '/': 'asks' })
  for (let round = 0; round < 5; round++) {
    const page = await window.open()
    await page.load(site.url('/'))
    void (await page.web(site.url('/'))).evaluate('for (;;) alert()').catch(() => {})
    await page.event('onJsAlert')
    await page.run(({ view }) => {
      view.close()
      // What it had asked just before arrives after it has gone.
      return new Promise((resolve) => setTimeout(resolve, 50))
    })
  }
})

test('a page learns its place only when the person allows it, and may fill the clipboard after a click', async (t) => {
  const site = await startTestSite(t, {
    '/': `<button onclick="navigator.clipboard.writeText('copied').then(() => { document.title = 'copied' })">copy</button>
      <script>const locate = () => new Promise((resolve) => navigator.geolocation.getCurrentPosition(
        ({ coords }) => resolve(coords.latitude), ({ code }) => resolve('refused ' + code)))</script>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await web.setGeolocation({ latitude: 52, longitude: 13 })
  assert.equal(await web.evaluate('locate()'), 'refused 1')
  assert.deepEqual(await page.event('onGeolocationPermissionsShowPrompt'), [site.origin])
  await page.run(({ answers }) => {
    answers.onGeolocationPermissionsShowPrompt = (_, origin) => ({ allow: true, origin, retain: false })
  })
  assert.equal(await web.evaluate('locate()'), 52)
  await page.focus()
  await web.click('button')
  await page.event('onTitleChanged', 'copied')
})

test('a site keeps files of its own without asking, also while nobody sees its page', async (t) => {
  const site = await startTestSite(t, { '/': 'files' })
  const page = await window.open()
  await page.run(({ view }) => view.place(undefined))
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  assert.equal(await web.evaluate(async () => (await navigator.storage.getDirectory()).kind), 'directory')
})

test('a part of a page fills the screen and goes back', async (t) => {
  const site = await startTestSite(t, {
    '/': '<button onclick="document.body.requestFullscreen()">open</button>',
  })
  const page = await window.open()
  await page.run(({ view }) => view.place({ left: 50, top: 50, width: 300, height: 300 }))
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  const width = () => page.run(({ view }) => view.evaluateJavascript('innerWidth'))
  await web.click('button')
  await page.event('onEnterFullscreen')
  await web.waitForFunction(() => innerWidth === 1000)
  await web.evaluate(() => document.exitFullscreen())
  await page.event('onExitFullscreen')
  await web.waitForFunction(() => innerWidth === 300)
  assert.equal(await width(), 300)
})

test('a page gets the file that the person has chosen', async (t) => {
  const site = await startTestSite(t, {
    '/': `<input type="file" onchange="this.files[0].text().then((text) => { document.title = text })">`,
  })
  const file = join(mkdtempSync(join(tmpdir(), 'vexlan-chosen-')), 'chosen.txt')
  writeFileSync(file, 'chosen by hand')
  t.after(() => rmSync(dirname(file), { recursive: true }))
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  const [chooser] = await Promise.all([web.waitForFileChooser(), web.click('input')])
  await chooser.accept([file])
  await page.event('onTitleChanged', 'chosen by hand')
})
