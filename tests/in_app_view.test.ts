import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { Database } from '../core/runtime/database.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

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
  const request = join(profile, 'request.json')
  const menuItems = [{ id: 7, label: 'Save for Later' }]
  writeFileSync(request, JSON.stringify({ url: site.url('/'), showTitle: true, menuItems }))

  const args = ['host/main.ts', '--headless', '--profile', profile, '--custom-tab', request]
  const program = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = once(program, 'exit')
  t.after(() => program.kill())
  const reports: unknown[] = []
  createInterface(program.stdout).on('line', (line) => reports.push(Object.values(JSON.parse(line))))
  const heard = async (count: number) => {
    while (reports.length < count) await pause(20)
    return reports.splice(0)
  }
  const press = async (key: string) => {
    await drawn(window)
    await window.locator(`[data-testid="${key}"]`).click()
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
