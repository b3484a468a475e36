import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { test } from 'node:test'
import { buildTestWindow } from './build_test_window.ts'
import type { TestPreferences } from './preferences_window.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'

declare const testPreferences: TestPreferences

test('the next start finds what was chosen', async (t) => {
  const profile = newProfile()
  const folder = await buildTestWindow('tests/preferences_window.ts')
  t.after(() => rmSync(folder, { recursive: true }))

  const first = await openTestBrowser(t, { profile, folder })
  assert.deepEqual(await first.window.evaluate(() => testPreferences.read()), ['automatic', true])
  await first.window.evaluate(() => testPreferences.choose())
  await first.close()

  const second = await openTestBrowser(t, { profile, folder })
  assert.deepEqual(await second.window.evaluate(() => testPreferences.read()), ['forceDesktop', false])
})
