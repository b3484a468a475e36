import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { KeyInput, Page } from 'puppeteer-core'
import { Database } from '../core/runtime/database.ts'
import type { Browser } from '../host/browser.ts'
import { eventually, patienceMs } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }
const desktop = { width: 1000, height: 800 }

const start = (test: TestContext, options: Parameters<typeof openTestBrowser>[1]) =>
  openTestBrowser(test, { ...options, skipsIntroductions: false })

async function press(window: Page, key: string): Promise<void> {
  await drawn(window)
  await window.locator(`:not([data-arriving="true"] *)[data-testid="${key}"]`).click()
}

function profileAfterFirstRun(): string {
  const profile = newProfile()
  mkdirSync(join(profile, 'support'))
  const record = { initial_setup: { version: 3, completedAtMs: 1 } }
  writeFileSync(join(profile, 'support/onboarding_completion.json'), JSON.stringify(record))
  return profile
}

const recordOf = ({ profile }: Browser) => join(profile.support, 'onboarding_completion.json')

/** What the tab in front shows, by its element. */
const isShown = (window: Page, key: string, timeout = patienceMs) =>
  window.waitForSelector(`[data-testid^="browser-tab-surface"] [data-testid="${key}"]`, { timeout })

/** Out of the introduction. While something else still moves the bar is deaf, and the next swipe counts. */
async function swipeUp(window: Page): Promise<void> {
  const { width, height } = phone
  for (let isDone = false; !isDone; ) {
    await window.mouse.move(width / 2, height - 36)
    await window.mouse.down()
    await window.mouse.move(width / 2, height / 2, { steps: 12 })
    await window.mouse.up()
    isDone = await window
      .waitForSelector('[data-testid="workspace-scene-overview"]', { timeout: 5000 })
      .then(() => true)
      .catch(async () => !(await window.$('[data-testid="onboarding"]')))
  }
}

function seenGuides(profile: string): unknown[] {
  const db = new Database(join(profile, 'support', 'vexlan.sqlite'))
  try {
    return db.all('SELECT key FROM seen_guide')
  } finally {
    db.close()
  }
}

for (const size of [phone, desktop]) {
  test(`the first run at ${size.width} pixels: terms first, then the address, then the first tab`, async (t) => {
    const site = await startTestSite(t, { '/': '<title>Asked for</title>hello' })
    const profile = newProfile()
    const browser = await start(t, { profile, size, urls: [site.url('/')] })
    const { window, chromium } = browser
    await isShown(window, 'onboarding-step-0')
    const opened = () => chromium.targets().some((target) => target.url() === site.url('/'))

    // The terms can be read, and nothing else.
    await press(window, 'onboarding-link-privacy-policy')
    await window.waitForSelector('[data-testid="in-app-view-title"]::-p-text(Privacy Policy)')
    await press(window, 'in-app-view-close')
    await window.waitForSelector('[data-testid="in-app-view"]', { hidden: true })
    await window.keyboard.down('Control')
    await window.keyboard.press('t')
    await window.keyboard.up('Control')
    assert.equal(await window.$('[data-testid="new-tab"], [data-testid="browser-bottom-bar"]'), null)
    assert.equal(opened(), false)
    assert.equal(existsSync(recordOf(browser)), false)

    await press(window, 'onboarding-welcome-continue')
    while (!opened()) await pause(20)
    await eventually(() => {
      const { initial_setup: record } = JSON.parse(readFileSync(recordOf(browser), 'utf8'))
      return [record.version, record.consentDocVersion, record.consentAgreedAtMs === record.completedAtMs]
    }, [3, '2026-08', true])

    // Back to the introduction, through the keys that work from now on.
    await window.waitForSelector('[data-testid="new-tab"], [data-testid="browser-bottom-bar"]')
    // The address may have opened before or behind its tab.
    for (let place = 2, isBack = false; !isBack; place = (place % 3) + 1) {
      await window.keyboard.down('Control')
      await window.keyboard.press(`${place}` as KeyInput)
      await window.keyboard.up('Control')
      isBack = await isShown(window, 'onboarding-step-1', 5000).then(
        () => true,
        () => false,
      )
    }
    await press(window, 'onboarding-browser-continue')
    await press(window, 'onboarding-source-option-friendReferral')
    await press(window, 'onboarding-source-continue')
    // Nobody has to sign in, and the page for it can be left.
    await press(window, 'onboarding-login-sign-in')
    await press(window, 'account-auth-back')
    await press(window, 'onboarding-login-later')
    await isShown(window, 'onboarding-step-4')
    if (size === phone) await swipeUp(window)
    else await press(window, 'onboarding-gesture-complete')
    await isShown(window, 'start-page-introduction')
    await window.waitForSelector('[data-testid^="onboarding"]', { hidden: true })
    const guides = ['Quick Q&A', ...(size === phone ? ['Browse with gestures', 'Open the Options Menu'] : [])]
    // One after the other, and never again.
    for (const title of guides) {
      await window.waitForSelector(`[role="dialog"]::-p-text(${title})`)
      if (size === desktop) {
        // Whoever knows where to go needs no guide.
        await pressKey(window, 'Control+l')
        await window.keyboard.type('hello')
        await window.waitForFunction(() => (document.activeElement as HTMLInputElement).value === 'hello')
        await window.waitForSelector('[data-testid="feature-guide-callout-scrim"]', { hidden: true })
        continue
      }
      if (title !== 'Open the Options Menu') {
        await press(window, 'feature-guide-callout-close')
        continue
      }
      // The press that a guide asks for reaches the button below it.
      const button = await window.waitForSelector('[data-testid="browser-bottom-bar-menu-trigger"]')
      const { x = 0, y = 0, width = 0, height = 0 } = (await button?.boundingBox()) ?? {}
      await drawn(window)
      await window.mouse.click(x + width / 2, y + height / 2)
      await window.waitForSelector('[data-testid="settings"]')
    }
    while (seenGuides(profile).length < guides.length) await pause(20)
    await pressKey(window, 'Control+J')
    await window.waitForSelector('[role="dialog"]::-p-text(Add an AI provider)')
    await press(window, 'feature-guide-callout-close')
    while (seenGuides(profile).length === guides.length) await pause(20)
    await browser.close()

    const second = await start(t, { profile, size })
    await isShown(second.window, 'start-page-introduction')
    await drawn(second.window)
    assert.equal(await second.window.$('[data-testid="feature-guide-callout-scrim"]'), null)
  })
}

test('whoever declines ends the browser and is asked again', async (t) => {
  const profile = newProfile()
  const first = await start(t, { profile })
  await press(first.window, 'onboarding-welcome-decline')
  await first.closed
  assert.equal(existsSync(recordOf(first)), false)
  const second = await start(t, { profile })
  await isShown(second.window, 'onboarding-step-0')
  // Also who has agreed, and goes back to it.
  await press(second.window, 'onboarding-welcome-continue')
  await isShown(second.window, 'onboarding-step-1')
  await press(second.window, 'onboarding-back')
  await press(second.window, 'onboarding-welcome-decline')
  await second.closed
  const third = await start(t, { profile })
  await isShown(third.window, 'onboarding-step-0')
})

test('a press beside a guide ends it and reaches the page that it lies over, and so does what is typed next', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>read</title><input style="position: fixed; inset: 0; width: 100%; height: 100%" oninput="document.title = value">',
  })
  const { window, chromium } = await start(t, {
    profile: profileAfterFirstRun(),
    urls: [site.url('/')],
    size: phone,
  })
  await window.waitForSelector('[data-testid="feature-guide-callout-scrim"]')
  // The engine drops what is pressed in a frame that has only just moved.
  await window.evaluate(async () => {
    const placeOf = () => JSON.stringify(document.querySelector('controlledframe')?.getBoundingClientRect())
    for (let place = placeOf(), since = performance.now(); performance.now() - since < 1000; ) {
      await new Promise((resolve) => requestAnimationFrame(resolve))
      if (placeOf() !== place) [place, since] = [placeOf(), performance.now()]
    }
  })
  await window.mouse.click(200, 400)
  await window.waitForSelector('[data-testid="feature-guide-callout-scrim"]', { hidden: true })
  await eventually(() => window.evaluate(() => document.activeElement?.localName), 'controlledframe')
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  await page.waitForSelector('input:focus')
  await window.keyboard.type('hello')
  await eventually(() => page.title(), 'hello')
})

test('a finger that taps the address bar below a guide opens it', async (t) => {
  const { window } = await start(t, { profile: profileAfterFirstRun(), size: phone })
  await window.waitForSelector('[data-testid="feature-guide-callout-scrim"]')
  await drawn(window)
  await window.touchscreen.tap(phone.width / 2, phone.height - 36)
  await window.waitForSelector('[data-testid="browser-address-bar-editable"]:focus')
})

test('who types an address at once ends the guide that has come over its field, and loses no letter', async (t) => {
  const { window } = await start(t, { profile: profileAfterFirstRun() })
  await window.waitForSelector('[data-testid="feature-guide-callout-scrim"]')
  await window.keyboard.type('hello')
  await window.waitForFunction(() => (document.activeElement as HTMLInputElement).value === 'hello')
})
