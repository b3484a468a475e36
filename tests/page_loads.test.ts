import assert from 'node:assert/strict'
import type { ServerResponse } from 'node:http'
import { test } from 'node:test'
import { eventually } from './eventually.ts'
import { playingPage, playsOn } from './playing_page.ts'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

test('a page loads, follows a link, goes back and reloads, and its history agrees', async (t) => {
  const site = await startTestSite(t, {
    '/': '<title>First</title><a href="/second">on</a>',
    '/second': '<title>Second</title><link rel="icon" href="/own.png">',
  })
  const page = await window.open()
  const whereAndTitle = () =>
    page.run(({ view }) => {
      const { currentIndex, list = [] } = view.lastHistoryUpdate?.history ?? {}
      return { url: view.getUrl(), title: view.getTitle(), currentIndex, entries: list.length }
    })

  await page.load(site.url('/'))
  assert.deepEqual(await page.event('onProgressChanged'), [10])
  await page.event('onTitleChanged', 'First')
  await page.event('onUpdateVisitedHistory', site.url('/'))
  await (await page.web(site.url('/'))).click('a')
  await page.event('onTitleChanged', 'Second')
  assert.deepEqual(
    [await page.event('onFaviconChanged'), await page.event('onFaviconChanged')],
    [[{ url: site.url('/favicon.ico') }], [{ url: site.url('/own.png') }]],
  )
  await page.event('onUpdateVisitedHistory', site.url('/second'))
  await eventually(whereAndTitle, {
    url: site.url('/second'),
    title: 'Second',
    currentIndex: 1,
    entries: 2,
  })

  await page.run(({ view }) => view.goBack())
  await page.event('onTitleChanged', 'First')
  await page.event('onUpdateVisitedHistory', site.url('/'))
  await eventually(whereAndTitle, { url: site.url('/'), title: 'First', currentIndex: 0, entries: 2 })

  await page.forgetEvents()
  await page.run(({ view }) => view.reload())
  assert.deepEqual(await page.event('onUpdateVisitedHistory'), [site.url('/'), true])
})

test('a page that writes itself anew is still followed', async (t) => {
  const site = await startTestSite(t, { '/': '<title>First</title>' })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await web.evaluate(() => {
    document.open()
    document.write('<title>Written</title><p>text')
    document.close()
  })
  await page.event('onTitleChanged', 'Written')
  await web.evaluate(() => {
    document.title = 'Changed'
  })
  await page.event('onTitleChanged', 'Changed')
})

test('a page that changes its title without end does not keep the window busy', async (t) => {
  const site = await startTestSite(t, {
    '/': `<title>First</title><script>onload = async () => {
      for (let count = 0; count < 5000; count++) await (document.title = 'count ' + count)
      document.title = 'Last'
    }</script>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.run(async ({ recorded }) => {
    while (recorded.findLast(([name]) => name === 'onTitleChanged')?.[1] !== 'Last')
      await new Promise((resolve) => setTimeout(resolve, 20))
  })
  const told = await page.run(({ recorded }) => recorded.filter(([name]) => name === 'onTitleChanged').length)
  assert.ok(told < 100, `${told} titles`)
})

test('a page that is moved, scaled, clipped and hidden plays on and keeps what was typed into it', async (t) => {
  const playing = playingPage()
  const site = await startTestSite(t, { '/': playing.answer })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.focus()
  await web.type('input', 'half a sen')
  for (let round = 0; round < 5; round++) {
    await page.run(({ view }) => {
      const size = { width: 400, height: 300 }
      view.place({
        left: 50,
        top: 40,
        ...size,
        frame: { left: 90, top: 10, width: 200, height: 100, radius: 20 },
      })
      view.place({ left: 0, top: 0, ...size, order: -1, opacity: 0.5 })
      view.place(undefined)
      view.place({ left: 0, top: 0, ...size })
    })
    await playsOn(web)
  }
  await page.focus()
  await web.type('input', 'tence')
  assert.deepEqual([await web.$eval('input', (input) => input.value), playing.loads], ['half a sentence', 1])
})

test('a page that changes its own address while the next one is on its way is still the page that is there', async (t) => {
  const next = Promise.withResolvers<ServerResponse>()
  const site = await startTestSite(t, {
    '/': `<title>First</title><a href="/next" onclick="setTimeout(() => history.replaceState(0, '', '/#on-its-way'))">on</a>`,
    '/next': (_, response) => next.resolve(response),
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.forgetEvents()
  // The protocol answers only when the next page is there.
  const clicked = (await page.web(site.url('/'))).click('a')
  await page.event('onUpdateVisitedHistory', site.url('/#on-its-way'))
  const response = await next.promise
  response.writeHead(200, { 'content-type': 'text/html' }).end('<title>Next</title>')
  await clicked
  assert.deepEqual(await page.event('onPageCommitVisible'), [site.url('/next')])
})

test('only addresses of the kinds listed are loaded', async () => {
  const page = await window.open()
  const refused = [
    'chrome://version',
    'view-source:http://x/',
    'file:///etc/passwd',
    'javascript:1',
    'vexlan://home',
    'about:srcdoc',
    'blob:null/1',
  ]
  const answers = await page.run(
    ({ view }, urls) =>
      Promise.all(
        urls.map((url) =>
          view.loadUrl({ url }).then(
            () => 'loaded',
            () => 'refused',
          ),
        ),
      ),
    refused,
  )
  assert.deepEqual(
    answers,
    refused.map(() => 'refused'),
  )
})

test('a view that is opened for a site shows it in the process that it has begun with', async (t) => {
  const site = await startTestSite(t, { '/': 'news' })
  const url = site.url('/').replace('127.0.0.1', 'news.localhost')
  const engine = await window.browser.chromium.target().createCDPSession()
  const pageProcesses = async () => {
    const { processInfo } = await engine.send('SystemInfo.getProcessInfo')
    return processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id)
  }
  const before = await pageProcesses()
  const newOnes = async () => (await pageProcesses()).filter((id) => !before.includes(id))
  const page = await window.open({ firstUrl: url })
  await page.event('onWebViewCreated')
  const begun = await newOnes()
  assert.equal(begun.length, 1)
  await page.load(url)
  assert.deepEqual(await newOnes(), begun)
})
