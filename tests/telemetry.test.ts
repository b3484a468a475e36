import assert from 'node:assert/strict'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { Database } from '../core/runtime/database.ts'
import type { FaultEvent } from '../host/telemetry/fault_event.ts'
import { bindings } from '../protocol/transport.ts'
import { collector, type Told } from '../server/collector/collector.ts'
import { eventually } from './eventually.ts'
import { clickOn, drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { portToKeep } from './test_site.ts'

const timeout = 120_000

/** Somebody who takes what the browser sends, as soon as it listens. Its address is in the profile from the beginning. */
async function withReceivers(test: TestContext, profile: string) {
  const told: Told[] = []
  let requests = 0
  const take = collector((each) => told.push(each))
  let server: Server | undefined
  const port = await portToKeep()
  const listen = async () => {
    server = createServer((request, response) => {
      requests++
      take(request, response)
    }).listen(port, '127.0.0.1')
    await new Promise((resolve) => server?.once('listening', resolve))
  }
  const stop = () => {
    server?.closeAllConnections()
    server?.close()
  }
  test.after(stop)
  await listen()
  const host = `127.0.0.1:${port}`
  mkdirSync(join(profile, 'support'), { recursive: true })
  writeFileSync(
    join(profile, 'support/services.json'),
    JSON.stringify({
      faults: `http://0123456789abcdef0123456789abcdef@${host}/1`,
      analytics: { address: `http://${host}`, appKey: 'A-SH-0123456789' },
      activity: `http://${host}/activity`,
    }),
  )
  return {
    told,
    stop,
    listen,
    requests: () => requests,
    /** Resolves when all of these have come. */
    async hears(...expected: readonly string[]) {
      const names = () => told.map(nameOf)
      const { signal } = test
      while (!expected.every((name) => names().includes(name))) await sleep(50, undefined, { signal })
    },
  }
}

function nameOf({ kind, content }: Told): string {
  if (kind === 'activity') return `${content.kind} ${content.surface ?? content.source}`
  const { eventName, message, exception } = content as Partial<FaultEvent> & { eventName?: string }
  return eventName ?? `${message?.formatted} ${exception?.values[0]?.type}`
}

function agree(profile: string): void {
  const record = { initial_setup: { version: 3, completedAtMs: 1, consentAgreedAtMs: 1 } }
  mkdirSync(join(profile, 'support'), { recursive: true })
  writeFileSync(join(profile, 'support/onboarding_completion.json'), JSON.stringify(record))
}

/** In the window's own program, with somebody's words in its text. */
async function causeError(window: Page, words = ''): Promise<void> {
  await window.evaluate(
    (receive, quoted) => {
      const run = (globalThis as unknown as Record<string, (...details: string[]) => void>)[receive]
      setTimeout(() => run?.('host', `!${quoted}`), 0)
    },
    bindings.receive,
    words,
  )
}

test('errors and violent ends arrive once, also after a restart, with our own places and nobody’s words', {
  timeout,
}, async (t) => {
  const profile = newProfile()
  const { told, hears, listen, stop } = await withReceivers(t, profile)
  stop()
  agree(profile)
  const first = await openTestBrowser(t, { profile })
  await causeError(first.window, 'murmelgneis')
  await causeError(first.window, 'murmelgneis')
  const session = await first.window.createCDPSession()
  await first.core.kill()
  const crash = new Promise((resolve) => first.window.once('error', resolve))
  session.send('Page.crash').catch(() => {})
  await crash
  await first.window.waitForSelector('[data-startup="ready"]')
  first.report(new TypeError('murmelgneis'))
  process.kill(-first.processId, 'SIGKILL')
  await first.closed

  await listen()
  const second = await openTestBrowser(t, { profile })
  const expected = [
    'tarn_unhandled SyntaxError',
    'android_native_crash NativeCrash',
    'android_uncaught_exception TypeError',
  ]
  await hears(...expected, 'app_started')
  const countOf = (name = '') => told.filter((each) => nameOf(each) === name).length
  // Window, core and Chromium.
  await eventually(() => countOf(expected[1]), 3)
  await second.close()
  assert.deepEqual(expected.map(countOf), [1, 3, 1])
  const faults = told.filter(({ kind }) => kind === 'fault')
  const [unhandled] = faults.map(({ content }) => content as unknown as FaultEvent)
  const places = unhandled?.exception.values[0]?.stacktrace?.frames ?? []
  assert.ok(
    places.some(({ filename, lineno }) => filename === 'app/platform/window_link.ts' && lineno > 0),
    JSON.stringify(places),
  )
  assert.doesNotMatch(JSON.stringify(told), /murmelgneis/)
})

test('nothing is told before the person has agreed, then each start and return, and the source once', {
  timeout,
}, async (t) => {
  const profile = newProfile()
  const { told, hears, requests } = await withReceivers(t, profile)
  const first = await openTestBrowser(t, { profile, skipsIntroductions: false, movesAsForPeople: true })
  await causeError(first.window)
  await drawn(first.window)
  assert.deepEqual([existsSync(join(profile, 'support/analytics')), requests()], [false, 0])
  await clickOn(first.window, 'onboarding-welcome-continue')
  await hears('app_started')
  const session = await first.window.createCDPSession()
  const { windowId } = await session.send('Browser.getWindowForTarget')
  for (const windowState of ['minimized', 'normal'] as const) {
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    await first.window.waitForFunction(
      (state) => document.visibilityState === state,
      {},
      windowState === 'normal' ? 'visible' : 'hidden',
    )
  }
  await hears('app_foreground')
  await eventually(() => told.map(nameOf).sort(), ['app_foreground', 'app_started', 'observation main'])
  await first.close()

  const database = () => new Database(join(profile, 'support/vexlan.sqlite'))
  const db = database()
  db.run("INSERT INTO installation (name, value) VALUES ('acquisitionSource', 'friend_referral')")
  db.close()
  const second = await openTestBrowser(t, { profile })
  await hears('source friend_referral')
  await second.close()
  const reported = database().get("SELECT value FROM installation WHERE name = 'acquisitionReported'")
  assert.ok(reported, 'it will not be reported again')
})

test('a start that fails is told too, and Clear Data leaves nothing that waits', { timeout }, async (t) => {
  const profile = newProfile()
  const { hears } = await withReceivers(t, profile)
  agree(profile)
  const db = new Database(join(profile, 'support/vexlan.sqlite'))
  db.execute('PRAGMA user_version = 900')
  db.close()
  const { window } = await openTestBrowser(t, { profile })
  await hears('runtime_initialization_failed InitError.storageMigration')
  await clickOn(window, 'clear-local-data')
  await clickOn(window, 'confirm-clear-local-data')
  await window.waitForSelector('[data-startup="ready"]')
  assert.ok(!existsSync(join(profile, 'support/analytics')))
})
