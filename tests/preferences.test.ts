import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { type TestContext, test } from 'node:test'
import { openBrowser } from '../host/browser.ts'
import { buildTestWindow } from './build_test_window.ts'
import type { TestPreferences } from './preferences_window.ts'
import { newProfile } from './test_browser.ts'

declare const testPreferences: TestPreferences

async function openPreferences(t: TestContext, profile: string, program: string) {
  const browser = await openBrowser({ headless: true, urls: [], profile }, program)
  if (!browser) throw new Error('another browser has this profile')
  t.after(() => browser.close())
  await browser.window.waitForSelector('[data-startup="ready"]')
  return browser
}

test('the next start finds what was chosen', async (t) => {
  const profile = newProfile()
  const program = await buildTestWindow('tests/preferences_window.ts')
  t.after(() => rmSync(program, { recursive: true }))

  const first = await openPreferences(t, profile, program)
  assert.deepEqual(await first.window.evaluate(() => testPreferences.read()), ['automatic', true])
  await first.window.evaluate(() => testPreferences.choose())
  await first.close()

  const second = await openPreferences(t, profile, program)
  assert.deepEqual(await second.window.evaluate(() => testPreferences.read()), ['forceDesktop', false])
})
