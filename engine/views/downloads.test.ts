import assert from 'node:assert/strict'
import { EventEmitter } from 'node:events'
import { test } from 'node:test'
import type { CDPSession } from 'puppeteer-core'
import { pageViewEvents } from '../../protocol/page_views.ts'
import { PageDownloads } from './downloads.ts'
import type { LiveView } from './live_view.ts'

test('a file that the engine saves without having asked is told of, any other one is not', async (t) => {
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
  downloads.describe(view, 'https://a.example/link.zip')
  begin('https://a.example/link.zip')
  begin('https://a.example/picture.png')
  assert.deepEqual(told, [[pageViewEvents.fileBegun, 'https://a.example/picture.png']])
})
