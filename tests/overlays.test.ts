import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const playingPage = `<input autofocus><canvas></canvas><video muted autoplay></video><script>
  const context = document.querySelector('canvas').getContext('2d')
  setInterval(() => context.fillRect(Math.random() * 90, 0, 9, 9), 20)
  const video = document.querySelector('video')
  video.srcObject = context.canvas.captureStream()
  video.onpause = () => { document.body.dataset.stopped = '' }
</script>`

/** What lies over the page, from the lowest to the top, and what has the focus. */
function overlays(window: Page) {
  return window.evaluate(() => ({
    open: [...document.querySelectorAll('[role="dialog"], [role="alertdialog"]')].map(({ role }) => role),
    focus: document.activeElement?.getAttribute('data-testid') ?? document.activeElement?.localName,
  }))
}

test('each Back closes only the top overlay, and at last the page, which never stopped, has the focus', async (t) => {
  const site = await startTestSite(t, { '/': playingPage })
  const pages = await openPageWindow('tests/overlay_window.tsx')
  const { window } = pages.browser
  const view = await pages.open()
  await view.load(site.url('/'))
  const page = await view.web(site.url('/'))
  await page.click('input')

  await window.evaluate('testOverlays.openSheet()')
  const ask = await window.waitForSelector('[data-testid="ask"]')
  const focusWhileCovered = await page.evaluate(() => document.hasFocus())
  await ask?.press('Enter')
  await window.waitForSelector('[role="alertdialog"]')

  await window.keyboard.press('Escape')
  await window.waitForSelector('[role="alertdialog"]', { hidden: true })
  const afterFirst = await overlays(window)
  await window.mouse.click(500, 100, { button: 'back' })
  await window.waitForSelector('[role="dialog"]', { hidden: true })
  await page.keyboard.type('goes on')
  assert.deepEqual(
    {
      focusWhileCovered,
      afterFirst,
      afterSecond: await overlays(window),
      page: await page.evaluate(() => ({
        hasFocus: document.hasFocus(),
        typed: document.querySelector('input')?.value,
        hasStopped: 'stopped' in document.body.dataset,
      })),
    },
    {
      focusWhileCovered: false,
      afterFirst: { open: ['dialog'], focus: 'ask' },
      afterSecond: { open: [], focus: 'controlledframe' },
      page: { hasFocus: true, typed: 'goes on', hasStopped: false },
    },
  )
})
