import assert from 'node:assert/strict'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { test } from 'node:test'
import type { Page } from 'puppeteer-core'
import type { DownloadStartRequest } from '../protocol/web_view/web_view.ts'
import { eventually } from './eventually.ts'
import { openPageWindow, type TestPage } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

/** From now on every file that the page gives is taken when the test says so. */
const takeLater = (page: TestPage) =>
  page.run(({ answers }) => {
    answers.onDownloadStartRequest = async (_, request, file) => {
      await new Promise((resolve) => addEventListener('take-files', resolve, { once: true }))
      Object.assign(globalThis, {
        taken: file.keep().then(async (kept) => ((await kept?.isWhole) ? kept?.file : undefined)),
      })
      return { handled: request !== undefined }
    }
  })

const taken = (page: TestPage) =>
  page.run(async () => {
    dispatchEvent(new Event('take-files'))
    for (;;) {
      const { taken } = globalThis as { taken?: Promise<string | undefined> }
      Object.assign(globalThis, { taken: undefined })
      if (taken) return (await taken) ?? ''
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  })

test('whatever a page gives arrives with the one request that it has made, also when the page moves on', async (t) => {
  const requested: string[] = []
  const site = await startTestSite(t, {
    '/': `<a id="link" href="/paper">x</a><a id="named" href="/plain" download="mine.txt">x</a>
      <form method="post" action="/paper"><input name="a" value="1"><button id="form">x</button></form>
      <button id="made" onclick="const link = document.createElement('a')
        link.href = window.URL.createObjectURL(new Blob(['made here'])); link.download = 'made.txt'; link.click()
        window.URL.revokeObjectURL(link.href)">x</button>
      <a id="data" href="data:text/plain,in the address" download="data.txt">x</a>`,
    '/next': '<title>Next</title>',
    '/paper': (request, response) => {
      requested.push(`${request.method} paper`)
      response.writeHead(200, {
        'content-type': 'application/zip; charset=utf-8',
        'content-disposition': 'attachment; filename="paper.zip"',
        'content-length': 5,
      })
      response.end('12345')
    },
    '/plain': (_, response) => {
      requested.push('plain')
      response.end('plain')
    },
  })
  const page = await window.open()
  const details = {
    contentDisposition: 'attachment; filename="paper.zip"',
    contentLength: 5,
    mimeType: 'application/zip',
  }
  const paper = { ...details, textEncodingName: 'utf-8', url: site.url('/paper') }
  const offered: Readonly<Record<string, readonly [Partial<DownloadStartRequest>, content: string]>> = {
    '#link': [paper, '12345'],
    '#form': [paper, '12345'],
    '#named': [{ suggestedFilename: 'mine.txt', url: site.url('/plain') }, 'plain'],
    '#made': [{ suggestedFilename: 'made.txt', contentLength: 9 }, 'made here'],
    '#data': [{ suggestedFilename: 'data.txt' }, 'in the address'],
  }
  await takeLater(page)
  for (const [button, [expected, content]] of Object.entries(offered)) {
    await page.load(site.url('/'))
    const web = await page.web(site.url('/'))
    await page.focus()
    await web.click(button)
    const [request] = (await page.event('onDownloadStartRequest')) as [DownloadStartRequest]
    assert.equal(request.userAgent, await web.evaluate(() => navigator.userAgent))
    for (const [name, value] of Object.entries(expected))
      assert.equal(request[name as keyof DownloadStartRequest], value, `${button} ${name}`)
    await page.load(site.url('/next'))
    assert.equal(readFileSync(await taken(page), 'utf8'), content, button)
  }
  assert.deepEqual(requested, ['GET paper', 'POST paper', 'plain'])
})

test('what comes to a frame arrives with its one request, also when the frame has gone before the answer', async (t) => {
  const requested: string[] = []
  const site = await startTestSite(t, {
    '/': `<form method="post" action="/once" target="posted"><input name="a" value="1"></form><script>
      const add = (src, name = '') => document.body.append(Object.assign(document.createElement('iframe'), { src, name }))
      const made = () => window.URL.createObjectURL(new Blob(['made here'], { type: 'application/zip' }))
      const gives = {
        frame: () => add('/once'),
        form: () => { add('about:blank', 'posted'); document.forms[0].submit() },
        inner: () => add('/inner'),
        blob: () => add(made()),
        data: () => add('data:application/zip,in the address'),
      }
      </script>${['frame', 'form', 'inner', 'blob', 'data'].map((name) => `<button id="${name}" onclick="gives.${name}()">x</button>`).join('')}`,
    '/inner': '<a href="/once">x</a><script>document.links[0].click()</script>',
    '/once': ({ method }, response) => {
      requested.push(`${method}`)
      response.writeHead(200, { 'content-disposition': 'attachment; filename="once.zip"' }).end('once')
    },
  })
  const page = await window.open()
  await takeLater(page)
  const ends = {
    removed: (web: Page) => web.evaluate(() => document.querySelector('iframe')?.remove()),
    'loaded again': async (web: Page) => {
      await web.evaluate(() => void setTimeout(() => location.reload()))
      await web.waitForFunction(() => !document.querySelector('iframe'))
    },
  }
  for (const [button, content, requests] of [
    ['frame', 'once', ['GET']],
    ['form', 'once', ['POST']],
    ['inner', 'once', ['GET']],
    ['blob', 'made here', []],
    ['data', 'in the address', []],
  ] as const)
    for (const [name, end] of Object.entries(ends)) {
      await page.load(site.url('/'))
      const web = await page.web(site.url('/'))
      await page.focus()
      await web.click(`#${button}`)
      await page.event('onDownloadStartRequest')
      await end(web)
      assert.equal(readFileSync(await taken(page), 'utf8'), content, `${button} ${name}`)
      assert.deepEqual(requested.splice(0), requests, `${button} ${name}`)
    }
})

test('what nobody wants leaves nothing behind, and a page that was closed gives what is wanted after all', async (t) => {
  let isGivenUp = Promise.withResolvers<void>()
  const site = await startTestSite(t, {
    '/': `<a id="endless" href="/endless" download>x</a><a id="late" href="/late">x</a>
      <a id="framed" href="/endless" target="frame">x</a><iframe name="frame"></iframe>`,
    '/endless': (_, response) => {
      response.writeHead(200, { 'content-type': 'application/zip' }).write('some')
      response.on('close', () => isGivenUp.resolve())
    },
    '/late': (_, response) => response.writeHead(200, { 'content-disposition': 'attachment' }).end('late'),
  })
  const page = await window.open()
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  for (const link of ['#endless', '#framed']) {
    await web.click(link)
    await isGivenUp.promise
    isGivenUp = Promise.withResolvers()
  }

  await page.forgetEvents()
  await takeLater(page)
  await web.click('#late')
  await page.event('onDownloadStartRequest')
  await page.run(({ view }) => view.close())
  const file = await taken(page)
  assert.equal(readFileSync(file, 'utf8'), 'late')
  await eventually(() => readdirSync(dirname(file)).filter((name) => name.endsWith('.crdownload')), [])
})

test('what the window wants saved rather than shown is offered like any other file', async (t) => {
  const site = await startTestSite(t, { '/': '<title>Page</title>', '/text': 'a text that pages could show' })
  const page = await window.open()
  await page.run(({ answers }) => {
    answers.shouldOverrideUrlLoading = (_, { request }) =>
      request.url?.endsWith('/text') ? 'DOWNLOAD' : 'ALLOW'
  })
  await page.load(site.url('/'))
  await page.run(({ view }, url) => view.loadUrl({ url }), site.url('/text'))
  const [request] = (await page.event('onDownloadStartRequest')) as [DownloadStartRequest]
  assert.deepEqual([request.url, request.mimeType], [site.url('/text'), 'text/html'])
  assert.equal(await page.run(({ view }) => view.getTitle()), 'Page')
})

test('what a feature has taken from a private page goes with the last private page', async (t) => {
  const site = await startTestSite(t, {
    '/': '<a href="/file">x</a>',
    '/file': (_, response) =>
      response.writeHead(200, { 'content-disposition': 'attachment' }).end('between us'),
  })
  const pages = [0, 1].map(() => window.open({ initialSettings: { incognito: true } }))
  const [page, other] = (await Promise.all(pages)) as [TestPage, TestPage]
  await takeLater(page)
  await page.load(site.url('/'))
  await (await page.web(site.url('/'))).click('a')
  await page.event('onDownloadStartRequest')
  const file = await taken(page)
  await page.run(({ view }) => view.close())
  assert.equal(readFileSync(file, 'utf8'), 'between us')
  await other.run(({ view }) => view.close())
  while (existsSync(file)) await new Promise((resolve) => setTimeout(resolve, 5))
})
