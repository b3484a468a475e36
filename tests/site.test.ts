import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openTestBrowser, patienceMs } from './test_browser.ts'

test('the legal lists of the settings open in a tab, from this computer', async (t) => {
  const { window, chromium } = await openTestBrowser(t)
  const press = (name: string) => window.locator(`[data-testid="${name}"]:not([inert] *)`).click()
  await press('settings')
  await press('browser-settings-category-12')
  const page = await chromium.waitForTarget((target) => target.url().includes('third-party-sharing-list'), {
    timeout: patienceMs,
  })
  assert.equal(page.url(), 'http://site.vexlan.localhost/legal/third-party-sharing-list.html?lang=en')
  await window.waitForSelector('[data-testid="browser-settings-panel"]', { hidden: true })
  // Its title stands on its tab.
  await window.waitForSelector('::-p-text(Third-Party Information Sharing List)')
})
