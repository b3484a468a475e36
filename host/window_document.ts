import { windowKeys } from '../protocol/host_channels.ts'
import type { AssetServer } from './asset_server.ts'
import type { Channels } from './channels.ts'
import { type FirstDocumentOptions, firstDocument } from './first_document.ts'
import type { PrivateContents } from './private_contents.ts'
import { requesterOf } from './requester.ts'

interface WindowDocumentOptions extends Omit<FirstDocumentOptions, 'isWatched'> {
  readonly channels: Channels
  readonly contents: PrivateContents
  /** Whether the document that the window has still works. */
  readonly isAlive: () => boolean
}

export interface WindowDocument {
  /** Views can begin in it. */
  isWatched: boolean
  /** The next one comes back with nothing of what was open. */
  isCalmNext: boolean
  readonly firstSent: Promise<void>
}

/** Gives the window its document, as often as the engine asks for it. */
export function serveWindowDocument(assets: AssetServer, options: WindowDocumentOptions): WindowDocument {
  const { channels, contents, isAlive, ...parts } = options
  const write = firstDocument({ ...parts, isWatched: () => document.isWatched })
  const firstSent = Promise.withResolvers<void>()
  const document: WindowDocument = { isWatched: false, isCalmNext: false, firstSent: firstSent.promise }
  assets.answer('/index.html', async (response) => {
    const requester = await requesterOf(response.req.socket)
    if (requester === 'otherUser') return void response.writeHead(403).end()
    // Some keys and menus of the engine load its window anew, and all pages in it would go. Without a new document it
    // keeps the one that it has.
    if (isAlive()) {
      response.writeHead(204, { 'cache-control': 'no-store' }).end()
      return channels.call(windowKeys.onCommand, 'reload')
    }
    contents.forgetAll()
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
    const isCalm = document.isCalmNext
    document.isCalmNext = false
    response.end(await write({ isCalm, isPrivate: requester === 'sameUser' }))
    firstSent.resolve()
  })
  return document
}
