import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { after, test } from 'node:test'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TabsWindow } from './test_tabs.ts'

declare const testTabs: TestTabs

const folder = await buildTestWindow('tests/tabs_window.ts')
after(() => rmSync(folder, { recursive: true }))

/** What the browsing history holds, once the tab in front has this title and everything is stored. */
async function visitsUntil(title: string, window: TabsWindow, origin: string): Promise<string> {
  await window.run(async (awaited) => {
    await testTabs.until(() => testTabs.displayText(testTabs.tabInFront().state) === awaited)
    await testTabs.tabInFront().navigation.stored.written()
  }, title)
  const db = new DatabaseSync(join(window.browser.profile.support, 'vexlan.sqlite'), { readOnly: true })
  const rows = db.prepare('SELECT url, title FROM visit ORDER BY id').all()
  db.close()
  return rows.map(({ url, title }) => `${String(url).replace(origin, '')} ${title}`.trim()).join(', ')
}

/** What goes on sooner has only led somewhere else. */
const read = (window: TabsWindow) =>
  window.run(() => new Promise<void>((resolve) => setTimeout(resolve, 1100)))

test('every page that came is a visit of its own, also when its site leads elsewhere later', async (t) => {
  let hasMoved = false
  const site = await startTestSite(t, {
    '/broken': (request) => request.socket.destroy(),
    '/leads': '<title>Leads on</title><script>location.replace("/page")</script>',
    '/page': '<title>Page</title>',
    '/next': '<title>Next</title>',
    '/home': (_, response) => {
      response.writeHead(hasMoved ? 302 : 200, { location: '/moved', 'content-type': 'text/html' })
      response.end('<title>Home</title>')
    },
    '/moved': '<title>Moved</title>',
  })
  const profile = newProfile()
  const window = await TabsWindow.open(t, folder, { profile })
  await window.load(site.url('/broken'))
  await window.run((url) => testTabs.tabInFront().navigation.load({ url }), site.url('/leads'))
  await window.until(site.url('/page'))
  const page = await window.page(site.url('/page'))
  await page.evaluate(() => history.replaceState({}, '', '/page?tab=1'))
  await window.until(site.url('/page?tab=1'))
  assert.equal(await visitsUntil('Page', window, site.origin), '/page?tab=1 Page')

  await read(window)
  await page.evaluate(() => location.replace('/next'))
  await window.until(site.url('/next'))
  await window.load(site.url('/home'))
  const seen = '/page?tab=1 Page, /next Next, /home Home'
  assert.equal(await visitsUntil('Home', window, site.origin), seen)
  await window.browser.close()

  hasMoved = true
  const again = await TabsWindow.open(t, folder, { profile })
  await again.until(site.url('/moved'))
  assert.equal(await visitsUntil('Moved', again, site.origin), `${seen}, /moved Moved`)
  await again.browser.close()

  // Its tab opens again, and that is no visit; loading it again is one.
  const db = new DatabaseSync(join(again.browser.profile.support, 'vexlan.sqlite'))
  db.exec('DELETE FROM visit')
  db.close()
  const last = await TabsWindow.open(t, folder, { profile })
  await last.until(site.url('/moved'))
  assert.equal(await visitsUntil('Moved', last, site.origin), '')
  await read(last)
  await last.run(() => testTabs.tabInFront().navigation.reload())
  await eventually(() => visitsUntil('Moved', last, site.origin), /^\/moved Moved$/)
})
