import assert from 'node:assert/strict'
import { EventEmitter } from 'node:events'
import { type TestContext, test } from 'node:test'
import type { CDPSession } from 'puppeteer-core'
import { pageViewEvents } from '../../protocol/page_views.ts'
import { PageDownloads } from './downloads.ts'
import type { LiveView } from './live_view.ts'

async function testDownloads(t: TestContext, answers: Readonly<Record<string, object>> = {}) {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const told: unknown[] = []
  const view = {
    tell: (event: unknown, { url }: { url: string }) => told.push([event, url]),
    settings: { userAgent: '' },
    loads: { hasAskedFor: () => false },
    frames: {
      takeAnswerFrom: (url: string) => answers[url],
      suggestedName: () => undefined,
      isSavedFromViewer: () => false,
      takeWishFor: () => 1,
    },
  } as unknown as LiveView
  const engine = Object.assign(new EventEmitter(), { send: async () => {} })
  const downloads = new PageDownloads({
    engine: engine as unknown as CDPSession,
    folder: '/tmp',
    viewOfFrame: () => view,
    extensionOfFrame: async () => undefined,
    offerOfExtension: () => {},
    tellCore: () => {},
    tellWindow: () => {},
  })
  await downloads.start()
  const begin = (url: string) =>
    engine.emit('Browser.downloadWillBegin', { frameId: 'main', guid: url, url, suggestedFilename: url })
  const progress = (url: string) =>
    engine.emit('Browser.downloadProgress', {
      guid: url,
      state: 'inProgress',
      receivedBytes: 1,
      totalBytes: 1,
    })
  return { downloads, view, told, begin, progress }
}

test('a file that the engine saves without having asked is told of each time, one that somebody takes is not', async (t) => {
  const { downloads, view, told, begin } = await testDownloads(t)
  const link = 'https://a.example/link.zip'
  const picture = 'https://a.example/picture.png'
  void downloads.take(view, link)
  begin(link)
  for (const url of [picture, picture, link]) {
    begin(url)
    // The window asks about it, and the person declines.
    downloads.describe(view, url)
    void downloads.take(view, url)
  }
  assert.deepEqual(
    told,
    [picture, picture, link].map((url) => [pageViewEvents.fileBegun, url]),
  )
})

test('a link that leads on to another address gets its file, and not one that comes to a frame meanwhile', async (t) => {
  const framed = 'https://a.example/framed.zip'
  const headers = { disposition: 'attachment', length: 1, all: {} }
  const { downloads, view, begin, progress } = await testDownloads(t, {
    [framed]: { url: framed, method: 'GET', headers, isFramed: true },
  })
  const ofLink = downloads.take(view, 'https://a.example/link')
  downloads.describe(view, framed)
  // The engine can be quicker than the call that takes it.
  begin(framed)
  const ofFrame = downloads.take(view, framed)
  const ledOn = 'https://b.example/led-on.zip'
  begin(ledOn)
  progress(framed)
  progress(ledOn)
  assert.deepEqual(
    (await Promise.all([ofLink, ofFrame])).map((saved) => saved?.name),
    [ledOn, framed],
  )
})
