import assert from 'node:assert/strict'
import { type TestContext, test } from 'node:test'
import { openBrowser } from '../host/browser.ts'
import { findOwnWorker } from '../host/engine_ways.ts'
import { eventually } from './eventually.ts'
import { startStrictProxy } from './strict_proxy.ts'
import { clickOn, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { startUntrustedSite } from './untrusted_site.ts'

/** The system's proxy for everything that is not on this machine. */
function goThrough(t: TestContext, proxy: string): void {
  Object.assign(process.env, { http_proxy: proxy, https_proxy: proxy })
  t.after(() => {
    delete process.env.http_proxy
    delete process.env.https_proxy
  })
}

test('behind a proxy with a password, the browser itself and its pages go out with one sign-in', async (t) => {
  const asked: string[] = []
  const site = await startTestSite(t, {
    '/': '<title>Outside</title><img src="/picture">',
    '/picture': (_, response) =>
      response
        .setHeader('content-type', 'image/svg+xml')
        .end('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'),
    '/bing/osjson.aspx'({ url = '' }, response) {
      asked.push(url)
      response.end('["",["suggested words"]]')
    },
  })
  const proxy = await startStrictProxy(t, { ports: { 'search.test': site.port, 'page.test': site.port } })
  goThrough(t, `http://127.0.0.1:${proxy.port}`)
  process.env.VEXLAN_SEARCH_ORIGIN = 'http://search.test'
  t.after(() => delete process.env.VEXLAN_SEARCH_ORIGIN)
  const { window, chromium } = await openTestBrowser(t)
  const field = 'browser-desktop-address-field'
  await clickOn(window, field)
  await window.waitForSelector(`[data-testid="${field}"]:focus`)
  await window.keyboard.type('wor')
  // The proxy has refused that, and no page is there that could ask. Nobody is kept from typing.
  await eventually(() => proxy.refusals() > 0, true)
  await window.keyboard.press('Escape')
  // Nor does a panel keep anybody from answering: what it does may be what waits.
  await clickOn(window, 'browser-desktop-menu')
  await clickOn(window, 'downloads')
  await window.waitForSelector('[data-testid="browser-web-sign-in-username"]:focus')
  await window.keyboard.type('ann')
  await clickOn(window, 'browser-web-sign-in-password')
  await window.keyboard.type('p:w')
  await window.keyboard.press('Enter')
  await eventually(() => asked.join(), /query=wor/)
  await clickOn(window, 'browser-download-manager-desktop-panel-close')

  await clickOn(window, field)
  await window.waitForSelector(`[data-testid="${field}"]:focus`)
  await window.keyboard.type('http://page.test/')
  await window.keyboard.press('Enter')
  const target = await chromium.waitForTarget((each) => each.url() === 'http://page.test/')
  await window.waitForSelector('::-p-text(Outside)')
  const page = await target.asPage()
  await page.waitForFunction(() => document.images[0]?.naturalWidth === 9, { polling: 50 })
  assert.equal(await window.$('[data-testid="browser-web-sign-in-username"]'), null)
  assert.ok(proxy.asked.includes('http search.test') && proxy.asked.includes('http page.test'))
})

test('what a page of this machine loads is let through with a sign-in, and so is every extension', async (t) => {
  const site = await startTestSite(t, {
    '/': `<title>Here</title><script>fetch('http://part.test/').then(() => { document.title = 'Whole' })</script>`,
  })
  const outside = await startTestSite(t, {
    '/': (_, response) => response.setHeader('access-control-allow-origin', '*').end(),
  })
  const proxy = await startStrictProxy(t, {
    ports: { 'part.test': outside.port, 'worker.test': outside.port },
  })
  goThrough(t, `http://127.0.0.1:${proxy.port}`)
  const { window, chromium } = await openTestBrowser(t, { urls: [site.url('/')] })
  await clickOn(window, 'browser-web-sign-in-username')
  await window.keyboard.type('ann')
  await clickOn(window, 'browser-web-sign-in-password')
  await window.keyboard.type('p:w')
  await window.keyboard.press('Enter')
  await window.waitForSelector('::-p-text(Whole)')
  assert.ok(proxy.asked.includes('http part.test'))
  // The browser's own extension shares its place in the engine with all others.
  const worker = await (await findOwnWorker(chromium))?.worker()
  const ask = () => worker?.evaluate(() => void fetch('http://worker.test/', { mode: 'no-cors' }))
  await eventually(async () => {
    await ask()
    return proxy.asked.join()
  }, /http worker\.test/)
})

test('nobody can go on to a site that insists on safe connections when its certificate is forged', async (t) => {
  const visited: string[] = []
  const impostor = await startUntrustedSite(t, 'one', ({ headers }, response) => {
    visited.push(headers.host ?? '')
    response.setHeader('content-type', 'text/html').end('<title>Inside</title>')
  })
  // It forbids every request, also one that only asks the engine what it knows.
  const site = await startTestSite(t, {
    '/': (_, response) =>
      void response.setHeader('content-security-policy', "default-src 'none'").end('strict page'),
  })
  const port = Number(new URL(impostor).port)
  const ports = { 'page.test': site.port, 'home.test': port, 'forged.dev': port }
  const proxy = await startStrictProxy(t, { ports })
  goThrough(t, `http://ann:p%3Aw@127.0.0.1:${proxy.port}`)
  const { window, profile } = await openTestBrowser(t, { urls: ['http://page.test/'] })
  const open = (url: string) => openBrowser({ headless: true, urls: [url], profile: profile.folder })
  await open('https://home.test/')
  await clickOn(window, 'browser-certificate-continue')
  await window.waitForSelector('::-p-text(Inside)')
  // The engine has always known that all names of this ending do.
  await open('https://forged.dev/')
  await window.waitForSelector('[role="alert"] ::-p-text(ERR_CERT_AUTHORITY_INVALID)')
  assert.equal(await window.$('[data-testid="browser-certificate-continue"]'), null)
  assert.deepEqual([...new Set(visited)], ['home.test'])
})
