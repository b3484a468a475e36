import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { type TestContext, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { Database } from '../core/runtime/database.ts'
import { eventually } from './eventually.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

interface Shown {
  readonly url: string
  readonly menuItems?: readonly { readonly id: number; readonly label: string }[]
}

/** Another program asks the browser with this profile to show a page over the workspace. */
function showOver(t: TestContext, profile: string, request: Shown) {
  const file = join(profile, 'request.json')
  writeFileSync(file, JSON.stringify({ showTitle: true, menuItems: [], ...request }))
  const args = ['host/main.ts', '--headless', '--profile', profile, '--custom-tab', file]
  const program = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] })
  t.after(() => program.kill())
  return program
}

test('another program shows a page over the workspace and hears what happens to it', async (t) => {
  const cookies: (string | undefined)[] = []
  let isDown = false
  const site = await startTestSite(t, {
    '/': (request, response) => {
      if (isDown) return response.destroy()
      cookies.push(request.headers.cookie)
      response.writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'seen=yes; max-age=600' })
      response.end('<title>For a program</title><a id=other href="demo:thing">elsewhere</a>')
    },
  })
  const profile = newProfile()
  const { window, chromium } = await openTestBrowser(t, { profile })
  const menuItems = [{ id: 7, label: 'Save for Later' }]
  const program = showOver(t, profile, { url: site.url('/'), menuItems })
  const ended = once(program, 'exit')
  const reports: unknown[] = []
  createInterface(program.stdout).on('line', (line) => reports.push(Object.values(JSON.parse(line))))
  const heard = async (count: number) => {
    while (reports.length < count) await pause(20)
    return reports.splice(0)
  }
  const press = async (key: string) => {
    await drawn(window)
    await window.locator(`[data-testid="${key}"]:not([aria-disabled])`).click()
  }

  assert.deepEqual(await heard(2), [
    ['navigation', 'started'],
    ['navigation', 'finished'],
  ])
  await window.waitForSelector('[data-testid="in-app-view-title"]::-p-text(For a program)')
  await press('in-app-view-more')
  await press('caller-7')
  assert.deepEqual(await heard(1), [['menuAction', { id: 7, url: site.url('/') }]])
  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  await page.locator('#other').click()
  assert.deepEqual(await heard(1), [['openExternal', 'demo:thing']])

  isDown = true
  await press('in-app-view-reload')
  assert.deepEqual(await heard(2), [
    ['navigation', 'started'],
    ['navigation', 'failed'],
  ])
  isDown = false
  await press('browser-load-error-retry')
  assert.deepEqual(await heard(2), [
    ['navigation', 'started'],
    ['navigation', 'finished'],
  ])
  const db = new Database(join(profile, 'support', 'vexlan.sqlite'))
  t.after(() => db.close())
  assert.deepEqual(db.all('SELECT url FROM visit'), [])

  await press('in-app-view-more')
  await press('open-browser')
  assert.deepEqual(await heard(2), [['openBrowser', site.url('/')], ['close']])
  assert.deepEqual(await ended, [0, null])
  await window.waitForSelector('[data-testid="new-tab"]')
  while (cookies.length < 3) await pause(20)
  assert.deepEqual(cookies, [undefined, 'seen=yes', 'seen=yes'])
})

test('a page over the workspace lets the person sign in, asks them, and gives them its files', async (t) => {
  const site = await startTestSite(t, {
    '/': (request, response) => {
      const isKnown = request.headers.authorization === `Basic ${btoa('ada:secret')}`
      if (!isKnown)
        response.writeHead(401, { 'www-authenticate': 'Basic realm="inside"' }).end('Unauthorized')
      else response.writeHead(200, { 'content-type': 'text/html' }).end('<a href="/report.bin">report</a>')
    },
    '/report.bin': (_, response) => {
      response.writeHead(200, { 'content-type': 'application/octet-stream' }).end('figures')
    },
  })
  const profile = newProfile()
  const { window, chromium } = await openTestBrowser(t, { profile, size: { width: 1280, height: 800 } })
  const press = async (key: string) => {
    await drawn(window)
    await window.locator(`[data-testid="${key}"]:not([aria-disabled])`).click()
  }
  showOver(t, profile, { url: site.url('/'), menuItems: [{ id: 1, label: 'Keep this page '.repeat(12) }] })
  await press('browser-web-sign-in-username')
  await window.keyboard.type('ada')
  await press('browser-web-sign-in-password')
  await window.keyboard.type('secret')
  await press('browser-web-sign-in-accept')

  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  await page.waitForSelector('a')
  const confirmed = page.evaluate(() => confirm('Sure?'))
  await press('browser-web-confirm-accept')
  assert.equal(await confirmed, true)
  await window.waitForSelector('[data-testid="browser-web-confirm-dialog"]', { hidden: true })
  const refused = page.evaluate(() => confirm('Sure?'))
  await window.waitForSelector('[data-testid="browser-web-confirm-dialog"]')
  await window.keyboard.press('Escape')
  assert.equal(await refused, false)

  await page.locator('a').click()
  await press('browser-download-confirm-accept')
  while (!existsSync(join(profile, 'downloads', 'report.bin'))) await pause(20)

  await press('in-app-view-more')
  const right = (key: string) =>
    window.$eval(`[data-testid="${key}"]`, (each) => each.getBoundingClientRect().right)
  await eventually(
    async () => Math.abs((await right('in-app-view-more')) - (await right('caller-1'))) < 20,
    true,
  )
})

test('a page over the workspace never stands under the name of another, and can be had again after a crash', async (t) => {
  let slowAnswer: ServerResponse | undefined
  const site = await startTestSite(t, {
    '/': '<title>The first</title><a href="/slow">next</a>',
    '/slow': (_, response) => {
      slowAnswer = response
    },
  })
  const slow = site.url('/slow').replace('127.0.0.1', 'localhost')
  const profile = newProfile()
  const { window, chromium } = await openTestBrowser(t, { profile })
  showOver(t, profile, { url: site.url('/') })
  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/'))).asPage()
  const shown = () =>
    window.$$eval('[data-testid="in-app-view-title"], [data-testid="in-app-view-host"]', (texts) =>
      texts.map((each) => each.textContent?.replace(/:\d+$/, '')),
    )
  await eventually(shown, ['The first', '127.0.0.1'])
  await page.evaluate((url) => location.assign(url), slow)
  while (!slowAnswer) await pause(20)
  await window.waitForSelector('[data-testid="in-app-view"] [role="progressbar"]')
  assert.deepEqual(await shown(), ['The first', '127.0.0.1'])
  slowAnswer.writeHead(200, { 'content-type': 'text/html' }).end('<p>No title')
  await eventually(shown, ['Vexlan', 'localhost'])

  slowAnswer = undefined
  const session = await page.createCDPSession()
  session.send('Page.crash').catch(() => {})
  await window.locator('[data-testid="browser-load-error-retry"]').click()
  while (!slowAnswer) await pause(20)
})
