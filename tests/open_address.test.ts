import assert from 'node:assert/strict'
import { test } from 'node:test'
import { element, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const icon = `data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'/>`

test('a typed address opens with progress, title and icon, and the keyboard is in its page', async (t) => {
  let finish = () => {}
  const site = await startTestSite(t, {
    '/': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html' })
      response.write(`<title>Opened</title><link rel="icon" href="${icon}"><input autofocus>`)
      finish = () => response.end()
    },
  })
  const { window, chromium } = await openTestBrowser(t)
  const address = await element(window, 'address')
  await address?.type(`127.0.0.1:${site.port}`)
  await address?.press('Enter')
  await window.waitForSelector('progress')
  await window.waitForSelector('::-p-text(Opened)')
  finish()
  await window.waitForSelector('progress', { hidden: true })
  await window.waitForSelector('[data-testid^="tab-"] img')
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  assert.equal(await page.evaluate(() => document.hasFocus()), true)
})

test('who presses a text field while a page has the keyboard types into the field', async (t) => {
  const site = await startTestSite(t, { '/': 'page' })
  const { window } = await openTestBrowser(t)
  const address = await element(window, 'address')
  await address?.type(site.url('/'))
  await address?.press('Enter')
  await window.waitForFunction(() => document.activeElement?.localName === 'controlledframe')
  // The engine does this by itself about every third time.
  await address?.evaluate((field) => {
    const giveBack = () => document.querySelector<HTMLElement>('controlledframe')?.focus()
    field.addEventListener('focus', giveBack, { once: true })
  })
  await address?.click()
  await window.waitForFunction(() => document.activeElement?.localName === 'input')
  await window.keyboard.type('typed')
  assert.equal(await address?.evaluate((field) => (field as HTMLInputElement).value), 'typed')
})
