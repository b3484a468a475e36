import assert from 'node:assert/strict'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import { testCore } from '../core/runtime/test_core.ts'
import { openProfile } from '../host/profile.ts'
import { eventually } from './eventually.ts'
import { pressKey } from './person_keys.ts'
import { filesNaming, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const phone = { width: 430, height: 930 }

/** Pages of our own also stand, inert, on their tabs' cards. */
const press = async (window: Page, ...keys: readonly string[]) => {
  for (const key of keys) await window.locator(`[data-testid^="${key}"]:not([inert] *)`).click()
}
/** Once the field has the keyboard. */
const typeInto = async (window: Page, key: string, text: string) => {
  await window.waitForSelector(`[data-testid="${key}"]:focus`)
  await window.keyboard.type(text)
}
/** Resolves when the list has exactly these rows, each told by a part of its text. */
const untilRows = (window: Page, list: string, parts: readonly string[]) =>
  window.waitForFunction(
    (id, wanted) => {
      const found = [
        ...document.querySelectorAll<HTMLElement>(`[data-testid="${id}"] [data-testid*="-list-item-"]`),
      ].filter((row) => !row.closest('[inert]'))
      return (
        found.length === wanted.length &&
        wanted.every((part, at) => found[at]?.textContent.replace(/\s+/g, ' ').includes(part))
      )
    },
    {},
    list,
    parts,
  )
const bookmarkList = 'browser-bookmarks-scroll'
const historyList = 'browser-history-scroll'

test('a page that was saved, moved and renamed on a phone is there after a restart, and suggested by its name', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>Raised beds</title><meta property="og:image" content="/cover">',
    '/cover': (_, response) => response.writeHead(200, { 'content-type': 'image/png' }).end('a picture'),
  })
  const profile = newProfile()
  const first = await openTestBrowser(t, { profile, size: phone, urls: [site.url('/')] })
  const { window } = first
  // On a phone the title stands on the tab's card only.
  await window.waitForFunction(() => document.body.textContent.includes('Raised beds'))
  await press(window, 'browser-bottom-bar-menu-trigger', 'add_bookmark')
  await window.waitForSelector('::-p-text(Bookmark added)')
  await press(window, 'browser-bottom-bar-menu-trigger', 'bookmarks', 'bookmark-create-folder')
  await typeInto(window, 'bookmark-title-editor-field', 'Garden\n')
  await press(window, 'browser-saved-search-toggle')
  await typeInto(window, 'browser-saved-search-input', 'raised')
  await untilRows(window, bookmarkList, ['Raised beds'])
  await press(window, 'bookmark-actions-', 'bookmark-action-move')
  await window.locator('[data-testid="bookmark-move-target-list"] ::-p-text(Garden)').click()
  await press(window, 'bookmark-move-confirm', 'bookmark-actions-', 'bookmark-action-rename')
  await typeInto(window, 'bookmark-title-editor-field', ' for tomatoes')
  await press(window, 'bookmark-title-editor-save')
  await untilRows(window, bookmarkList, ['Raised beds for tomatoes'])
  await first.close()
  const { core, open } = testCore(openProfile(profile).support)
  await open()
  const cover = core.db().get('SELECT url, is_pinned, CAST(image AS TEXT) AS image FROM site_cover')
  assert.deepEqual({ ...(cover as object) }, { url: site.url('/cover'), is_pinned: 1, image: 'a picture' })
  core.close()

  const { window: next } = await openTestBrowser(t, { profile, size: phone })
  await pressKey(next, 'Control+Shift+o')
  await press(next, 'bookmark-filter-folder-')
  await untilRows(next, bookmarkList, ['Raised beds for tomatoes'])
  await press(next, 'browser-saved-page-close', 'browser-address-bar')
  await typeInto(next, 'browser-address-bar-editable', 'tom')
  await next.waitForSelector('::-p-text(Raised beds for tomatoes)')
  await press(next, 'browser-bottom-bar-menu-trigger', 'bookmarks', 'bookmark-filter-folder-')
  await next.locator(`[data-testid="${bookmarkList}"] ::-p-text(Raised beds for tomatoes)`).click()
  await next.waitForFunction(() => !document.querySelector('[data-testid="browser-saved-page-close"]'))
  await next.waitForSelector('[data-testid="browser-address-bar"][data-editing="false"]')
})

test('on a phone there is one saved page, whose questions come before the keys, and a folder goes only with a yes', async (t) => {
  const site = await startTestSite(t, {
    '/': '<!doctype html><p>No title yet<script src="/late"></script>',
    '/late': async (_, response) => {
      await isSaved.promise
      response.writeHead(200, { 'content-type': 'text/javascript' }).end('document.title = "Late title"')
    },
  })
  const isSaved = Promise.withResolvers<void>()
  const profile = newProfile()
  const { core, open } = testCore(openProfile(profile).support)
  await open()
  const visit = 'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)'
  for (let number = 0; number < 40; number++)
    core.db().run(visit, `https://old.test/${number}`, `Old page ${number}`, Date.now() - number * 60_000)
  core.close()
  const { window } = await openTestBrowser(t, { profile, size: phone, urls: [site.url('/')] })
  await window.waitForFunction((url) => document.body.textContent.includes(url), {}, `127.0.0.1:${site.port}`)
  // Twice by mistake, the second time before it is saved.
  await Promise.all([pressKey(window, 'Control+d'), pressKey(window, 'Control+d')])
  await window.waitForSelector('::-p-text(This page is already bookmarked)')
  isSaved.resolve()

  // The engine takes longer to hand over some keys than others, which no hand is quick enough to notice.
  for (const [keys, list] of [
    ['Control+h', historyList],
    ['Control+Shift+o', bookmarkList],
    ['Control+h', historyList],
  ] as const) {
    await pressKey(window, keys)
    await window.waitForSelector(`[data-testid="${list}"]`)
  }
  await window.waitForSelector(`[data-testid="${historyList}"]:not([inert] *) ::-p-text(Old page 3)`)
  await eventually(async () => (await window.$$('[data-testid="browser-saved-page-close"]')).length, 1)
  const scroll = () =>
    window.$eval(`[data-testid="${historyList}"]`, (list) => {
      list.scrollTo(0, 900)
      return list.scrollTop
    })
  await eventually(scroll, 900)
  await press(window, 'browser-saved-search-toggle')
  await typeInto(window, 'browser-saved-search-input', 'page')
  await window.waitForFunction(
    (id) => document.querySelector(`[data-testid="${id}"]`)?.scrollTop === 0,
    {},
    historyList,
  )

  await pressKey(window, 'Control+Shift+o')
  await window.waitForSelector('[data-testid="bookmark-recent-card"] ::-p-text(Late title)')
  await press(window, 'bookmark-create-folder')
  await window.waitForSelector('[data-testid="bookmark-title-editor-field"]:focus')
  for (const keys of ['Control+t', 'Control+h', 'Control+Shift+Delete']) await pressKey(window, keys)
  await window.keyboard.type('Work')
  await window.keyboard.press('Enter')
  await press(window, 'bookmark-filter-folder-', 'bookmark-create-folder')
  await typeInto(window, 'bookmark-title-editor-field', 'Inner\n')
  await window.waitForSelector(`[data-testid="${bookmarkList}"] ::-p-text(only folders here: Inner)`)
  await press(window, 'bookmark-folder-actions-', 'bookmark-action-delete', 'bookmark-delete-confirm')
  await window.waitForFunction(() => !document.querySelector('[data-testid^="bookmark-filter-folder-"]'))
})

test('three visits are one row, to which its key leads back; deleted, the page is named in no file, and older ones stay', async (t) => {
  const cacheable = { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'max-age=9999' }
  const head = '<title>关于光合作用</title><link rel="icon" href="/secret-icon">'
  const site = await startTestSite(t, {
    '/secret-page': (_, response) =>
      response.writeHead(200, cacheable).end(`${head}<p>${'Long enough. '.repeat(500)}`),
    '/secret-icon': (_, response) =>
      response
        .writeHead(200, { ...cacheable, 'content-type': 'image/svg+xml' })
        .end('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1H0z"/></svg>'),
    '/other': '<title>Other</title>',
  })
  const profile = newProfile()
  const { core, open } = testCore(openProfile(profile).support)
  await open()
  const old = "INSERT INTO visit (url, title, visited_at_ms) VALUES ('https://old.test/', 'Old page', ?)"
  core.db().run(old, Date.now() - 50 * 3600_000)
  core.close()

  const browser = await openTestBrowser(t, { profile })
  const { window } = browser
  const load = async (path: string, title: string) => {
    await press(window, 'browser-desktop-address-field')
    // The keyboard comes from the page.
    await window.waitForFunction(() => document.hasFocus() && document.activeElement?.matches('input'))
    await window.keyboard.type(site.url(path))
    await window.keyboard.press('Enter')
    await window.waitForSelector(`[data-testid^="tab-"][data-active="true"] ::-p-text(${title})`)
  }
  // A single tab stands in no strip.
  await press(window, 'new-tab')
  for (let visit = 0; visit < 3; visit++) {
    await load('/secret-page', '关于光合作用')
    await load('/other', 'Other')
  }
  await pressKey(window, 'Control+h')
  await untilRows(window, historyList, ['Other', '关于光合作用', 'Old page'])
  await press(window, 'browser-saved-sidebar-bookmark', 'browser-bookmark-search')
  await pressKey(window, 'Control+h')
  await untilRows(window, historyList, ['Other', '3 visits', 'Old page'])
  await window.waitForSelector('[data-testid^="history-list-item-"] img')
  await press(window, 'browser-history-search')
  await typeInto(window, 'browser-history-search', '光合')
  await untilRows(window, historyList, ['关于光合作用'])
  await window.locator('[data-testid="tab-2"] [aria-label^="Close Tab"]').click()
  const engine = join(profile, 'engine')
  const isCached = () =>
    readdirSync(engine, { recursive: true, encoding: 'utf8' })
      .filter((file) => /Cache_Data.[0-9a-f]{16}_0$/.test(file))
      .some((file) => readFileSync(join(engine, file)).includes('secret-page'))
  await eventually(isCached, true)
  await window.hover('[data-testid^="history-list-item-"]:not([inert] *)')
  await press(window, 'history-remove-')
  await untilRows(window, historyList, [])
  await eventually(isCached, false)
  await press(
    window,
    'browser-history-search-clear',
    'history-clear-all',
    'last_hour',
    'browser-clear-data-confirm',
  )
  await untilRows(window, historyList, ['Old page'])
  await window.waitForSelector('::-p-text(Browsing data cleared)')
  await browser.close()

  assert.deepEqual(filesNaming(profile, ['secret-page', 'secret-icon', '光合作用']), [])
})

test('bookmarks of another browser keep their folders until a mouse takes one elsewhere, and come once', async (t) => {
  const file = join(newProfile(), 'bookmarks.html')
  const links = Array.from({ length: 2000 }, (_, at) => `<DT><A HREF="https://many.test/${at}">${at}</A>`)
  writeFileSync(
    file,
    `<!DOCTYPE NETSCAPE-Bookmark-file-1><TITLE>Bookmarks</TITLE><H1>Bookmarks Menu</H1>
    <DL><p><DT><H3 ADD_DATE="1700000000">Work &amp; more</H3><DD>Where I earn money
      <DL><p><DT><A HREF="https://mail.test/">Mail</A><DD>a note
        <DT><H3>Inner</H3><DL><p><DT><A HREF="https://wiki.test/?a=1&amp;b=2"></A></DL><p>
        <DT><A HREF="javascript:alert(1)">Script</A></DL><p>
      <DT><H3>Many</H3><DL><p>${links.join('')}</DL><p>
      <DT><A HREF="https://arxiv.org/">Known</A></DL>`,
  )
  const { window, profile } = await openTestBrowser(t, { size: { width: 1280, height: 800 } })
  await pressKey(window, 'Control+Shift+o')
  for (const said of ['Imported 2002 bookmarks', 'Imported 0 bookmarks']) {
    const [chooser] = await Promise.all([window.waitForFileChooser(), press(window, 'bookmark-import')])
    await chooser.accept([file])
    await window.waitForSelector(`::-p-text(${said})`)
  }
  const { core, open } = testCore(profile.support)
  await open()
  const found = core.db().all(`SELECT bookmark_node.title, folder.title AS folder FROM bookmark_node
    LEFT JOIN bookmark_node AS folder ON folder.id = bookmark_node.parent_id
    WHERE bookmark_node.url IS NULL OR folder.title IN ('Work & more', 'Inner') ORDER BY bookmark_node.title`)
  core.close()
  assert.deepEqual(
    found.map((row) => Object.values(row as object)),
    [
      ['Inner', 'Work & more'],
      ['Mail', 'Work & more'],
      ['Many', null],
      ['Work & more', null],
      ['wiki.test', 'Inner'],
    ],
  )

  const folder = (name: string) => window.locator(`[data-testid="browser-saved-sidebar"] ::-p-text(${name})`)
  await folder('Work & more').click()
  await untilRows(window, bookmarkList, ['Mail'])
  await window.locator('[data-testid^="bookmark-list-item-"]:not([inert] *)').hover()
  await window.mouse.down()
  await folder('Inner').hover()
  await window.mouse.up()
  await untilRows(window, bookmarkList, [])
  await folder('Inner').click()
  await untilRows(window, bookmarkList, ['wiki.test', 'Mail'])
  const openAll = async (name: string) => {
    await folder(name).click({ button: 'right' })
    await press(window, 'bookmark-action-open-all')
  }
  await openAll('Many')
  await window.waitForSelector('[role="alertdialog"] ::-p-text(Open 2000 Tabs?)')
  await window.keyboard.press('Escape')
  await openAll('Inner')
  const strip = '[data-testid="browser-desktop-tab-strip"]'
  await eventually(() => window.$eval(strip, (tabs) => tabs.textContent), /wiki\.test.*mail\.test/)
})

test('the history can go together with what sites have stored, and then nobody is signed in any more', async (t) => {
  const cookies: (string | undefined)[] = []
  const site = await startTestSite(t, {
    '/': ({ headers }, response) => {
      cookies.push(headers.cookie)
      response
        .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'in=yes; max-age=9999' })
        .end(`<title>Mail</title><script>localStorage.visits = Number(localStorage.visits ?? 0) + 1</script>`)
    },
  })
  const browser = await openTestBrowser(t, { size: { width: 1280, height: 800 }, urls: [site.url('/')] })
  const { window, chromium } = browser
  const page = await (await chromium.waitForTarget((target) => target.url() === site.url('/'))).asPage()
  const visits = () => page.evaluate(() => localStorage.visits)
  await eventually(visits, '1')
  for (const options of [[], ['browser-clear-data-sites']]) {
    await pressKey(window, 'Control+h')
    await press(window, 'history-clear-all', ...options, 'browser-clear-data-confirm')
    await window.waitForSelector('::-p-text(Browsing data cleared)')
    await press(window, 'browser-saved-page-close')
    await pressKey(window, 'Control+r')
    await eventually(() => cookies.length, options.length + 2)
    await window.waitForSelector('::-p-text(Browsing data cleared)', { hidden: true })
  }
  assert.deepEqual(cookies, [undefined, 'in=yes', undefined])
  await eventually(visits, '1')
})
