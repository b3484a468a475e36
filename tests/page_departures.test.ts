import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openPageWindow, type TestPage } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

test('a page with something unsaved is left only when the person agrees, whichever way it goes', async (t) => {
  const site = await startTestSite(t, {
    '/next': '<title>Next</title>',
    '/': `<title>Form</title><input><a href="/next">next</a>
      <script>onbeforeunload = () => document.querySelector('input').value ? 'unsaved' : undefined</script>`,
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.focus()
  await web.click('input')
  await web.keyboard.type('text')
  await web.click('a')
  assert.deepEqual(await page.event('onJsBeforeUnload'), [{ url: site.url('/') }])
  await page.run(({ view }, url) => view.loadUrl({ url }), site.url('/next'))
  await page.event('onJsBeforeUnload')
  assert.deepEqual([await web.title(), await web.$eval('input', ({ value }) => value)], ['Form', 'text'])

  await page.run(({ answers }) => {
    answers.onJsBeforeUnload = () => ({ action: 'CONFIRM' })
  })
  await web.click('a')
  await page.event('onTitleChanged', 'Next')
})

/** Gives every page by itself but one, so no request tells of them. */
const worker = `
  const form = \`<title>Form</title><input><a id="link" href="/linked"></a><a id="passed" href="/passed"></a>
    <form method="post" action="/sent"><button>Send</button></form>
    <script>onbeforeunload = () => document.querySelector('input').value ? 'unsaved' : undefined</script>\`
  addEventListener('install', () => skipWaiting())
  addEventListener('activate', (event) => event.waitUntil(clients.claim()))
  addEventListener('fetch', (event) => {
    const { mode, method, url } = event.request
    const { pathname } = new URL(url)
    if (mode !== 'navigate' || pathname === '/passed') return
    const page = pathname === '/form' ? form : '<title>' + method + ' ' + pathname + '</title>'
    event.respondWith(new Response(page, { headers: { 'content-type': 'text/html' } }))
  })`
const press = (page: TestPage, selector: string) =>
  page.run(
    ({ view }, pressed) => void view.evaluateJavascript(`document.querySelector('${pressed}').click()`),
    selector,
  )
const departures: Record<string, { leave(page: TestPage, origin: string): unknown; leadsTo: string }> = {
  'a link': { leave: (page) => press(page, '#link'), leadsTo: 'GET /linked' },
  'a link whose page the server gives': { leave: (page) => press(page, '#passed'), leadsTo: 'Server' },
  'a form': { leave: (page) => press(page, 'button'), leadsTo: 'POST /sent' },
  'a typed address': {
    leave: (page, origin) => page.run(({ view }, url) => void view.loadUrl({ url }), `${origin}/typed`),
    leadsTo: 'GET /typed',
  },
  'a typed address whose page the server gives': {
    leave: (page, origin) => page.run(({ view }, url) => void view.loadUrl({ url }), `${origin}/passed`),
    leadsTo: 'Server',
  },
  'a reload': { leave: (page) => page.run(({ view }) => void view.reload()), leadsTo: 'Form' },
  'a step back': { leave: (page) => page.run(({ view }) => void view.goBack()), leadsTo: 'GET /before' },
}

test('a page with something unsaved is also kept when a service worker has the next one', async (t) => {
  const site = await startTestSite(t, {
    '/': `<script>navigator.serviceWorker.oncontrollerchange = () => { document.title = 'Ready' }
      navigator.serviceWorker.register('/worker.js')</script>`,
    '/passed': '<title>Server</title>',
    '/worker.js': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/javascript' })
      response.end(worker)
    },
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.event('onTitleChanged', 'Ready')
  for (const [name, { leave, leadsTo }] of Object.entries(departures)) {
    await t.test(name, async () => {
      await page.load(site.url('/before'))
      await page.load(site.url('/form'))
      const web = await page.web(site.url('/form'))
      await page.focus()
      await web.click('input')
      await web.keyboard.type('text')
      const readForm = () =>
        page.run(({ view }) =>
          view.evaluateJavascript(`document.title + ': ' + document.querySelector('input')?.value`),
        )
      assert.equal(await readForm(), 'Form: text')

      await page.forgetEvents()
      await page.run(({ answers }) => {
        answers.onJsBeforeUnload = (view) => {
          view.stopLoading()
          return { action: 'CANCEL' }
        }
      })
      await leave(page, site.origin)
      assert.deepEqual(await page.event('onJsBeforeUnload'), [{ url: site.url('/form') }])
      assert.equal(await readForm(), 'Form: text')

      await page.run(({ answers }) => {
        answers.onJsBeforeUnload = () => ({ action: 'CONFIRM' })
      })
      await leave(page, site.origin)
      await page.event('onTitleChanged', leadsTo)
      const count = await page.run(
        ({ recorded }) => recorded.filter(([event]) => event === 'onJsBeforeUnload').length,
      )
      assert.equal(count, 1)
    })
  }
})

test('another place in a page with a service worker is reached without a question', async (t) => {
  const site = await startTestSite(t, {
    '/': `<script>navigator.serviceWorker.oncontrollerchange = () => { document.title = 'Ready' }
      navigator.serviceWorker.register('/worker.js')</script>`,
    '/worker.js': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/javascript' })
      response.end(worker)
    },
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.event('onTitleChanged', 'Ready')
  await page.load(site.url('/form'))
  const web = await page.web(site.url('/form'))
  await page.focus()
  await web.click('input')
  await web.keyboard.type('text')
  await web.evaluate(() => history.pushState(null, '', '/step'))
  await page.event('onUpdateVisitedHistory', site.url('/step'))
  await page.forgetEvents()
  await page.run(({ view }) => void view.goBack())
  await page.event('onUpdateVisitedHistory', site.url('/form'))
  await page.run(({ view }, url) => void view.loadUrl({ url }), site.url('/form#part'))
  await page.event('onUpdateVisitedHistory', site.url('/form#part'))
  const questions = await page.run(({ recorded }) =>
    recorded.filter(([event]) => event === 'onJsBeforeUnload'),
  )
  assert.deepEqual(questions, [])
  assert.equal(await web.evaluate(() => document.querySelector('input')?.value), 'text')
})

test('when a page loses its process, all of its site say so and reload, and other sites never notice', async (t) => {
  const site = await startTestSite(t, { '/a': '<title>A</title>', '/b': '<title>B</title>' })
  const otherSite = await startTestSite(t, { '/': '<title>Other</title>' })
  const pages = [await window.open(), await window.open(), await window.open()]
  const urls = [site.url('/a'), site.url('/b'), otherSite.url('/').replace('127.0.0.1', 'localhost')]
  for (const [index, page] of pages.entries()) await page.load(urls[index] as string)
  const [first, second, other] = pages as [(typeof pages)[0], (typeof pages)[0], (typeof pages)[0]]

  const session = await (await first.web(urls[0] as string)).createCDPSession()
  session.send('Page.crash').catch(() => {})
  for (const page of [first, second]) {
    assert.deepEqual(await page.event('onRenderProcessGone'), [{ didCrash: true }])
    await page.forgetEvents()
    await page.run(({ view }) => view.reload())
    await page.event('onLoadStop')
  }
  assert.equal(await other.run(({ view }) => view.evaluateJavascript('document.title')), 'Other')
  assert.ok(!(await other.run(({ recorded }) => recorded.some(([name]) => name === 'onRenderProcessGone'))))
})
