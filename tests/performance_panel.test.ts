import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { pressKey } from './person_keys.ts'
import { drawn, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const page = `<meta name="viewport" content="width=device-width"><style>button { position: fixed; inset: 0; width: 100% }</style>
<button onclick="document.title = 'pressed'">press</button>`

const panel = '[data-testid="performance-hud"]'

/** The figures of one row. */
const readRow = (window: Page, name: string) =>
  window.$$eval(
    `${panel} tr`,
    (rows, wanted) => {
      const row = rows.find((each) => each.querySelector('th')?.textContent === wanted)
      return row?.querySelector('td')?.textContent ?? ''
    },
    name,
  )

for (const [width, height, advanced] of [
  [430, 930, 'settings-overview-advanced'],
  [1280, 800, 'browser-settings-category-7'],
] as const) {
  test(`at ${width} pixels the panel shows each frame over a live page, which takes the clicks`, async (t) => {
    const site = await startTestSite(t, { '/': page })
    const { window, chromium } = await openTestBrowser(t, { size: { width, height }, movesAsForPeople: true })
    for (const key of ['settings', advanced, 'settings-performanceMonitor'])
      await window.locator(`[data-testid="${key}"]:not([inert] *)`).click()
    await window.waitForSelector(panel)
    for (const _ of [1, 2]) await pressKey(window, 'Escape')
    await pressKey(window, 'Control+L')
    await window.waitForFunction(() => document.activeElement?.matches('input'))
    await window.keyboard.type(site.url('/'))
    await window.keyboard.press('Enter')
    const shown = await chromium.waitForTarget((target) => target.url() === site.url('/'))
    const live = await shown.asPage()
    await live.waitForSelector('button')
    await drawn(window)

    const count = async () => Number((await readRow(window, 'Jank')).split(' / ')[1])
    while (Number.parseFloat(await readRow(window, 'FPS')) === 0 || (await count()) < 10) await drawn(window)
    // Longer than a frame may be, and short of a pause.
    while (/^0 \//.test(await readRow(window, 'Jank'))) {
      await window.evaluate(() => {
        const end = performance.now() + 100
        while (performance.now() < end);
      })
    }
    const box = await (await window.$(panel))?.boundingBox()
    assert.ok(box)
    const isPressed = () => live.evaluate(() => document.title === 'pressed')
    while (!(await isPressed())) await window.mouse.click(box.x + box.width / 2, box.y + box.height - 20)
  })
}
