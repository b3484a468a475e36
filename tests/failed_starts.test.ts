import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { openBrowser } from '../host/browser.ts'
import { StartError } from '../host/start_error.ts'
import { eventually } from './eventually.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

test('a host that is killed while its window opens leaves no Chromium, and its profile opens again at once', async (t) => {
  const profile = newProfile()
  const host = spawn(process.execPath, ['host/main.ts', '--headless', '--profile', profile])
  t.after(() => host.kill('SIGKILL'))
  const left = await processOfChromium(profile)
  await pause(1000)
  host.kill('SIGKILL')
  await once(host, 'exit')
  await openTestBrowser(t, { profile })
  // It has ended, but stands in the list of processes until the system looks after it.
  while (isListed(left)) await pause(20)
})

function isListed(processId: number): boolean {
  try {
    return process.kill(processId, 0)
  } catch {
    return false
  }
}

async function processOfChromium(profile: string): Promise<number> {
  for (;;) {
    try {
      return Number(
        readlinkSync(join(profile, 'engine', 'SingletonLock'))
          .split('-')
          .at(-1),
      )
    } catch {
      await pause(20)
    }
  }
}

test('a Chromium that ends at once ends the start, also when the window is still being built', async (t) => {
  const chromium = process.env.CHROMIUM_PATH
  t.after(() => {
    if (chromium === undefined) delete process.env.CHROMIUM_PATH
    else process.env.CHROMIUM_PATH = chromium
  })
  process.env.CHROMIUM_PATH = '/bin/false'
  const options = { profile: newProfile(), headless: true, urls: [] }
  await assert.rejects(
    openBrowser(options, undefined, () => pause(500)),
    StartError,
  )
  const log = readFileSync(join(options.profile, 'support/logs/error/error.log'), 'utf8')
  assert.match(log, /\[FATAL\] \[KOTLIN\] \[AppStartup\] app_startup_failed/)
})

test('a window whose process has gone comes back; one that is lost again at once, with all tabs asleep', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Old page</title>' })
  const { window } = await openTestBrowser(t, { urls: [site.url('/')] })
  const lose = async () => {
    const isLost = new Promise((resolve) => window.once('error', resolve))
    ;(await window.createCDPSession()).send('Page.crash').catch(() => {})
    await isLost
    await window.waitForSelector('[data-startup="ready"]')
  }
  const hasPage = () => window.waitForFunction(() => document.querySelector('controlledframe') !== null)
  // However slow the machine is, the second time is at once.
  t.mock.method(performance, 'now', () => 0)
  await hasPage()
  await lose()
  await hasPage()
  for (const _ of ['second', 'third']) {
    await lose()
    const tabs = '[data-testid="browser-desktop-tab-strip"] [data-testid^="tab-"]'
    await window.waitForSelector(tabs)
    assert.equal((await window.$$(tabs)).length, 2)
    assert.equal(await window.$('controlledframe'), null)
  }
})

test('a window that has lost its program ends the start', async () => {
  const folder = newProfile()
  cpSync('app/assets', folder, { recursive: true })
  const options = { profile: newProfile(), headless: true, urls: [] }
  await assert.rejects(openBrowser(options, folder), /The window's files can't be read/)
})

test('a program that fails before it shows anything gives its reason', async (t) => {
  const folder = newProfile()
  cpSync('app/assets', folder, { recursive: true })
  writeFileSync(join(folder, 'first_parts.json'), '[]')
  writeFileSync(join(folder, 'main.css'), '')
  writeFileSync(join(folder, 'main.js'), 'throw new Error("no <b>luck</b>")')
  const browser = await openBrowser({ profile: newProfile(), headless: true, urls: [] }, folder)
  t.after(() => browser?.close())
  const textOfFailure = () => browser?.window.$eval('[data-startup="failed"]', (page) => page.textContent)
  await eventually(textOfFailure, /no <b>luck<\/b>.*Retry/)
})

test('what nobody catches during the start ends it, and has its line in the log', async (t) => {
  const profile = newProfile()
  const program = `import { run } from './host/main.ts'
    run(() => new Promise(() => setTimeout(() => { throw new TypeError('lost') })))`
  const args = ['--input-type=module', '--eval', program, '--', '--headless', '--profile', profile]
  const host = spawn(process.execPath, args, { stdio: 'ignore' })
  t.after(() => host.kill('SIGKILL'))
  const [code] = await once(host, 'exit')
  const log = readFileSync(join(profile, 'support/logs/error/error.log'), 'utf8')
  assert.equal(code, 1)
  assert.match(log, /app_startup_failed\n {2}error: TypeError\n/)
})
