import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import type { PageElement } from '../app/webview/page_layer.ts'
import { openBrowser } from '../host/browser.ts'
import { eventually } from './eventually.ts'
import { shownAs } from './notebook_person.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

const press = async (window: Page, selector: string) => window.locator(selector).click()
const group = '[data-testid^="sidebar-tab-group-"]'

test('tabs stand in a strip from the second one on; a mouse that rests on one sees what is in it', async (t) => {
  const site = await startTestSite(t, {
    '/a': '<title>First page</title>',
    '/b': '<title>Second page</title>',
  })
  const { window } = await sharedBrowser(t, { urls: [site.url('/a'), site.url('/b')] })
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
  // It leaves the page uncovered for a mouse that has gone straight there, each time.
  for (const _ of [1, 2]) {
    // A hand moves a mouse by more than one step.
    for (let step = 1; (await window.$(`${preview} ::-p-text(First page)`)) === null; step++) {
      await window.mouse.move(x + width / 2 + (step % 2), y + height / 2)
      await drawn(window)
    }
    await window.mouse.move(x + width / 2, y + 300)
    await window.waitForSelector(preview, { hidden: true })
  }
  await press(window, tab('First page'))
  await window.waitForSelector(preview, { hidden: true })
  await window.waitForSelector(`${strip} [data-active="true"] ::-p-text(First page)`)
  // The menu is that of its card.
  await window.locator(tab('Second page')).click({ button: 'right' })
  await window.waitForSelector('[data-testid="tab-duplicate"]')
  await pressKey(window, 'Escape')
  await window.waitForSelector('[data-testid="tab-duplicate"]', { hidden: true })

  // In a narrow strip, a few tabs are many. The one in front stays in sight, also when it gets narrower still.
  const narrow = (width: string) =>
    window.$eval(strip, (element, width) => (element as HTMLElement).style.setProperty('width', width), width)
  const untilInSight = () =>
    window.waitForFunction(() => {
      const [all, front] = ['', ' [data-active="true"]'].map((part) =>
        document.querySelector(`[data-testid="browser-desktop-tab-strip"]${part}`),
      )
      if (!all || !front || all.scrollWidth < all.clientWidth + 80) return false
      const [place, tab] = [all.getBoundingClientRect(), front.getBoundingClientRect()]
      return tab.width > 80 && tab.left >= place.left && tab.right <= place.right
    })
  await narrow('250px')
  await press(window, '[data-testid="new-tab"]')
  await untilInSight()
  await narrow('150px')
  await untilInSight()
  // All but one.
  for (let left = (await window.$$(`${strip} [data-testid^="tab-"]`)).length; left > 1; left--) {
    await press(window, `${strip} [data-active="true"] [aria-label^="Close Tab"]`)
    await window.waitForFunction(
      (count) => document.querySelectorAll('[data-testid^="tab-"]').length < count,
      {},
      left,
    )
  }
  await window.waitForSelector(strip, { hidden: true })
})

test('a mouse at rest closes one tab after the other; once it has left, the others share the room, also with a new one', async (t) => {
  const paths = ['/1', '/2', '/3', '/4', '/5', '/6']
  const pages = Object.fromEntries(paths.map((path) => [path, `<title>Page ${path}</title>`]))
  const site = await startTestSite(t, { ...pages, '/6': '<title>Page /6</title><a href="/7">Next</a>' })
  const { window, chromium } = await sharedBrowser(t, { urls: paths.map((path) => site.url(path)) })
  const second = '[data-testid^="tab-"] ::-p-text(Page /2)'
  await window.waitForSelector(second)
  await window.waitForSelector('[data-active="true"] ::-p-text(Page /6)')
  const { x, y, width } = await window.$eval(second, (element) => {
    const tile = element.closest('[data-testid^="tab-"]') as Element
    const cross = tile.querySelector('[aria-label^="Close Tab"]') as Element
    const { left, right, top, bottom } = cross.getBoundingClientRect()
    return { x: (left + right) / 2, y: (top + bottom) / 2, width: tile.clientWidth }
  })
  // A finger can't see the cross there.
  await window.touchscreen.tap(x, y)
  await window.waitForSelector('[data-active="true"] ::-p-text(Page /2)')
  await window.locator('[data-testid^="tab-"] ::-p-text(Page /6)').click()
  await window.waitForSelector('[data-active="true"] ::-p-text(Page /6)')
  await window.mouse.move(x, y)
  for (const path of ['/2', '/3', '/4']) {
    await window.waitForFunction(
      (left, top, text) => {
        const cross = document.elementFromPoint(left, top)?.closest('[aria-label^="Close Tab"]')
        return cross?.parentElement?.textContent.includes(text)
      },
      {},
      x,
      y,
      `Page ${path}`,
    )
    await window.mouse.down()
    await window.mouse.up()
  }
  await window.mouse.move(x, 5)
  await window.waitForFunction(
    (before) => {
      const tiles = [...document.querySelectorAll('[data-testid^="tab-"]')]
      return tiles.every((tile) => tile.clientWidth > before * 1.5)
    },
    {},
    width,
  )

  const places = () =>
    window.$$eval('[data-testid^="tab-"]', (tiles) => tiles.map((tile) => Math.round(tile.clientWidth)))
  await eventually(async () => new Set(await places()).size, 1)
  const before = await places()
  await window.mouse.move(x, y)
  const target = await chromium.waitForTarget((each) => each.url() === site.url('/6'))
  // Only this tells that the mouse has gone straight to the page.
  await (await target.asPage()).click('a', { button: 'middle' })
  await eventually(async () => (await places()).length, before.length + 1)
})

test('keys mean the page over the tabs: it closes, and makes way for a tab that somebody wants to see', async (t) => {
  const counting = 'document.title = "Seen " + (sessionStorage.count = 1 + +(sessionStorage.count ?? 0))'
  const site = await startTestSite(t, {
    '/': `<script>${counting}</script>`,
    '/next': '<title>From elsewhere</title>',
  })
  const { window, profile } = await sharedBrowser(t, { urls: [site.url('/')] })
  const strip = '[data-testid="browser-desktop-tab-strip"]'
  const tabs = () =>
    window.$$eval(`${strip} [data-testid^="tab-"]:not([inert])`, (all) =>
      all.map((tab) => {
        const title = tab.querySelector('[aria-current] > span > :last-child')?.textContent
        return tab.matches('[data-active="true"]') ? `[${title}]` : title
      }),
    )
  await eventually(tabs, ['Home', '[Seen 1]'])
  const learning = shownAs('learning-home')
  const open = async () => {
    await press(window, shownAs('browser-desktop-menu'))
    await press(window, shownAs('learning'))
    await window.waitForSelector(learning)
  }
  const isLeft = () => window.waitForSelector(learning, { hidden: true })
  await open()
  for (const keys of ['F5', 'Control+w']) await pressKey(window, keys)
  await isLeft()
  // A panel leaves the tabs in sight, and is in front all the same.
  await press(window, shownAs('browser-desktop-menu'))
  await press(window, shownAs('account'))
  await window.waitForSelector(shownAs('browser-account-page-close'))
  await pressKey(window, 'Control+w')
  await window.waitForSelector(shownAs('browser-account-page-close'), { hidden: true })
  assert.deepEqual(await tabs(), ['Home', '[Seen 1]'])
  await open()
  await pressKey(window, 'Control+2')
  await isLeft()
  await open()
  await pressKey(window, 'Control+t')
  await isLeft()
  await eventually(tabs, ['Home', 'Seen 1', '[Home]'])
  await open()
  await openBrowser({ headless: true, urls: [site.url('/next')], profile: profile.folder })
  await isLeft()
  await eventually(tabs, ['Home', 'Seen 1', 'Home', '[From elsewhere]'])

  await open()
  await window.$eval(
    learning,
    (page, url) => {
      const link = Object.assign(document.createElement('a'), { href: url, textContent: 'A link' })
      link.style.cssText = 'position: absolute; inset: 0 auto auto 0; z-index: 1'
      page.append(link)
    },
    site.url('/next'),
  )
  await window.locator(`${learning} > a`).click({ button: 'right' })
  await press(window, shownAs('browser-link-context-open-foreground'))
  await isLeft()

  // Such a page looks the same over a private window, and so does what lies on it.
  await pressKey(window, 'Control+Shift+n')
  await window.waitForSelector('[data-private="true"]')
  await open()
  await press(window, shownAs('daily-minutes'))
  await window.waitForSelector('[role="menu"]')
  assert.equal(await window.$('[data-private="true"] [role="menu"]'), null)
})

test('a key of the browser leads where it says, whatever lies over the page, and half a question to the assistant stays', async (t) => {
  const site = await startTestSite(t, { '/': '<input autofocus>' })
  const [chat, find] = ['notebook-chat-input-field', 'browser-page-find-input']
  const settings = `${shownAs('browser-settings')}, ${shownAs('browser-settings-panel')}`
  for (const [width, address] of [
    [430, 'browser-address-bar-editable'],
    [1280, 'browser-desktop-address-field'],
  ] as const) {
    const { window, chromium } = await sharedBrowser(t, {
      size: { width, height: 900 },
      urls: [site.url('/')],
    })
    const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
    await drawn(page)
    const pageHasKeyboard = () => eventually(() => page.evaluate('document.hasFocus()'), true)
    const press = (keys: string) => pressKey(window, keys)
    const openSettings = async () => {
      await press('Alt+f')
      await window.locator(shownAs('settings')).click()
    }
    await pageHasKeyboard()
    for (const [open, over, key, field] of [
      [() => press('Control+j'), shownAs(chat), 'Control+l', address],
      [() => press('Control+j'), shownAs(chat), 'Control+t', address],
      [() => press('Alt+f'), '[role="menu"]', 'Control+f', find],
      [openSettings, settings, 'Control+t', address],
      [() => press('Control+l'), `${shownAs(address)}:focus`, 'Control+f', find],
    ] as const) {
      await open()
      await window.waitForSelector(over)
      if (over === shownAs(chat)) await window.type(over, 'half ')
      await press(key)
      await window.keyboard.type('abc')
      await window.waitForFunction(
        (selector) => document.querySelector<HTMLInputElement>(`${selector}:focus`)?.value === 'abc',
        {},
        shownAs(field),
      )
      await press(key === 'Control+t' ? 'Control+w' : 'Escape')
      await pageHasKeyboard()
    }
    if (width === 1280) {
      await press('Control+h')
      await window.waitForSelector(shownAs('browser-history-search'))
      await press('Control+f')
      await window.waitForSelector(`${shownAs('browser-history-search')}:focus`)
      await press('Control+w')
      await pageHasKeyboard()
    }
    await press('Control+j')
    await window.waitForSelector(shownAs(chat))
    assert.equal(
      await window.$eval(shownAs(chat), (input) => (input as HTMLInputElement).value),
      'half half ',
    )
    await window.$eval(shownAs(chat), (input) => (input as HTMLInputElement).select())
    await window.keyboard.press('Backspace')
    await press('Control+j')
  }
})

test('a tab group is created and renamed in the side bar, and is there after a restart', async (t) => {
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile })
  const { window } = first
  await press(window, '[data-testid="browser-desktop-sidebar-toggle"]')
  // Folded, as some keep them.
  await press(window, '[data-testid="browser-desktop-sidebar"] ::-p-text(Tab Groups)')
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

test('a window goes with its last tab, or whole at a key, which asks about several tabs', async (t) => {
  const { window } = await sharedBrowser(t)
  const windows = () =>
    window.$$eval('[data-testid^="sidebar-default-window-"] > button', (rows) =>
      rows.map(({ textContent }) => textContent),
    )
  for (const keys of ['Control+w', 'Control+Shift+W']) {
    await pressKey(window, 'Control+n')
    await eventually(windows, ['1 Tab', '1 Tab'])
    await pressKey(window, keys)
    await eventually(windows, ['1 Tab'])
  }
  await pressKey(window, 'Control+n')
  await eventually(windows, ['1 Tab', '1 Tab'])
  await pressKey(window, 'Control+t')
  await eventually(windows, ['1 Tab', '2 Tabs'])
  await pressKey(window, 'Control+Shift+W')
  await press(window, '[data-testid="window-close-confirm"]')
  await eventually(windows, ['1 Tab'])
})

test('a page that comes behind another one is laid out as it will be seen', async (t) => {
  const site = await startTestSite(t, {
    '/': '<a href="/behind">behind</a>',
    '/behind': '<script>const size = [innerWidth, innerHeight].join()</script>',
  })
  const { chromium } = await sharedBrowser(t, { urls: [site.url('/')] })
  const pageAt = async (url: string) => (await chromium.waitForTarget((each) => each.url() === url)).asPage()
  const front = await pageAt(site.url('/'))
  await front.waitForFunction('innerWidth > 0 && document.readyState === "complete"', { polling: 20 })
  await front.click('a', { button: 'middle' })
  const behind = await pageAt(site.url('/behind'))
  await eventually(
    () => behind.evaluate('document.readyState === "complete" && size'),
    await front.evaluate('[innerWidth, innerHeight].join()'),
  )
})

/** For scripts: the address of two seconds of a tone. */
const sound = `'data:audio/wav;base64,' + btoa('RIFF\\x24\\x7d\\0\\0WAVEfmt \\x10\\0\\0\\0\\x01\\0\\x01\\0\\x40\\x1f\\0\\0\\x40\\x1f\\0\\0\\x01\\0\\x08\\0data\\0\\x7d\\0\\0' + 'aaaa\\xa0\\xa0\\xa0\\xa0'.repeat(4000))`

test('a tab that is heard has a loudspeaker, which silences it until it is pressed again, whatever page comes', async (t) => {
  const site = await startTestSite(t, {
    '/song': `<title>Song</title><button onclick="player.play()">play</button><a href="/silence">next</a>
      <script>const player = Object.assign(new Audio(${sound}), { loop: true })</script>`,
    '/silence': '<title>Silence</title>',
  })
  const { window, chromium } = await sharedBrowser(t, { urls: [site.url('/song')] })
  const page = await (await chromium.waitForTarget((each) => each.url() === site.url('/song'))).asPage()
  const loudspeaker = '[data-testid="browser-desktop-tab-strip"] [data-testid^="tab-sound-"]'
  const areMuted = () =>
    window.$$eval('controlledframe', (views) =>
      Promise.all(
        views.map((view) => (view as unknown as { isAudioMuted(): Promise<boolean> }).isAudioMuted()),
      ),
    )
  await page.click('button')
  await press(window, `${loudspeaker}[aria-label="Mute Tab"]`)
  await window.waitForSelector(`${loudspeaker}[aria-label="Unmute Tab"]`)
  await eventually(areMuted, [true])
  await page.click('a')
  const next = await window.waitForSelector('[data-testid^="tab-"] ::-p-text(Silence)')
  assert.deepEqual(await areMuted(), [true])
  await next?.click({ button: 'right' })
  await press(window, '[data-testid="tab-sound"]')
  await window.waitForSelector(loudspeaker, { hidden: true })
  await eventually(areMuted, [false])
})

test('a lecture stands still while its tab is behind another one, and goes on from there', async (t) => {
  const site = await startTestSite(t, {
    '/lecture': `<title>Lecture</title><button>play</button><script>
      const players = [new Audio(${sound}), document.body.appendChild(new Audio(${sound}))]
      document.querySelector('button').onclick = () => {
        for (const player of players) {
          player.loop = true
          player.play()
        }
      }
    </script>`,
  })
  const { window, chromium } = await sharedBrowser(t, { urls: [site.url('/lecture')] })
  const target = await chromium.waitForTarget((each) => each.url() === site.url('/lecture'))
  const page = await target.asPage()
  const areHalted = () => page.evaluate('players.map((player) => player.paused)')
  await page.click('button')
  await eventually(areHalted, [false, false])
  // The engine tells late that something is heard.
  await eventually(
    () =>
      window.evaluate(async () => {
        const views = [...document.querySelectorAll('controlledframe')] as unknown as PageElement[]
        return (await Promise.all(views.map((view) => view.getAudioState()))).includes(true)
      }),
    true,
  )
  await press(window, '[data-testid="new-tab"]')
  await eventually(areHalted, [true, true])
  await press(window, '[data-testid^="tab-"] ::-p-text(Lecture)')
  await eventually(areHalted, [false, false])
})
