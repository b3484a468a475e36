import assert from 'node:assert/strict'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { test } from 'node:test'
import type { Frame } from 'puppeteer-core'
import { eventually } from './eventually.ts'
import { pdfFile } from './pdf_file.ts'
import { pressKey } from './person_keys.ts'
import { shareBrowser } from './shared_browser.ts'
import { drawn } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const sharedBrowser = shareBrowser()

// Without a display the engine asks nobody how to print: it gets as far as telling the page, or its viewer.
test('who prints gets what fills the page, or the page without the frames that would never come to paper', async (t) => {
  const printed: string[] = []
  const tells = (name: string) =>
    `<script>onbeforeprint = () => navigator.sendBeacon('/printed?${name}')</script>`
  const answers = {
    '/': `${tells('frame')}Inside`,
    '/printed': ({ url }: IncomingMessage, response: ServerResponse) => {
      printed.push(`${url}`)
      response.end()
    },
  }
  const other = await startTestSite(t, answers)
  const foreign = `src="${other.url('/').replace('127.0.0.1', 'localhost')}"`
  const most = 'style="position: fixed; inset: 50px 0 0; width: 100%; height: calc(100% - 50px)"'
  const file = pdfFile([{ lines: ['Agreement'] }])
  const site = await startTestSite(t, {
    ...answers,
    '/paper': (_, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(file),
    '/own': `<iframe ${foreign}></iframe>`,
    '/embedded': `${tells('page')}<embed ${most} src="/paper">`,
    '/framed': `${tells('page')}<iframe ${most} src="/paper"></iframe>`,
    '/filled': `${tells('page')}<iframe ${most} ${foreign}></iframe>`,
    '/beside': `${tells('page')}<iframe ${foreign}></iframe><iframe src="/own"></iframe>`,
  })
  const open = async (path: string) => {
    const { chromium } = await sharedBrowser(t, { urls: [site.url(path)] })
    const target = await chromium.waitForTarget((each) => each.url() === site.url(path))
    const page = await target.asPage()
    await page.waitForFunction(() => document.readyState === 'complete')
    await drawn(page)
    return page
  }
  for (const path of ['/embedded', '/framed']) {
    const page = await open(path)
    const viewer = await page.waitForFrame((each) => each.url().startsWith('chrome-extension:'))
    await viewer.evaluate(() =>
      addEventListener('message', ({ data }) => {
        if (data.type === 'print') document.title = 'printed'
      }),
    )
    await pressKey(page, 'Control+p')
    await eventually(() => viewer.title(), 'printed')
  }
  await pressKey(await open('/filled'), 'Control+p')
  await eventually(() => printed, ['/printed?frame'])

  const page = await open('/beside')
  await pressKey(page, 'Control+p')
  await eventually(() => printed, ['/printed?frame', '/printed?page'])
  await page.emulateMediaType('print')
  const look = (frame: Frame) =>
    frame.$$eval('iframe', (all) => all.map((each) => getComputedStyle(each).visibility))
  const own = await page.waitForFrame(site.url('/own'))
  assert.deepEqual(await Promise.all([look(page.mainFrame()), look(own)]), [
    ['hidden', 'visible'],
    ['hidden'],
  ])
})
