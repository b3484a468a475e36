import assert from 'node:assert/strict'
import { EventEmitter } from 'node:events'
import { test } from 'node:test'
import type { CDPSession } from 'puppeteer-core'
import { pageViewEvents } from '../../protocol/page_views.ts'
import { PageDownloads } from './downloads.ts'
import type { LiveView } from './live_view.ts'

test('a file that the engine saves without having asked is told of each time, one that somebody takes is not', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const told: unknown[] = []
  const view = {
    tell: (event: unknown, { url }: { url: string }) => told.push([event, url]),
    settings: { userAgent: '' },
    loads: { hasAskedFor: () => false },
    frames: { takeAnswerFrom: () => undefined, suggestedName: () => undefined, takeWishFor: () => 1 },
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
    engine.emit('Browser.downloadWillBegin', { frameId: 'main', guid: url, url, suggestedFilename: '' })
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
