import assert from 'node:assert/strict'
import { test } from 'node:test'
import { drawn, openTestBrowser } from './test_browser.ts'

test('without a public site, this computer has the legal pages, and About says that there are no releases to look for', async (t) => {
  const { window, chromium } = await openTestBrowser(t)
  const press = (name: string) => window.locator(`[data-testid="${name}"]:not([inert] *)`).click()
  await press('settings')
  await press('browser-settings-category-11')
  await window.waitForSelector('[data-testid="about-version"]::-p-text(v0.1.0)')
  await drawn(window)
  await press('about-check-updates-row')
  await window.waitForSelector('::-p-text(No public site has been set)')
  await drawn(window)
  await press('release-notes-dismiss')
  await window.waitForSelector('[data-testid="release-notes-message"]', { hidden: true })
  await press('about-close')
  await window.waitForSelector('[data-testid="about-panel"]', { hidden: true })
  await press('browser-settings-category-12')
  const page = await chromium.waitForTarget((target) => target.url().includes('third-party-sharing-list'))
  assert.equal(page.url(), 'http://site.vexlan.localhost/legal/third-party-sharing-list.html?lang=en')
  await window.waitForSelector('[data-testid="browser-settings-panel"]', { hidden: true })
  // Its title stands on its tab.
  await window.waitForSelector('::-p-text(Third-Party Information Sharing List)')
})
