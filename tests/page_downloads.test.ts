import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { test } from 'node:test'
import type { DownloadStartRequest } from '../protocol/web_view/web_view.ts'
import { openPageWindow, type TestPage } from './test_pages.ts'
import { startTestSite } from './test_site.ts'

const window = await openPageWindow()

test('whatever a page gives to save is offered with its details, and fetched by the engine only where it must be', async (t) => {
  const requested: string[] = []
  const site = await startTestSite(t, {
    '/': `<a id="link" href="/paper">x</a><a id="named" href="/plain" download="mine.txt">x</a>
      <form method="post" action="/paper"><input name="a" value="1"><button id="form">x</button></form>
      <button id="made" onclick="const link = document.createElement('a')
        link.href = window.URL.createObjectURL(new Blob(['made here'])); link.download = 'made.txt'; link.click()
        window.URL.revokeObjectURL(link.href)">x</button>`,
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
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await page.run(({ view }) => view.focus())
  const offered = async (button: string) => {
    await web.click(button)
    const [request] = (await page.event('onDownloadStartRequest')) as [DownloadStartRequest]
    const { userAgent, sourceFilePath, ...details } = request
    assert.equal(userAgent, await web.evaluate(() => navigator.userAgent))
    return { details, sourceFilePath }
  }
  const paper = {
    contentDisposition: 'attachment; filename="paper.zip"',
    contentLength: 5,
    mimeType: 'application/zip',
    textEncodingName: 'utf-8',
    url: site.url('/paper'),
  }

  assert.deepEqual(await offered('#link'), { details: paper, sourceFilePath: undefined })
  assert.deepEqual(await offered('#named'), {
    details: { contentLength: -1, suggestedFilename: 'mine.txt', url: site.url('/plain') },
    sourceFilePath: undefined,
  })
  assert.deepEqual(requested, ['GET paper'])

  await page.run(({ answers }) => {
    answers.onDownloadStartRequest = () => ({ handled: true })
  })
  const posted = await offered('#form')
  assert.deepEqual(posted.details, { ...paper, suggestedFilename: 'paper.zip' })
  assert.equal(readFileSync(posted.sourceFilePath ?? '', 'utf8'), '12345')
  const made = await offered('#made')
  assert.equal(made.details.suggestedFilename, 'made.txt')
  assert.equal(readFileSync(made.sourceFilePath ?? '', 'utf8'), 'made here')

  await page.run(({ answers }) => {
    answers.onDownloadStartRequest = () => ({ handled: false })
  })
  const refused = await offered('#made')
  while (existsSync(refused.sourceFilePath ?? '')) await new Promise((resolve) => setTimeout(resolve, 5))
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

test('what a private page has had saved goes with the last private page, and what is still coming is given up', async (t) => {
  const [isBegun, isGivenUp] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  const site = await startTestSite(t, {
    '/': `<form method="post" action="/file"><button id="file">x</button></form>
      <form method="post" action="/endless"><button id="endless">x</button></form>`,
    '/file': (_, response) => {
      response.writeHead(200, { 'content-disposition': 'attachment' }).end('between us')
    },
    '/endless': (_, response) => {
      response.writeHead(200, { 'content-disposition': 'attachment' }).write('some')
      response.on('close', isGivenUp.resolve)
      isBegun.resolve()
    },
  })
  const pages = [0, 1].map(() => window.open({ initialSettings: { incognito: true } }))
  const [page, other] = (await Promise.all(pages)) as [TestPage, TestPage]
  await page.run(({ answers }) => {
    answers.onDownloadStartRequest = () => ({ handled: true })
  })
  await page.load(site.url('/'))
  const web = await page.web(site.url('/'))
  await web.click('#file')
  const [{ sourceFilePath = '' }] = (await page.event('onDownloadStartRequest')) as [DownloadStartRequest]
  // A page answers nothing while it waits for another one, so the click may end only with the page.
  const clicked = web.click('#endless')
  await isBegun.promise
  await page.run(({ view }) => view.close())
  await clicked
  await isGivenUp.promise
  assert.equal(readFileSync(sourceFilePath, 'utf8'), 'between us')
  await other.run(({ view }) => view.close())
  while (existsSync(sourceFilePath)) await new Promise((resolve) => setTimeout(resolve, 5))
})
