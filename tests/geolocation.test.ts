import assert from 'node:assert/strict'
import { after, type TestContext, test } from 'node:test'
import type { TestPrompts } from './page_prompts_window.tsx'
import { openWindow } from './prompts_window.ts'
import { addHosts, trustIdentity } from './test_browser.ts'
import { startTestSite } from './test_site.ts'
import { startUntrustedSite } from './untrusted_site.ts'

declare const testPrompts: TestPrompts

/** What the engine's own service for places answers; nothing as if there were no network. */
let place: { readonly lat: number; readonly lng: number } | undefined
const service = await startUntrustedSite({ after }, 'one', (_, response) => {
  if (!place) return void response.destroy()
  response.setHeader('content-type', 'application/json')
  response.end(JSON.stringify({ location: place, accuracy: 30 }))
})
trustIdentity('one')
addHosts({ after }, 'www.googleapis.com', Number(new URL(service).port))

async function openPage(t: TestContext) {
  const script = `<script>
    const ask = (method) => new Promise((resolve) =>
      navigator.geolocation[method](({ coords }) => resolve(coords.latitude), ({ code }) => resolve('error ' + code)))
  </script>`
  const site = await startTestSite(t, {
    '/trusted': script,
    '/other': script,
    '/': ({ socket }, response) => {
      const other = `//localhost:${socket.localPort}`
      response.end(`${script}<iframe src="${other}/trusted" allow="geolocation"></iframe>
        <iframe src="${other}/other"></iframe>`)
    },
  })
  const browser = await openWindow(t)
  const page = await browser.open(site.url('/'))
  const allow = () => browser.press('browser-web-geolocation-allow')
  const ask = (path: string, method = 'getCurrentPosition') =>
    page
      .frames()
      .find((frame) => new URL(frame.url()).pathname === path)
      ?.evaluate(`ask('${method}')`)
  const allowInSettings = () =>
    browser.window.evaluate((origin) => testPrompts.decideLocation(origin, 'allow'), site.origin)
  return { allow, allowInSettings, ask }
}

test('a page that may know its place gets it from the engine, and so does a frame that it trusts', async (t) => {
  place = { lat: 49.2, lng: 16.6 }
  const { allow, ask } = await openPage(t)
  const first = ask('/')
  await allow()
  assert.equal(await first, 49.2)
  assert.equal(await ask('/', 'watchPosition'), 49.2)
  assert.equal(await ask('/trusted'), 49.2)
  assert.equal(await ask('/other'), 'error 1')
})

test('without a network, a page hears that its place is not known', async (t) => {
  place = undefined
  const { allowInSettings, ask } = await openPage(t)
  await allowInSettings()
  assert.equal(await ask('/', 'watchPosition'), 'error 2')
})
