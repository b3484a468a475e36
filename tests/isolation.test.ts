import assert from 'node:assert/strict'
import { join } from 'node:path'
import { test } from 'node:test'
import { windowFolder } from '../host/browser.ts'
import { windowOrigin } from '../host/chromium.ts'
import { bindings } from '../protocol/transport.ts'
import { openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

test('a web page reaches neither the host nor the core, whichever door it tries', async (t) => {
  const site = await startTestSite(t, { '/': '<title>stranger</title>' })
  const browser = await openTestBrowser(t, { urls: [site.url('/')] })
  const target = await browser.chromium.waitForTarget((candidate) => candidate.url() === site.url('/'))
  const page = await target.asPage()
  await page.waitForFunction(() => document.title === 'stranger')

  const privatePath = browser.contents.offer({ file: join(windowFolder, 'icon.png') })
  const doors = await page.evaluate(
    async (names, ownOrigin, port, secret) => {
      const attempt = async (work: () => Promise<string>) => work().catch(() => 'closed')
      const files = [`http://127.0.0.1:${port}`, `http://vexlan.localhost:${port}`, 'http://vexlan.localhost']
      const found: Record<string, string> = {}
      for (const name of names) found[name] = name in globalThis ? 'open' : 'closed'
      for (const origin of files) {
        for (const path of ['/index.html', '/main.js', '/icon.png', secret]) {
          const url = origin + path
          found[`fetch ${url}`] = await attempt(async () => ((await fetch(url)).ok ? 'open' : 'closed'))
          found[`image ${url}`] = await attempt(
            () =>
              new Promise((resolve) => {
                const image = new Image()
                image.onload = () => resolve('open')
                image.onerror = () => resolve('closed')
                image.src = url
              }),
          )
          found[`script ${url}`] = await attempt(
            () =>
              new Promise((resolve) => {
                const script = document.createElement('script')
                script.onload = () => resolve('open')
                script.onerror = () => resolve('closed')
                script.src = url
                document.head.append(script)
              }),
          )
        }
      }
      found.socket = await attempt(
        () =>
          new Promise((resolve) => {
            const socket = new WebSocket(`ws://127.0.0.1:${port}/`)
            socket.onopen = () => resolve('open')
            socket.onerror = () => resolve('closed')
          }),
      )
      found.frame = await attempt(async () => {
        const frame = document.createElement('iframe')
        frame.src = `${ownOrigin}index.html`
        document.body.append(frame)
        await new Promise((resolve) => setTimeout(resolve, 300))
        return frame.contentDocument?.getElementById('root') ? 'open' : 'closed'
      })
      return found
    },
    Object.values(bindings),
    windowOrigin,
    browser.assetPort,
    privatePath,
  )
  assert.deepEqual(
    Object.entries(doors).filter(([, state]) => state !== 'closed'),
    [],
  )
})
