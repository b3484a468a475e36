import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, test } from 'node:test'
import { pageViewEvents } from '../protocol/page_views.ts'
import { buildTestWindow } from './build_test_window.ts'
import { eventually } from './eventually.ts'
import type { TestLifecycle } from './page_lifecycle_window.ts'
import type { TestTabs } from './tabs_window.ts'
import { newProfile } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { TimedWindow } from './timed_window.ts'

declare const testTabs: TestTabs
declare const testLifecycle: TestLifecycle

const folder = await buildTestWindow('tests/page_lifecycle_window.ts')
after(() => rmSync(folder, { recursive: true }))

/** Its first script tells what it finds. */
const page = '<script>found = { ...sessionStorage }</script><button>Press</button>'
declare const found: Readonly<Record<string, string>>

class SessionWindow extends TimedWindow {
  async found(url: string): Promise<unknown> {
    return (await this.page(url)).evaluate(() => found)
  }

  /** As a page does that somebody has pressed. */
  async keep(url: string, items: Readonly<Record<string, string>>): Promise<void> {
    const page = await this.page(url)
    await page.evaluate((kept) => {
      document.querySelector('button')?.addEventListener('click', () => {
        sessionStorage.clear()
        for (const name in kept) sessionStorage.setItem(name, kept[name] ?? '')
      })
    }, items)
    await page.click('button')
  }

  async untilKept(tabId: string, url: string, items: Readonly<Record<string, string>>): Promise<void> {
    const { origin } = new URL(url)
    const read = async () => {
      const kept = JSON.parse((await this.browser.core.askSessions('read', { tabId, origin })) ?? '[]')
      return Object.fromEntries(
        kept.flatMap((name: string, at: number) => (at % 2 ? [] : [[name, kept[at + 1]]])),
      )
    }
    await eventually(read, items)
  }
}

test('what pages keep for their tab is there again after a power cut before their first script, and nowhere else', async (t) => {
  const site = await startTestSite(t, { '/': page, '/next': page })
  const shop = site.url('/')
  const mail = shop.replace('127.0.0.1', 'localhost')
  const profile = newProfile()
  const window = await SessionWindow.open(t, folder, { profile })
  const basket = { basket: '3 \ud83d apples', long: 'ä'.repeat(200_000) }
  const tab = await window.openTab(shop)
  await window.keep(shop, basket)
  await window.load(mail)
  await window.keep(mail, { token: 'Ada' })
  await window.untilKept(tab, shop, basket)
  await window.untilKept(tab, mail, { token: 'Ada' })
  await window.killAll()

  const again = await SessionWindow.open(t, folder, { profile })
  await again.untilLoaded(tab)
  assert.deepEqual(await again.found(mail), { token: 'Ada' })
  await again.run(() => testTabs.tabInFront().navigation.go(-1))
  await again.until(shop)
  assert.deepEqual(await again.found(shop), basket)
  await again.openTab(site.url('/next'))
  assert.deepEqual(await again.found(site.url('/next')), {})
})

test('what a page has ended itself, or a person has cleared, comes back in no new view of the tab; all else does', async (t) => {
  const site = await startTestSite(t, { '/': page })
  const url = site.url('/')
  const window = await SessionWindow.open(t, folder)
  /** In a new view. */
  const wake = async (tabId: string) => {
    const before = await window.page(url)
    await window.run((id) => testTabs.findTab(id)?.putToSleep(), tabId)
    await eventually(() => before.isClosed(), true)
    await window.run((id) => testTabs.findTab(id)?.openPage(), tabId)
    await window.untilLoaded(tabId)
  }
  for (const type of ['normal', 'private'] as const) {
    const tab = await window.openTab(url, await window.windowId(type))
    await window.keep(url, { token: type })
    await window.untilKept(tab, url, { token: type })
    await wake(tab)
    assert.deepEqual(await window.found(url), { token: type })
    // It signs out, and loads itself anew at once.
    await (await window.page(url)).evaluate(() => {
      sessionStorage.clear()
      setTimeout(() => location.reload())
    })
    await window.untilKept(tab, url, {})
    await eventually(() => window.found(url).catch(() => 'on its way'), {})
    await wake(tab)
    assert.deepEqual(await window.found(url), {})
    if (type === 'private') continue
    await window.keep(url, { token: 'Ben' })
    await window.untilKept(tab, url, { token: 'Ben' })
    await window.run(() => testLifecycle.clearSiteData(0))
    await wake(tab)
    assert.deepEqual(await window.found(url), {})
    await window.run((id) => testTabs.closeTab(id), tab)
  }
})

test('a sign-in is stored at once, also of a page that sends its password without a form', async (t) => {
  const site = await startTestSite(t, {
    '/': `<input type="password"><script>
      onkeydown = ({ key }) => { if (key === 'Enter') fetch('/sign-in') }
    </script>`,
    '/sign-in': (_, response) => response.writeHead(200, { 'set-cookie': 'sid=7; HttpOnly' }).end(),
  })
  const window = await SessionWindow.open(t, folder)
  const { channels } = window.browser
  const { call } = channels
  const stored = Promise.withResolvers<void>()
  channels.call = (method, argument) => {
    if ((method as unknown) === pageViewEvents.cookiesDue) stored.resolve()
    return call.call(channels, method, argument)
  }
  await window.openTab(site.url('/'))
  await window.type(site.url('/'), 'secret')
  const page = await window.page(site.url('/'))
  await page.keyboard.press('Enter')
  await stored.promise
  const session = await page.createCDPSession()
  const kept = async () => {
    const { cookies } = await session.send('Network.getCookies', { urls: [site.url('/')] })
    return cookies.map(({ name, session }) => [name, session])
  }
  await eventually(kept, [['sid', false]])
})
