import assert from 'node:assert/strict'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { categoryOrder } from '../app/settings/settings_door.ts'
import { readPreference } from '../core/preferences/preferences.ts'
import { Database } from '../core/runtime/database.ts'
import type { Browser } from '../host/browser.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const folder = await buildTestWindow('tests/settings_window.tsx')
after(() => rmSync(folder, { recursive: true }))

const sharedBrowser = shareBrowser()

const key = (name: string) => `[data-testid="${name}"]`
/** One after the other. Pages of our own also stand, inert, on their tabs' cards. */
const press = async (window: Page, ...keys: readonly string[]) => {
  for (const name of keys) await window.locator(`${key(name)}:not([inert] *)`).click()
}
const gone = (window: Page, name: string) => window.waitForSelector(key(name), { hidden: true })

async function load(window: Page, url: string): Promise<void> {
  await press(window, 'browser-desktop-address-field')
  // The keyboard may come from a page.
  await window.waitForSelector(`${key('browser-desktop-address-field')}:focus`)
  await window.keyboard.type(url)
  await window.keyboard.press('Enter')
}

test('a page that is opened from the settings is seen, and no address field over it', async (t) => {
  const { window } = await sharedBrowser(t)
  await press(window, 'browser-desktop-menu', 'settings')
  await press(window, 'browser-settings-category-11', 'about-release-notes-row')
  await gone(window, 'browser-settings-panel')
  await window.waitForSelector(key('release-notes-page'))
  assert.equal(await window.$(`${key('browser-desktop-address-field')}:focus`), null)
})

test('a screen reader hears which panel has opened, and begins there', async (t) => {
  const { window } = await sharedBrowser(t)
  const nameOfFocus = () =>
    window.evaluate(() => {
      const dialog = document.activeElement?.closest('[role="dialog"]')
      return dialog?.ariaLabelledByElements?.[0]?.textContent ?? dialog?.ariaLabel
    })
  const names = { downloads: 'Downloads', extensions: 'Extensions', learning: 'Learning' }
  for (const [id, name] of Object.entries(names)) {
    await press(window, 'browser-desktop-menu')
    await window.locator(`[role="menuitem"]${key(id)}`).click()
    await eventually(nameOfFocus, name)
    await window.keyboard.press('Escape')
    await eventually(nameOfFocus, undefined)
  }
})

test('a search finds the pane, and a press beside the panel stores what was switched off there', async (t) => {
  const shown: string[] = []
  const other = await startTestSite(t, {
    '/': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'id=1; SameSite=None; Secure' })
        .end(),
    '/frame': ({ headers }, response) => {
      shown.push(headers.cookie ?? 'none')
      response.end()
    },
  })
  const otherOrigin = other.origin.replace('127.0.0.1', 'localhost')
  const site = await startTestSite(t, { '/': `<iframe src="${otherOrigin}/frame"></iframe>` })
  const frameLoads = async (count: number) => {
    while (shown.length < count) await pause(20)
  }
  const profile = newProfile()
  const { window, close } = await openTestBrowser(t, { profile })
  await press(window, 'settings', 'browser-settings-category-2')
  const panelWidth = () => window.$eval(key('browser-settings-panel'), (panel) => panel.clientWidth)
  const widthBefore = await panelWidth()
  // The settings stay as they are while what lies below them changes.
  for (const bar of ['browser-bottom-bar', 'browser-desktop-toolbar']) {
    await press(window, 'browser-settings-disable-desktop-layout')
    await window.waitForSelector(key(bar))
    assert.equal(await panelWidth(), widthBefore)
  }
  await press(window, 'browser-settings-search-input')
  await window.keyboard.type(' COOKIE ')
  await press(window, 'settings-overview-privacy', 'browser-webview-setting-thirdPartyCookies')
  await window.mouse.click(10, 400)
  await gone(window, 'browser-settings-panel')
  await load(window, `${otherOrigin}/`)
  await window.waitForFunction(() => document.title !== '')
  await load(window, site.url('/'))
  await frameLoads(1)
  await close()

  await openTestBrowser(t, { profile, urls: [site.url('/')] })
  await frameLoads(2)
  assert.deepEqual(new Set(shown), new Set(['none']))
})

test('what was chosen right before the window closes is stored, whoever closes it', async (t) => {
  const ways = {
    titleBar: ({ window }: Browser) => window.close({ runBeforeUnload: true }),
    host: ({ close }: Browser) => close(),
  }
  for (const [name, end] of Object.entries(ways)) {
    const profile = newProfile()
    const browser = await openTestBrowser(t, { profile, size: { width: 430, height: 930 } })
    const trigger = 'browser-settings-field-search_engine-trigger'
    const option = 'browser-settings-field-search_engine-option-BrowserSearchEngine.google'
    await press(browser.window, 'settings', 'settings-overview-general', trigger, option)
    await end(browser)
    await browser.closed
    const db = new Database(join(profile, 'support', 'vexlan.sqlite'))
    assert.equal(readPreference(db, 'searchEngine'), 'google', name)
    db.close()
  }
})

test('after a restart the settings open with what was chosen, and show nothing else first', async (t) => {
  const profile = newProfile()
  const size = { width: 430, height: 930 }
  const before = await openTestBrowser(t, { profile, size })
  const trigger = 'browser-settings-field-search_engine-trigger'
  const option = 'browser-settings-field-search_engine-option-BrowserSearchEngine.google'
  await press(before.window, 'settings', 'settings-overview-general', trigger, option)
  await before.close()

  const { window } = await openTestBrowser(t, { profile, size })
  const row = `${key('settings-overview-general')}:not([inert] *)`
  const firstSeen = window.evaluate(
    (selector) =>
      new Promise((resolve) => {
        const look = () => {
          const text = document.querySelector(selector)?.textContent
          if (text) resolve(text)
        }
        new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
      }),
    row,
  )
  await press(window, 'settings')
  assert.equal(await firstSeen, 'GeneralGoogle')
})

test('what a feature adds has its place in every layout, is found and is reset with the rest', async (t) => {
  const { window } = await openTestBrowser(t, { folder })
  const heard = () => window.evaluate(() => (globalThis as unknown as { heard: string[] }).heard)

  await press(window, 'settings', 'browser-settings-category-6', 'scripts-row', 'browser-ai-extensions-back')
  await press(window, 'scripts-row')
  await window.waitForSelector(`${key('browser-settings-panel')} ${key('scripts-page')}`)
  await press(window, 'browser-settings-category-9')
  await eventually(heard, ['contact'])
  await press(window, 'browser-settings-category-4')
  await window.waitForSelector('::-p-text(Could not open browser defaults)')

  await window.setViewport({ width: 700, height: 900 })
  await press(window, 'browser-settings-search-input')
  await window.keyboard.type('userscripts')
  const lastHit = () =>
    window.$$eval('[data-testid^="settings-overview-"]', (rows) => rows.at(-1)?.textContent)
  await eventually(lastHit, 'AI & ScriptsAI assistant on')

  await window.setViewport({ width: 430, height: 930 })
  await press(window, 'settings-overview-aiExtensions', 'scripts-row')
  await window.waitForSelector(`${key('scripts-page')} ::-p-text(No scripts yet)`)
  await window.keyboard.press('Escape')
  await gone(window, 'scripts-page')

  await press(window, 'browser-settings-up', 'settings-theme-dark', 'settings-overview-advanced')
  await press(window, 'browser-settings-reset', 'browser-settings-reset-confirm')
  await window.waitForSelector('::-p-text(Browser settings restored)')
  await window.waitForSelector('html[data-theme=system]')
  await eventually(heard, ['contact', 'reset'])
})

test('clearing the cache gives its room back, and nobody is signed out', async (t) => {
  const requests: (string | undefined)[] = []
  const site = await startTestSite(t, {
    '/': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'session=1; Max-Age=9999' })
      response.end('<title>Site</title><script src="/large.js"></script>')
    },
    '/large.js': ({ headers }, response) => {
      requests.push(headers.cookie)
      response.writeHead(200, { 'content-type': 'text/javascript', 'cache-control': 'max-age=9999' })
      response.end(`/*${'x'.repeat(12_000_000)}*/document.title = 'Loaded'`)
    },
  })
  const { window } = await sharedBrowser(t, { urls: [site.url('/')] })
  await window.waitForSelector('::-p-text(Loaded)')
  await press(window, 'new-tab', 'settings', 'browser-settings-category-0')
  const total = async () => {
    const figure = await window.waitForSelector(`${key('storage-page')} ::-p-text( MB)`)
    return Number.parseFloat((await figure?.evaluate((text) => text.textContent)) ?? '')
  }
  // The engine writes what it keeps when it has time.
  while ((await total()) < 11) await press(window, 'storage-refresh')
  const before = await total()
  await press(window, 'storage-clear-cache', 'storage-clear-confirm')
  await gone(window, 'storage-clear-confirm')
  await window.waitForSelector(`${key('storage-clear-cache')}:not([aria-disabled])`)
  await eventually(async () => before - (await total()) > 11, true)
  await press(window, 'browser-settings-close')
  await load(window, site.url('/'))
  while (requests.length < 2) await pause(20)
  assert.deepEqual(requests, ['session=1', 'session=1'])
})

test('a change of theme gives every part its new colour at once, below the fading picture of the old ones', async (t) => {
  const { window } = await sharedBrowser(t, { anyLook: true })
  await press(window, 'settings')
  await window.waitForSelector(key('settings-theme-dark'))
  const changed = window.evaluate(async () => {
    // Headings may come and go meanwhile, colours not.
    const colours = () => {
      const headings = Array.from(document.querySelectorAll('h1, h2'), (each) => getComputedStyle(each).color)
      return [...new Set(headings)].sort()
    }
    const root = document.documentElement
    await new Promise((resolve) =>
      new MutationObserver(resolve).observe(root, { attributeFilter: ['data-theme'] }),
    )
    const first = colours()
    const isOldOne = ({ effect }: Animation) =>
      (effect as KeyframeEffect).pseudoElement === '::view-transition-old(root)'
    while (!document.getAnimations().some(isOldOne)) await new Promise(requestAnimationFrame)
    while (document.getAnimations().some(isOldOne)) await new Promise(requestAnimationFrame)
    return { first, last: colours() }
  })
  await press(window, 'settings-theme-dark')
  const { first, last } = await changed
  assert.deepEqual(first, last)
  await press(window, 'browser-settings-close')
})

test('the last place of the glass slider is the one that is stored', async (t) => {
  const { window, profile } = await sharedBrowser(t, { anyLook: true })
  await press(window, 'settings', 'browser-settings-category-2')
  await press(
    window,
    'browser-settings-field-glass_style-trigger',
    'browser-settings-field-glass_style-option-BrowserGlassStyle.liquid',
  )
  const slider = await window.waitForSelector(`${key('browser-settings-glass-transparency')} input`)
  await slider?.focus()
  await Promise.all(Array.from({ length: 5 }, () => window.keyboard.press('ArrowRight')))
  const path = join(profile.support, 'glassTransparency.txt')
  while (!existsSync(path) || readFileSync(path, 'utf8') !== '0.45') await pause(20)
  await press(window, 'browser-settings-close')
})

test('on a phone, Back leads to the overview and out, and a choice is stored while the settings are still open', async (t) => {
  const { window, profile } = await sharedBrowser(t, { size: { width: 430, height: 930 }, anyLook: true })
  await press(window, 'settings', 'settings-overview-general')
  const choose = (field: string, option: string) =>
    press(
      window,
      `browser-settings-field-${field}-trigger`,
      `browser-settings-field-${field}-option-${option}`,
    )
  await choose('search_engine', 'BrowserSearchEngine.google')
  const db = new Database(join(profile.support, 'vexlan.sqlite'))
  t.after(() => db.close())
  while (readPreference(db, 'searchEngine') !== 'google') await pause(50)

  await choose('language', 'AppLanguagePreference.zh')
  await window.waitForSelector('html[lang=zh-CN]')
  await drawn(window)
  await window.keyboard.press('Escape')
  await window.waitForSelector(`${key('browser-settings-segment-overview')}[aria-checked="true"]`)
  const general = () => window.$eval(key('settings-overview-general'), (row) => row.textContent)
  await eventually(general, '通用Google')
  await window.keyboard.press('Escape')
  await gone(window, 'browser-settings')
  // The overview stands behind, drawn before the change.
  await window.waitForSelector('[data-testid^="browser-tab-card-transform-"] [aria-label="首页"]')
})

test('the settings look as the window wants them, whatever size it had when they were opened', async (t) => {
  const desktop = { width: 1280, height: 800 }
  const phone = { width: 430, height: 930 }
  for (const [before, after] of [
    [desktop, phone],
    [phone, desktop],
  ] as const) {
    const { window } = await sharedBrowser(t, { size: before, anyLook: true })
    await press(window, 'settings')
    const look = { [desktop.width]: 'browser-settings-panel', [phone.width]: 'browser-settings' }
    for (const { width, height } of [before, after]) {
      await window.setViewport({ width, height })
      const settings = () => window.$eval(key(look[width] ?? ''), ({ clientWidth }) => clientWidth)
      await eventually(settings, width === phone.width ? width : 1040)
    }
    await press(window, 'browser-settings-close')
    for (const name of Object.values(look)) await gone(window, name)
  }
})

test('the search finds every setting by its title, in both languages; Escape empties it first', async (t) => {
  const { window } = await sharedBrowser(t, { anyLook: true })
  const search = async (text: string) => {
    await window.locator(key('browser-settings-search-input')).click({ count: 3 })
    await window.keyboard.sendCharacter(text)
  }
  const choose = async (category: number, field: string, option: string) => {
    const name = `browser-settings-field-${field}`
    await press(
      window,
      `browser-settings-category-${category}`,
      `${name}-trigger`,
      `${name}-option-${option}`,
    )
  }
  await press(window, 'settings')
  await choose(2, 'glass_style', 'BrowserGlassStyle.liquid')
  const further = {
    en: { 'clear cache': 'storage', version: 'about', license: 'about', video: 'advanced' },
    zh: { 缓存: 'storage', 版本: 'about', 许可: 'about', 还原: 'advanced', 视频: 'advanced' },
  }
  const elsewhere = {
    en: {
      zoom: 'Page Menu',
      pdf: 'Website Settings',
      Camera: 'Website Settings',
      'home page': 'Edit',
      import: 'Bookmarks',
    },
    zh: { 缩放: '页面菜单', 打印: '网站设置', 摄像头: '网站设置', 主页: '编辑', 导入: '书签' },
  }
  for (const [language, words] of Object.entries(further)) {
    await choose(1, 'language', `AppLanguagePreference.${language}`)
    await window.waitForSelector(`html[lang^=${language}]`)
    const wanted: [title: string, pane: string][] = Object.entries(words)
    for (const pane of [
      'general',
      'appearance',
      'tabsPerformance',
      'privacy',
      'aiExtensions',
      'advanced',
    ] as const) {
      await press(window, `browser-settings-category-${categoryOrder.indexOf(pane)}`)
      const shown = await window.waitForSelector(key(`browser-settings-pane-${pane}-`))
      // The first line of each row; the second one explains it.
      const titles = await shown?.$$eval('[id]:first-child:not(:empty)', (found) =>
        found.map((each) => each.textContent),
      )
      assert.ok(titles?.length)
      for (const title of titles) wanted.push([title, pane])
    }
    for (const [title, pane] of wanted) {
      await search(title)
      await window
        .waitForSelector(key(`settings-overview-${pane}`))
        .catch(() => assert.fail(`nobody finds ${title}`))
    }
    // What is set elsewhere is said to be there.
    for (const [word, place] of Object.entries(elsewhere[language as 'en' | 'zh'])) {
      await search(word)
      await window.waitForSelector(`${key('settings-overview')} [role="status"] ::-p-text(${place})`)
    }
  }
  await window.keyboard.press('Escape')
  await window.waitForSelector(`${key('browser-settings-search-input')}:placeholder-shown`)
  await window.keyboard.press('Escape')
  await gone(window, 'browser-settings-panel')
})
