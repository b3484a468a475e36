import assert from 'node:assert/strict'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { element, newProfile, openTestBrowser } from './test_browser.ts'

test('a browser whose data cannot be opened says so, and starts once the person lets it clear them', async (context) => {
  const profile = newProfile()
  mkdirSync(join(profile, 'support', 'vexlan.sqlite'), { recursive: true })
  const { window } = await openTestBrowser(context, { profile })
  const clear = await element(window, 'clear-local-data')

  await clear?.click()
  await element(window, 'confirm-clear-local-data')
  await window.keyboard.press('Escape')
  await window.waitForSelector('[role="alertdialog"]', { hidden: true })
  assert.ok(await window.$('[data-startup="failed"]'))

  await clear?.click()
  await (await element(window, 'confirm-clear-local-data'))?.click()
  await element(window, 'app-startup-ready')
})
