import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import type { Browser, Frame, Page } from 'puppeteer-core'
import type { PageElement } from '../app/webview/page_layer.ts'
import { linkId } from '../engine/extension_runtime/extension_link.ts'
import { eventually } from './eventually.ts'
import { startTestStore, testExtension, withFiles } from './extension_packages.ts'
import { pressKey } from './person_keys.ts'
import { clickOn, drawn, element, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

function profileWithStore(extensionStore: string): string {
  const profile = newProfile()
  mkdirSync(join(profile, 'support'))
  writeFileSync(join(profile, 'support/services.json'), JSON.stringify({ extensionStore }))
  return profile
}

/** The engine can end any worker, also the one between all extensions and the browser. */
async function endLink(chromium: Browser): Promise<void> {
  const session = await chromium.target().createCDPSession()
  const { targetInfos } = await session.send('Target.getTargets')
  const worker = targetInfos.find(({ type, url }) => type === 'service_worker' && url.includes(linkId))
  assert.ok(worker)
  await session.send('Target.closeTarget', { targetId: worker.targetId })
}

/** Until the browser asks the person. */
async function pressInstallOn(page: Page, window: Page): Promise<void> {
  // The store's button is the browser's as soon as that has found it.
  await page.waitForFunction(() => document.readyState === 'complete', { polling: 50 })
  while (!(await window.$('[data-testid="browser-extension-permission-deny"]'))) {
    await page.click('button')
    await new Promise((resolve) => setTimeout(resolve, 200))
  }
}

test('a person installs an extension from its store, uses its popup, menus, keys and settings, and removes it', async (t) => {
  const plain = testExtension('settings')
  const { id } = plain
  const offered = [plain]
  const store = await startTestStore(t, offered)
  const lastPage = `${store.origin}/goodbye`
  offered[0] = withFiles(plain, {
    'popup.html': `${plain.files['popup.html']}<style>body { width: 700px }</style>`,
    'worker.js': `${plain.files['worker.js']}chrome.runtime.setUninstallURL('${lastPage}')`,
  })
  const profile = profileWithStore(store.origin)
  const address = `${store.origin}/detail/settings/${id}`
  const { window, chromium } = await openTestBrowser(t, { profile, urls: [address] })
  const target = await chromium.waitForTarget((candidate) => candidate.url() === address)
  const page = await target.asPage()
  /** Sheets and menus move on their way in: it waits for them. */
  const press = (key: string) => window.locator(`[data-testid="${key}"]`).click()
  const textThere = (key: string, text: string) =>
    window.waitForFunction(
      (name, wanted) => document.querySelector(`[data-testid="${name}"]`)?.textContent?.includes(wanted),
      { polling: 50 },
      key,
      text,
    )
  const gone = (key: string) =>
    window.waitForFunction((name) => !document.querySelector(`[data-testid="${name}"]`), { polling: 50 }, key)

  const card = `browser-extension-install-card-${id}`
  const pressInstall = () => pressInstallOn(page, window)
  await pressInstall()
  await press('browser-extension-permission-deny')
  await gone('browser-extension-permission-deny')
  await eventually(() => readdirSync(join(profile, 'support/extensions')), ['waiting'])

  await pressInstall()
  await press('browser-extension-permission-allow')
  await textThere(card, 'Installed and enabled')
  const buttonSays = (text: string) =>
    page.waitForFunction(
      (wanted) => document.querySelector('button')?.textContent === wanted,
      { polling: 50 },
      text,
    )
  await buttonSays('Installed')

  const button = `browser-extension-action-${id}`
  const badge = `extension-badge-${id}`
  await press(button)
  const popup = await window.waitForFrame(`chrome-extension://${id}/popup.html`)
  await popup.waitForSelector('li + li button')
  await eventually(() => popup.evaluate(() => document.hasFocus()), true)
  await endLink(chromium)
  // The popup is still growing with its content: a press by place could miss.
  await popup.$eval('#badge', (each) => (each as HTMLElement).click())
  await textThere(badge, '3')
  // The engine never says that a key was let go in a frame that is just ending.
  await window.keyboard.down('Escape')
  await gone('browser-extension-popup')
  await window.keyboard.up('Escape')
  await press('browser-page-menu-button')
  await press(`browser-page-menu-extension-${id}`)
  const fromMenu = await window.waitForFrame(`chrome-extension://${id}/popup.html`)
  const isWhole = () => fromMenu.evaluate(() => innerWidth > 700 && innerWidth >= document.body.scrollWidth)
  await eventually(isWhole, true)
  await window.keyboard.down('Escape')
  await gone('browser-extension-popup')
  await window.keyboard.up('Escape')

  await drawn(window)
  await page.click('h1', { button: 'right' })
  await press(`extension-context-menu-${id}-look up`)
  await textThere(badge, 'look up number')
  const onText = { offset: { x: 12, y: 12 } }
  await page.click('h1', { ...onText, count: 2 })
  await page.click('h1', { ...onText, button: 'right' })
  await textThere(`extension-context-menu-${id}-find`, 'Find settings')
  await window.keyboard.press('Escape')
  await gone(`extension-context-menu-${id}-find`)
  // Nobody can press anything in the engine's own menu here. It takes new titles only for entries that it has.
  const renameInEngine = (item: string) =>
    window.evaluate(
      (name) =>
        Promise.all(
          [...document.querySelectorAll<PageElement>('controlledframe')].map(({ contextMenus }) =>
            contextMenus.update(name, { title: 'Look' }).then(() => 'renamed'),
          ),
        ),
      `${id} ${item}`,
    )
  await eventually(() => renameInEngine('picture'), ['renamed'])
  await page.keyboard.down('Alt')
  await page.keyboard.down('Shift')
  await page.keyboard.press('KeyK')
  await page.keyboard.up('Shift')
  await page.keyboard.up('Alt')
  await textThere(badge, 'mark')

  const openSettings = async (place: string) => {
    await clickOn(window, place, { button: 'right' })
    await press(`extension-action-options-${id}`)
  }
  await openSettings(button)
  await textThere('browser-desktop-toolbar', 'Settings of the test')
  await textThere('browser-address-bar-display', 'Settings')
  const options = await window.waitForFrame(`chrome-extension://${id}/options.html`)
  await textThere(badge, '/options.html true number')
  await options.$eval('input', (each) => each.click())
  // Behind another tab the page stays as it is, and whoever wants the settings again finds that one.
  await window.locator('[data-testid^="tab-"] ::-p-text(Chrome Web Store)').click()
  await window.waitForSelector('[data-shown-tab] iframe', { hidden: true })
  // A phone has no button for it.
  await press('browser-page-menu-button')
  await openSettings(`browser-page-menu-extension-${id}`)
  const shown = await window.waitForSelector('[data-shown-tab] iframe')
  assert.equal(await (await shown?.contentFrame())?.$eval('input', ({ checked }) => checked), true)
  const follow = async (name: string) => {
    await options.waitForSelector(`[href="${name}"]`)
    await options.$eval(`[href="${name}"]`, (link) => (link as HTMLElement).click())
  }
  await follow('more.html')
  await textThere('browser-desktop-tab-strip', 'More settings')
  await options.type('input', 'Ann')
  const typeAddress = async () => {
    await pressKey(window, 'Control+l')
    const field = await window.waitForSelector('input:focus')
    await field?.type(store.origin)
    await field?.press('Enter')
  }
  const departures = [
    () => press('back'),
    () => pressKey(window, 'F5'),
    () => pressKey(window, 'Control+w'),
    typeAddress,
  ]
  for (const leave of departures) {
    await leave()
    await press('browser-leave-page-stay')
    await gone('browser-leave-page-stay')
  }
  await follow('#sounds')
  await eventually(() => options.url().split('/').at(-1), 'more.html#sounds')
  await press('back')
  await eventually(() => options.url().split('/').at(-1), 'more.html#')
  assert.equal(await options.$eval('input', ({ value }) => value), 'Ann')
  await press('back')
  await press('browser-leave-page-leave')
  await textThere('browser-desktop-tab-strip', 'Settings of the test')
  await eventually(() => options.url().split('/').at(-1), 'options.html')

  await clickOn(window, button, { button: 'right' })
  await press(`extension-action-manage-${id}`)
  await press(`browser-extension-switch-${id}`)
  await gone(button)
  await textThere('browser-extension-page-missing', 'is switched off')
  await (
    await window.waitForSelector(`[data-testid="browser-extension-card-${id}"] [aria-label="Settings"]`)
  )?.click()
  await press('browser-extension-remove-device')
  await press('browser-extension-confirm-uninstall')
  await textThere('device-extensions', 'No extensions are installed.')
  await buttonSays('Install')
  await chromium.waitForTarget((candidate) => candidate.url() === lastPage)
  await eventually(() => readdirSync(join(profile, 'support/extensions')), ['waiting'])
})

test('pages of an extension ask the person, copy, give files, begin anew, and lead on and back in their tab', async (t) => {
  const plain = testExtension('settings')
  const { id } = plain
  const extension = withFiles(plain, {
    'manifest.json': JSON.stringify({
      ...JSON.parse(String(plain.files['manifest.json'])),
      permissions: ['tabs', 'scripting', 'declarativeNetRequest'],
      host_permissions: ['http://127.0.0.1/*'],
      web_accessible_resources: [{ resources: ['work.html'], matches: ['<all_urls>'] }],
      declarative_net_request: { rule_resources: [{ id: 'games', enabled: true, path: 'games.json' }] },
    }),
    'games.json': JSON.stringify([
      {
        id: 1,
        action: { type: 'redirect', redirect: { extensionPath: '/work.html' } },
        condition: { urlFilter: '/game|', resourceTypes: ['main_frame'] },
      },
      { id: 2, action: { type: 'block' }, condition: { urlFilter: '/chat|', resourceTypes: ['main_frame'] } },
      {
        id: 3,
        action: {
          type: 'modifyHeaders',
          requestHeaders: [{ header: 'x-mood', operation: 'set', value: 'Focused' }],
        },
        condition: { urlFilter: '/mood|', resourceTypes: ['main_frame'] },
      },
    ]),
    'work.html': '<!doctype html><title>Game</title><script src="work.js"></script>',
    'work.js': `onload = () => setTimeout(() => (document.title = 'Back to work'), 100)`,
    'popup.html': `<!doctype html><style>html { width: 333px }</style><title>Notes</title><output></output><button id="remove">Remove</button>
      <button id="leave">Leave</button><button id="copy">Copy</button><button id="save">Save</button><script src="popup.js"></script>`,
    'worker.js': `const copy = () => {
        getSelection().selectAllChildren(document.body)
        return document.execCommand('copy')
      }
      chrome.action.onClicked.addListener(async ({ id }) => {
        const [{ result }] = await chrome.scripting.executeScript({ target: { tabId: id }, func: copy })
        chrome.action.setBadgeText({ text: result ? 'copied' : 'refused' })
      })`,
    'popup.js': `const say = (text) => document.querySelector('output').append(text + ' ')
      const onClick = (id, act) => document.getElementById(id).addEventListener('click', act)
      onClick('remove', () => say(confirm('Delete all notes?')))
      onClick('copy', () => navigator.clipboard.writeText('A note').then(() => say('copied'), say)
        .then(() => navigator.clipboard.readText()).then(say, () => say('unread')))
      const link = Object.assign(document.createElement('a'), { download: 'notes.txt' })
      link.href = URL.createObjectURL(new Blob(['All notes']))
      onClick('save', () => link.click())
      onbeforeunload = (event) => event.preventDefault()
      onClick('leave', () => location.assign('options.html'))`,
  })
  const store = await startTestStore(t, [extension])
  const address = `${store.origin}/detail/settings/${id}`
  const profile = profileWithStore(store.origin)
  const { window, chromium, close } = await openTestBrowser(t, { profile, urls: [address] })
  const target = await chromium.waitForTarget((candidate) => candidate.url() === address)
  const page = await target.asPage()
  await pressInstallOn(page, window)
  await clickOn(window, 'browser-extension-permission-allow')
  await window.waitForSelector('::-p-text(Installed and enabled)')
  const followToNewTab = async (href: string) => {
    await page.evaluate((to) => {
      document.body.innerHTML = `<a target="_blank" href="${to}">Link</a>`
    }, href)
    await drawn(window)
    await page.click('a')
  }
  const ownAddress = (file: string) => `chrome-extension://${id}/${file}`
  for (const href of ['/game', ownAddress('work.html')]) {
    await followToNewTab(href)
    await window.waitForSelector('[data-shown-tab] iframe')
    await window.waitForSelector('[data-testid^="tab-"] ::-p-text(Back to work)')
    await window.locator('[data-testid^="tab-"] ::-p-text(Chrome Web Store)').click()
  }
  await page.evaluate((to) => location.assign(to), ownAddress('options.html'))
  await window.waitForSelector('::-p-text(This page was blocked from opening a page of an extension)')
  await followToNewTab('/chat')
  await window.waitForSelector('::-p-text(An extension has blocked this page.)')
  await window.locator('[data-testid^="tab-"] ::-p-text(Chrome Web Store)').click()
  const { url } = await startTestSite(t, {
    '/elsewhere': '<!doctype html><title>Elsewhere</title><input>',
    '/mood': ({ headers }, response) =>
      void response
        .writeHead(200, { 'content-type': 'text/html' })
        .end(`<title>${headers['x-mood']} page</title>`),
  })
  await followToNewTab(url('/mood'))
  await window.waitForSelector('::-p-text(Focused page)')

  await clickOn(window, `browser-extension-action-${id}`)
  const popup = await window.waitForFrame(`chrome-extension://${id}/popup.html`)
  const press = (name: string) => popup.locator(`#${name}`).click()
  const said = () => popup.$eval('output', ({ textContent }) => textContent)

  window.once('dialog', (dialog) => void dialog.accept())
  await press('remove')
  await eventually(said, 'true ')
  await press('copy')
  await eventually(said, 'true copied unread ')
  await press('save')
  await clickOn(window, 'browser-download-confirm-accept')
  const downloads = join(profile, 'downloads')
  await eventually(() => readFileSync(join(downloads, 'notes.txt'), 'utf8'), 'All notes')
  const question = new Promise((resolve) =>
    window.once('dialog', (dialog) => void dialog.accept().then(() => resolve(dialog.type()))),
  )
  await press('leave')
  assert.equal(await question, 'beforeunload')
  await popup.waitForSelector('input')

  await popup.evaluate('void chrome.runtime.reload()')
  await window.waitForSelector('[data-testid="browser-extension-popup"]', { hidden: true })
  await clickOn(window, `browser-extension-action-${id}`)
  const popupAgain = await window.waitForFrame(`chrome-extension://${id}/popup.html`)
  await popupAgain.waitForSelector('#save')
  await eventually(() => popupAgain.evaluate('innerWidth'), 333)
  await popupAgain.evaluate(`void chrome.tabs.update({ url: 'mailto:ann@example.com' })`)
  await window.waitForSelector('::-p-text(Settings wants to open the mail app)')
  const livePages = () => window.$$eval('controlledframe', ({ length }) => length)
  const before = await livePages()
  const game = `${store.origin}/game`
  await popupAgain.evaluate(
    `chrome.action.setPopup({ popup: '' }).then(() => void chrome.tabs.create({ url: '${game}' }))`,
  )
  const inWorkPage = async (code: string) => {
    const shown = await window.waitForSelector('[data-shown-tab] iframe')
    const frame = (await shown?.contentFrame()) as Frame
    await eventually(() => frame.title(), 'Back to work')
    await frame.evaluate(code)
  }
  const site = url('/elsewhere')
  const siteShown = async () => {
    const shown = await chromium.waitForTarget((each) => each.url() === site)
    await window.waitForSelector('[data-shown-tab] iframe', { hidden: true })
    return shown.asPage()
  }
  await window.waitForSelector('[data-shown-tab] iframe')
  // The next page must not take over from the one that the rule has replaced: only a new one knows the way back.
  await eventually(livePages, before)
  await inWorkPage(`location.href = '${site}'`)
  const elsewhere = await siteShown()
  await drawn(elsewhere)
  await elsewhere.type('input', 'Ann')
  await eventually(() => elsewhere.$eval('input', ({ value }) => value), 'Ann')
  await elsewhere.evaluate(() => history.back())
  // What is blocked must not play on.
  await eventually(() => chromium.targets().some((each) => each.url() === site), false)
  await inWorkPage('history.forward()')
  const again = await siteShown()
  await eventually(() => again.$eval('input', ({ value }) => value), 'Ann')
  await clickOn(window, `browser-extension-action-${id}`)
  const badge = () => window.$eval(`[data-testid="extension-badge-${id}"]`, ({ textContent }) => textContent)
  await eventually(badge, 'copied')

  // The first page of a start is on its way before anybody has read the rules.
  await close()
  for (const [path, text] of [
    ['/chat', 'An extension has blocked this page.'],
    ['/mood', 'Focused page'],
  ] as const) {
    const restarted = await openTestBrowser(t, { profile, urls: [url(path)] })
    await restarted.window.waitForSelector(`::-p-text(${text})`)
    await restarted.close()
  }
})

test('after a restart an extension answers the page that is open, and its button leads to its side panel', async (t) => {
  const plain = testExtension('settings')
  const manifest = JSON.parse(String(plain.files['manifest.json']))
  const extension = withFiles(plain, {
    'manifest.json': JSON.stringify({
      ...manifest,
      content_scripts: [{ matches: ['<all_urls>'], js: ['page.js'] }],
      permissions: [...manifest.permissions, 'sidePanel'],
      side_panel: { default_path: 'options.html' },
    }),
    'page.js': `const { runtime, storage } = chrome
      const port = new Promise((resolve) => runtime.connect().onMessage.addListener(resolve))
      Promise.all([storage.local.get({ stored: 'nothing' }), runtime.sendMessage('Hello'), port]).then(
        (answers) => (document.title = JSON.stringify(answers)), (error) => (document.title = error.message))
      addEventListener('contextmenu', (event) => event.stopImmediatePropagation(), true)
      document.body.insertAdjacentHTML('beforeend', '<a id="free" href="/free">Free</a>')`,
    'worker.js': `chrome.runtime.onMessage.addListener((message, _, respond) => respond(message + ' yourself'))
      chrome.runtime.onConnect.addListener((port) => port.postMessage('Connected'))
      chrome.runtime.onInstalled.addListener(() => chrome.sidePanel.setPanelBehavior({ openPanelOnActionClick: true }))`,
  })
  const store = await startTestStore(t, [extension])
  const profile = profileWithStore(store.origin)
  const address = `${store.origin}/detail/settings/${extension.id}`
  const open = async (urls: readonly string[]) => {
    const browser = await openTestBrowser(t, { profile, urls })
    const target = await browser.chromium.waitForTarget((candidate) => candidate.url() === address)
    return { ...browser, page: await target.asPage() }
  }
  const { window, page, close } = await open([address])
  await pressInstallOn(page, window)
  await clickOn(window, 'browser-extension-permission-allow')
  await element(window, `browser-extension-action-${extension.id}`)
  await close()
  const restarted = await open([])
  const title = () => restarted.page.title()
  await eventually(title, '[{"stored":"nothing"},"Hello yourself","Connected"]')
  // Though the extension keeps the right click from the page.
  await restarted.page.click('#free', { button: 'right' })
  await element(restarted.window, 'browser-link-context-copy')
  await restarted.window.keyboard.press('Escape')
  await restarted.window.waitForSelector('[role="menu"]', { hidden: true })
  const target = await restarted.chromium.waitForTarget(
    (candidate) => candidate.type() === 'service_worker' && candidate.url().includes(extension.id),
  )
  const worker = await target.worker()
  const iconOfPage = () =>
    worker?.evaluate('chrome.tabs.query({ active: true }).then(([tab]) => tab.favIconUrl)')
  await eventually(iconOfPage, `${store.origin}/favicon.ico`)
  const titles = (code: string) => `${code}.then((tabs) => tabs.map(({ title }) => title))`
  await worker?.evaluate(`self.updates = []
    chrome.tabs.onUpdated.addListener((_, { status, url }) => status && updates.push([status, url]))
    void Promise.all([chrome.runtime.openOptionsPage(), chrome.runtime.openOptionsPage()])`)
  const optionsPage = `chrome-extension://${extension.id}/options.html`
  await eventually(
    () => worker?.evaluate('updates'),
    [
      ['loading', optionsPage],
      ['complete', null],
    ],
  )
  const ownTabs = titles(`chrome.tabs.query({ url: '${optionsPage}' })`)
  await eventually(() => worker?.evaluate(ownTabs), ['Settings of the test'])
  await restarted.window.locator('[data-testid^="tab-"] ::-p-text(Hello yourself)').click()
  await clickOn(restarted.window, `browser-extension-action-${extension.id}`)
  await restarted.window.waitForSelector('[data-shown-tab] iframe')
  const panel = await restarted.window.waitForFrame(optionsPage)
  const active = titles('chrome.tabs.query({ active: true, currentWindow: true })')
  await eventually(() => panel.evaluate(active), [await title()])
})

test('a newer version comes by itself, and one that wants more waits for the person', async (t) => {
  const extension = testExtension('settings')
  const { id } = extension
  const offered = [extension]
  const store = await startTestStore(t, offered)
  const profile = profileWithStore(store.origin)
  const address = `${store.origin}/detail/settings/${id}`
  const allow = '[data-testid="browser-extension-permission-allow"]'

  let { window, chromium, close } = await openTestBrowser(t, { profile, urls: [address] })
  const target = await chromium.waitForTarget((candidate) => candidate.url() === address)
  await pressInstallOn(await target.asPage(), window)
  await window.locator(allow).click()
  await window.waitForSelector('::-p-text(Installed and enabled)')

  const manifest = JSON.parse(String(extension.files['manifest.json']))
  const openNextDay = async (version: string, title: string, permissions: readonly string[]) => {
    await close()
    const newer = { ...manifest, version, permissions, action: { default_title: title } }
    const worker = `chrome.runtime.onInstalled.addListener(() => chrome.action.setBadgeText({ text: 'set once' }))`
    offered[0] = withFiles(extension, { 'manifest.json': JSON.stringify(newer), 'worker.js': worker })
    // There is none where the browser was closed before it had looked for news.
    rmSync(join(profile, 'support/extension_updates.txt'), { force: true })
    ;({ window, close } = await openTestBrowser(t, { profile }))
  }
  const label = () =>
    window.$eval(`[data-testid="browser-extension-action-${id}"]`, (button) => button.ariaLabel)
  await openNextDay('1.10', 'Newer', manifest.permissions)
  await eventually(label, 'Newer, set once')
  await openNextDay('1.11', 'Newest', [...manifest.permissions, 'cookies'])
  await window.waitForSelector(allow)
  await eventually(label, 'Newer, set once')
  await window.locator(allow).click()
  await eventually(label, 'Newest, set once')

  await close()
  ;({ window } = await openTestBrowser(t, { profile, withoutExtensions: true }))
  await clickOn(window, `browser-extension-action-${id}`)
  await window.waitForSelector('::-p-text(none of them runs until the next start)')
})
