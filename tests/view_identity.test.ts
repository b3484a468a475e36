import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import { serveViewCookies } from '../engine/views/cookies.ts'
import { readEngineIdentity, userAgentOverride } from '../engine/views/user_agent.ts'
import type { Channels } from '../host/channels.ts'
import { viewCookies } from '../protocol/web_view/web_view.ts'
import type { ChannelMethod } from '../protocol/wire/wire.ts'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const dayMs = 86_400_000
const window = await openPageWindow()

async function openPages(t: TestContext) {
  const site = await startTestSite(t, { '/common': 'a', '/private': 'b' })
  const open = async (path: string, incognito: boolean) => {
    const view = await window.open({ initialSettings: { incognito } })
    await view.load(site.url(path))
    const page = await view.web(site.url(path))
    return { page, session: await page.createCDPSession() }
  }
  return { site, common: await open('/common', false), private: await open('/private', true) }
}

test('cookies set for a private tab stay in its session', async (t) => {
  const { site, ...pages } = await openPages(t)
  const sessions = [pages.common.session, pages.private.session]
  const handlers = new Map<string, (argument: never) => unknown>()
  const channels = {
    serve: (method: ChannelMethod, handle: () => unknown) => handlers.set(method.name, handle),
  }
  serveViewCookies(channels as unknown as Channels, (viewId) => sessions[viewId])
  const call = async <T, G>(method: ChannelMethod<T, G>, argument: T) =>
    (await handlers.get(method.name)?.(argument as never)) as G

  const [url, path] = [site.url('/'), '/']
  const secret = { viewId: 1, url, path, name: 'secret' }
  const set = (cookie: object) => call(viewCookies.setCookie, { ...secret, value: 'x', ...cookie })
  const names = async () => {
    const lists = [0, 1, 2].map((viewId) => call(viewCookies.getCookies, { viewId, url }))
    return (await Promise.all(lists)).map((cookies) => cookies.map(({ name }) => name))
  }

  const expiresDate = Math.ceil(Date.now() / 1000) * 1000 + dayMs
  assert.equal(await set({ expiresDate, sameSite: 'Strict', isHttpOnly: true }), true)
  assert.equal(await set({ viewId: 0, name: 'open' }), true)
  assert.equal(await set({ domain: 'elsewhere.test' }), false, "no site sets another's cookie")
  assert.equal(await set({ name: 'a;b' }), false)
  assert.equal(await set({ viewId: 2 }), false, 'a view that is gone takes none')
  assert.deepEqual(await names(), [['open'], ['secret'], []])
  assert.deepEqual(await call(viewCookies.getAllCookies, 1), [
    {
      domain: '127.0.0.1',
      expiresDate,
      isHttpOnly: true,
      isSecure: false,
      isSessionOnly: false,
      name: 'secret',
      path,
      sameSite: 'Strict',
      value: 'x',
    },
  ])

  assert.equal(await call(viewCookies.deleteCookie, { ...secret, viewId: 0 }), false)
  assert.equal(await call(viewCookies.deleteCookie, secret), true)
  assert.deepEqual(await names(), [['open'], [], []])
  const elsewhere = { name: 'elsewhere', path: '/shop' }
  assert.equal(await set(elsewhere), true)
  assert.equal(await call(viewCookies.deleteCookie, { ...secret, ...elsewhere }), true)
})

test('a page view says of itself what a plain tab of this engine says', async (t) => {
  const { site, common } = await openPages(t)
  const { chromium, window: ownWindow } = window.browser
  const identity = await readEngineIdentity(chromium, ownWindow)
  await common.session.send('Emulation.setUserAgentOverride', userAgentOverride(identity, ''))

  const tab = await chromium.newPage()
  await tab.goto(site.url('/common'))
  const said = [common.page, tab].map((page) =>
    page.evaluate(async () => {
      const names = ['architecture', 'bitness', 'formFactors', 'fullVersionList', 'model', 'platformVersion']
      const { userAgentData } = navigator as unknown as {
        userAgentData: { getHighEntropyValues(names: string[]): Promise<Record<string, unknown>> }
      }
      const hints = await userAgentData.getHighEntropyValues(names)
      return {
        ...hints,
        userAgent: navigator.userAgent.replace('Headless', ''),
        platform: navigator.platform,
      }
    }),
  )
  assert.deepEqual(await said[0], await said[1])
  assert.equal(await common.page.evaluate(() => navigator.webdriver), false, 'a person is here')
  const missing = await common.page.evaluate(() => ({
    film: document.pictureInPictureEnabled,
    // Pages save by a download instead where these aren't there.
    files: 'showSaveFilePicker' in window || 'showOpenFilePicker' in window,
    ownFiles: 'getDirectory' in navigator.storage,
  }))
  const offered = { film: false, files: false, ownFiles: true }
  assert.deepEqual(missing, offered, 'it offers no button that does nothing')
})
