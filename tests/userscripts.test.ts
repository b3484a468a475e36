import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import type { Browser } from '../host/browser.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

/** Pages below the top one stay in the document, inert. */
const key = (name: string) => `[data-testid="${name}"]:not([inert] *)`

async function press(window: Page, ...keys: readonly string[]): Promise<void> {
  for (const name of keys) await window.locator(`${key(name)}:not([aria-disabled])`).click()
}

async function pageOf({ chromium }: Browser, url: string): Promise<Page> {
  const target = await chromium.waitForTarget((each) => each.url() === url)
  return target.asPage()
}

/** Inside the settings, over the page in front. */
async function openManager(window: Page): Promise<void> {
  await press(window, 'browser-desktop-menu')
  await window.locator('::-p-aria([name="Settings"][role="menuitem"])').click()
  await press(window, 'browser-settings-category-6', 'browser-settings-plugin-manager-row')
}

/** In the open manager, as somebody who pastes a script. */
async function paste(window: Page, source: string): Promise<void> {
  await press(window, 'userscript-add', 'userscript-add-editor')
  await window.locator(key('userscript-source')).click()
  await window.keyboard.down('Control')
  await window.keyboard.press('a')
  await window.keyboard.up('Control')
  await window.keyboard.sendCharacter(source)
  await press(window, 'userscript-save')
}

const gone = (window: Page, name: string) => window.waitForSelector(key(name), { hidden: true })

const script = (lines: readonly string[], code: string) =>
  ['// ==UserScript==', ...lines.map((line) => `// ${line}`), '// ==/UserScript==', code].join('\n')

const green = (origin: string) =>
  script(
    ['@name Green', `@match ${origin}/page*`, '@grant GM_addStyle'],
    "GM_addStyle('body { color: rgb(0, 128, 0) }')",
  )

const colour = (page: Page, wanted: string) =>
  page.waitForFunction((text) => getComputedStyle(document.body).color === text, { polling: 50 }, wanted)

test('a link to a script is read, installed and changes the open page; what is typed or done in others stays', async (t) => {
  const site = await startTestSite(t, {
    '/page': (_, response) =>
      response
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'signed=in' })
        .end('<!doctype html><title>Page</title><a id="get" href="/green.user.js">Get it</a>'),
    '/page/form': '<!doctype html><title>Form</title><form><input id="name"></form>',
    '/page/shop': '<!doctype html><title>Shop</title><button onclick="this.title = 1">Add to basket</button>',
    // Only for who is signed in.
    '/green.user.js': ({ headers }, response) => {
      response.writeHead(headers.cookie === 'signed=in' ? 200 : 403, { 'content-type': 'text/javascript' })
      const source = green(site.origin.replace(/:\d+/, ''))
      response.end(source.replace('// @grant', '// @require members.js\n// @grant'))
    },
    '/members.js': ({ headers }, response) =>
      response.writeHead(headers.cookie === 'signed=in' ? 200 : 403).end('var member = true'),
    '/shown.user.js': '<!doctype html><title>Shown</title><pre>// ==UserScript==</pre>',
  })
  const urls = ['/page/form', '/page', '/page/shop'].map(site.url)
  const browser = await openTestBrowser(t, { urls })
  const { window } = browser
  const shop = await pageOf(browser, site.url('/page/shop'))
  await shop.click('button')
  // So long a press may still become something else.
  await shop.evaluate(() => new Promise((resolve) => setTimeout(resolve, 600)))
  await pressKey(window, 'Control+Shift+Tab')
  const form = await pageOf(browser, site.url('/page/form'))
  const page = await pageOf(browser, site.url('/page'))
  await form.evaluate(() => {
    document.querySelector<HTMLInputElement>('#name')?.focus()
    document.execCommand('insertText', false, 'half')
  })
  await page.click('#get')
  await window.waitForSelector(key('userscript-source'))
  const source = () => window.$eval(key('userscript-source'), (field) => (field as HTMLTextAreaElement).value)
  await eventually(source, /@name Green/)
  await press(window, 'userscript-save')
  await colour(page, 'rgb(0, 128, 0)')
  await window.waitForSelector('::-p-text(Installed Green)')
  await window.waitForSelector('::-p-text(Pages that you are using change only when you reload them)')

  const typed = () =>
    form.$eval('#name', (field) => [(field as HTMLInputElement).value, getComputedStyle(document.body).color])
  assert.deepEqual(await typed(), ['half', 'rgb(0, 0, 0)'])
  assert.equal(await shop.$eval('button', ({ title }) => title), '1')

  await openManager(window)
  const shownSwitch = '[data-testid^="userscript-switch-"]:not([inert] *)'
  await window.waitForSelector(shownSwitch)
  await window.locator(shownSwitch).click()
  await colour(page, 'rgb(0, 0, 0)')
  assert.deepEqual(await typed(), ['half', 'rgb(0, 0, 0)'])
})

test('what hinders one script is told and hinders no other, and what was missing is fetched', async (t) => {
  const files: Record<string, string> = {}
  const path = `/${'a'.repeat(60)}!`
  const site = await startTestSite(t, {
    [path]: '<!doctype html><title>Page</title><script>var $ = "new"</script>',
    '/library.js': (_, response) => {
      const file = files.library
      response.writeHead(file === undefined ? 404 : 200).end(file)
    },
  })
  const browser = await openTestBrowser(t, { urls: [site.url(path)] })
  const { window } = browser
  const match = `@match ${site.origin.replace(/:\d+/, '')}/*`
  await openManager(window)
  const unparsed = script(['@name Unparsed', match], 'let = = 1')
  await paste(window, unparsed)
  await window.waitForSelector(`${key('userscript-error')}::-p-text(5: Unexpected token)`)
  assert.equal(
    await window.$eval(key('userscript-source'), (field) => (field as HTMLTextAreaElement).value),
    unparsed,
  )
  await press(window, 'userscript-editor-close', 'userscript-discard')
  await gone(window, 'userscript-editor')
  for (const [name, line, code] of [
    ['Throws', '@grant none', "throw new Error('on purpose')"],
    ['Endless', '@include /(a+)+$/', ''],
    [
      'Needs',
      `@require ${site.url('/library.js')}`,
      'undeclared = library; document.body.dataset.needs = undeclared',
    ],
    ['Fine', '@grant none', 'document.body.dataset.fine = 1'],
  ] as const) {
    await paste(window, script([`@name ${name}`, match, line], code))
    await gone(window, 'userscript-editor')
  }
  const page = await pageOf(browser, site.url(path))
  await page.waitForFunction(() => document.body.dataset.fine === '1', { polling: 50 })
  const banners = [
    'Failed to run on the current page. Other scripts remain unaffected.',
    'Script header or configuration is invalid. Injection was skipped safely.',
    'Script dependencies (@require / @resource) are not fully cached. Sync now to fetch them.',
  ]
  for (const banner of banners)
    await window.waitForSelector(`[data-testid^="userscript-diagnostic-banner-"]::-p-text(${banner})`)
  files.library = '"use strict"; var library = "there"; window.$ = "old"'
  await window.locator('[data-testid^="userscript-sync-"]').click()
  await window.waitForSelector('::-p-text(Updated 1 scripts.)')
  await page.waitForFunction(() => document.body.dataset.needs === 'there', { polling: 50 })
  assert.equal(await page.evaluate('$'), 'new')
})

test('a script counts on after a restart, obeys its menu, and is updated within what it may do', async (t) => {
  let published = ''
  const publish = (version: number, ...lines: readonly string[]) => {
    const grants = ['getValue', 'setValue', 'registerMenuCommand'].map((name) => `@grant GM_${name}`)
    const header = [
      '@name Counter',
      `@version ${version}`,
      `@match ${site.url('/visits')}`,
      ...grants,
      ...lines,
    ]
    published = script(
      header,
      `const visits = GM_getValue('visits', 0) + 1
      GM_setValue('visits', visits)
      const show = (text) => { document.title = text }
      show('${version}: ' + visits)
      GM_registerMenuCommand('Start again', () => { GM_setValue('visits', 0); show('again') })`,
    )
  }
  const site = await startTestSite(t, {
    '/visits': '<!doctype html><title>Page</title><a id="get" href="/get?script=1">Get it</a>',
    // Its name is all that tells what it is.
    '/get': (_, response) =>
      response.setHeader('content-disposition', 'attachment; filename="counter.user.js"').end(published),
  })
  publish(1)
  const profile = newProfile()
  const titled = (page: Page, title: string) =>
    page.waitForFunction((wanted) => document.title === wanted, { polling: 50 }, title)

  const first = await openTestBrowser(t, { profile, urls: [site.url('/visits')] })
  const firstPage = await pageOf(first, site.url('/visits'))
  await firstPage.click('#get')
  await press(first.window, 'userscript-save')
  await titled(firstPage, '1: 1')
  await first.close()

  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  const page = await pageOf(browser, site.url('/visits'))
  await titled(page, '1: 2')
  await openManager(window)
  await window.locator('[data-testid^="userscript-command-"]').click()
  await titled(page, 'again')
  await gone(window, 'browser-settings')
  await openManager(window)

  const check = async (answer: string) => {
    await press(window, 'userscript-check-updates')
    await window.waitForSelector(`::-p-text(${answer})`)
    await window.keyboard.press('Escape')
    await gone(window, 'userscript-update-result')
  }
  await check('Already up to date.')
  publish(2)
  await check('Updated 1 scripts.')
  await titled(page, '2: 1')
  publish(3, '@connect example.com')
  await check('1 scripts have a new version')
  assert.equal(await page.title(), '2: 1')
  await window.locator('[data-testid^="userscript-edit-"]').click()
  const shown = (text: string) =>
    window.waitForFunction(
      (selector, wanted) => document.querySelector<HTMLTextAreaElement>(selector)?.value.includes(wanted),
      { polling: 50 },
      key('userscript-source'),
      text,
    )
  await shown('@connect example.com')
  await press(window, 'userscript-save')
  await titled(page, '3: 2')

  const edit = () => window.locator('[data-testid^="userscript-edit-"]').click()
  const type = async (text: string) => {
    await window.locator(key('userscript-source')).click()
    await window.keyboard.down('Control')
    await window.keyboard.press('End')
    await window.keyboard.up('Control')
    await window.keyboard.sendCharacter(text)
  }
  await gone(window, 'userscript-editor')
  await edit()
  await shown('@version 3')
  await type('\nif (true)')
  await window.keyboard.press('Tab')
  await window.keyboard.sendCharacter('show("mine")')
  // Nothing is saved before a person can have seen it.
  await window.waitForSelector(`${key('userscript-save')}:not([aria-disabled])`)
  await pressKey(window, 'Control+s')
  await titled(page, 'mine')
  publish(4)
  await check('1 scripts have a new version')
  await edit()
  await shown('@version 4')
  await press(window, 'userscript-version-running')
  await shown('show("mine")')
  await type('\nshow("still mine")')
  // What was typed doesn't go without a question, not even for a tab.
  for (const keys of ['Escape', 'Control+1']) {
    await pressKey(window, keys)
    await window.waitForSelector(key('userscript-discard'))
    await window.keyboard.press('Escape')
    await gone(window, 'userscript-discard')
  }
  await press(window, 'userscript-save')
  await titled(page, 'still mine')
  await check('Already up to date.')
})

test('whoever types the address of a script reads it each time, also in a new tab', async (t) => {
  const site = await startTestSite(t, {
    '/script.user.js': (_, response) =>
      response.setHeader('content-type', 'text/javascript').end(green(site.origin)),
  })
  const { window } = await sharedBrowser(t)
  for (const _ of ['first', 'again']) {
    await window.locator(key('browser-desktop-address-field')).fill(site.url('/script.user.js'))
    await window.keyboard.press('Enter')
    await press(window, 'userscript-editor-close')
    await gone(window, 'userscript-editor')
  }
})

test('a page can show what is called like a script, and opens one editor by itself, not many', async (t) => {
  const asked: string[] = []
  const site = await startTestSite(t, {
    '/shown.user.js': '<!doctype html><title>A page about a script</title>',
    '/pushy': `<!doctype html><title>Pushy</title><script>
      let count = 0
      setInterval(() => { location = '/script.user.js?' + ++count }, 100)</script>`,
    '/script.user.js': ({ url = '' }, response) => {
      asked.push(url)
      response.setHeader('content-type', 'text/javascript').end(green(site.origin))
    },
  })
  const browser = await sharedBrowser(t, { urls: [site.url('/shown.user.js')] })
  const { window } = browser
  const page = await pageOf(browser, site.url('/shown.user.js'))
  assert.equal(await page.title(), 'A page about a script')
  await page.evaluate(() => {
    location.href = '/pushy'
  })
  await press(window, 'userscript-editor-close')
  await gone(window, 'userscript-editor')
  const before = asked.length
  while (asked.length < before + 3) await new Promise((resolve) => setTimeout(resolve, 20))
  assert.equal(await window.$(key('userscript-editor')), null)
})

test('scripts also come from a file and from the site that the services name', async (t) => {
  const site = await startTestSite(t, { '/shared/scripts': '<!doctype html><title>Shared scripts</title>' })
  const profile = newProfile()
  mkdirSync(join(profile, 'support'), { recursive: true })
  writeFileSync(
    join(profile, 'support', 'services.json'),
    JSON.stringify({ userscripts: site.url('/shared/') }),
  )
  const file = join(profile, 'mine.user.js')
  writeFileSync(file, green(site.origin))
  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  await press(window, 'settings', 'browser-settings-category-6', 'browser-settings-plugin-manager-row')
  const [chooser] = await Promise.all([
    window.waitForFileChooser(),
    press(window, 'userscript-add', 'userscript-add-file'),
  ])
  await chooser.accept([file])
  await press(window, 'userscript-save')
  await window.waitForSelector(`${key('browser-plugin-manager-content')} ::-p-text(Green)`)
  await press(window, 'userscript-add', 'userscript-add-greasyFork')
  await pageOf(browser, site.url('/shared/scripts'))
  await gone(window, 'browser-settings')
})
