import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const press = async (window: Page, selector: string) => window.locator(selector).click()
const group = '[data-testid^="sidebar-tab-group-"]'

test('tabs stand in a strip from the second one on; a mouse that rests on one sees what is in it', async (t) => {
  const site = await startTestSite(t, {
    '/a': '<title>First page</title>',
    '/b': '<title>Second page</title>',
  })
  const { window } = await openTestBrowser(t, { urls: [site.url('/a'), site.url('/b')] })
  const strip = '[data-testid="browser-desktop-tab-strip"]'
  const tab = (title: string) => `[data-testid^="tab-"] ::-p-text(${title})`
  await window.waitForSelector(`${strip} [data-active="true"] ::-p-text(Second page)`)
  const preview = '[data-testid^="browser-desktop-tab-preview-"]'
  const first = await window.waitForSelector(tab('First page'))
  // A tab that comes below a mouse at rest shows nothing.
  await window.evaluate((strip) => {
    const cover = document.createElement('div')
    cover.id = 'cover'
    cover.style.cssText = 'position: fixed; inset: 0; z-index: 9999'
    document.querySelector(strip)?.append(cover)
  }, strip)
  const { x, y, width, height } = (await first?.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  await window.mouse.move(x + width / 2, y + height / 2)
  await window.evaluate(async () => {
    document.querySelector('#cover')?.remove()
    await new Promise((resolve) => setTimeout(resolve, 700))
  })
  assert.equal(await window.$(preview), null)
  // A hand moves a mouse by more than one step.
  for (let step = 1; (await window.$(`${preview} ::-p-text(First page)`)) === null; step++) {
    await window.mouse.move(x + width / 2 + (step % 2), y + height / 2)
    await drawn(window)
  }
  await press(window, tab('First page'))
  await window.waitForSelector(preview, { hidden: true })
  await window.waitForSelector(`${strip} [data-active="true"] ::-p-text(First page)`)

  // In a narrow strip, a few tabs are many.
  await window.$eval(strip, (element) => {
    ;(element as HTMLElement).style.width = '250px'
  })
  await press(window, '[data-testid="new-tab"]')
  await window.waitForFunction(() => {
    const [all, front] = ['', ' [data-active="true"]'].map((part) =>
      document.querySelector(`[data-testid="browser-desktop-tab-strip"]${part}`),
    )
    if (!all || !front || all.scrollWidth < all.clientWidth + 80) return false
    const [place, tab] = [all.getBoundingClientRect(), front.getBoundingClientRect()]
    return tab.width > 80 && tab.left >= place.left && tab.right <= place.right
  })
  // All but one.
  for (let left = (await window.$$(`${strip} [data-testid^="tab-"]`)).length; left > 1; left--) {
    await press(window, `${strip} [data-active="true"] [aria-label="Close Tab"]`)
    await window.waitForFunction(
      (count) => document.querySelectorAll('[data-testid^="tab-"]').length < count,
      {},
      left,
    )
  }
  await window.waitForSelector(strip, { hidden: true })
})

test('a tab group is created and renamed in the side bar, and is there after a restart', async (t) => {
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile })
  const { window } = first
  await press(window, '[data-testid="browser-desktop-sidebar-toggle"]')
  await press(window, '[data-testid="browser-desktop-sidebar"] [aria-label="New Tab Group"]')
  await window.waitForSelector('[data-testid="browser-desktop-sidebar-name"]:focus')
  await window.keyboard.type('Holiday')
  await window.keyboard.press('Enter')
  const row = await window.waitForSelector(`${group} ::-p-text(Holiday)`)
  await row?.click({ button: 'right' })
  await window.waitForSelector('[data-testid="browser-desktop-sidebar-name"]:focus')
  await window.keyboard.type('Nowhere')
  await window.keyboard.press('Escape')
  await (await window.waitForSelector(`${group} ::-p-text(Holiday)`))?.click({ button: 'right' })
  await window.waitForSelector('[data-testid="browser-desktop-sidebar-name"]:focus')
  await window.keyboard.type('Travels')
  await window.keyboard.press('Enter')
  await window.waitForSelector(`${group} ::-p-text(Travels)`)
  await first.close()

  const second = await openTestBrowser(t, { profile })
  await press(second.window, '[data-testid="browser-desktop-sidebar-toggle"]')
  await second.window.waitForSelector(`${group} ::-p-text(Travels)`)
})
