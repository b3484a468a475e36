import type { CDPSession, Browser as Chromium, Protocol } from 'puppeteer-core'
import { extensionFilesDomain } from '../protocol/filter_rules.ts'
import { openingName } from '../protocol/opening_address.ts'
import { nowherePattern } from './proxy_access.ts'
import { ignoreIfGone } from './views/ignore_if_gone.ts'

/** Files of extensions for pages: these requests go nowhere but here. */
const filesPattern = {
  urlPattern: `https://*.${extensionFilesDomain}/*`,
  requestStage: 'Request',
} as const

type OnPaused = (paused: Protocol.Fetch.RequestPausedEvent) => void

/** All requests for documents, from before the window is there: its document begins a view by itself. */
export interface DocumentWatch {
  readonly engine: CDPSession
  /** Gives what has waited, and all that follows. */
  follow(onPaused: OnPaused): void
}

export async function watchDocuments(chromium: Chromium): Promise<DocumentWatch> {
  const engine = await chromium.target().createCDPSession()
  const waiting: Protocol.Fetch.RequestPausedEvent[] = []
  let tell: OnPaused = (paused) => {
    if (openingName(paused.request.url)) waiting.push(paused)
    else void engine.send('Fetch.continueRequest', { requestId: paused.requestId }).catch(ignoreIfGone)
  }
  engine.on('Fetch.requestPaused', (paused) => tell(paused))
  const patterns = [
    { resourceType: 'Document', requestStage: 'Request' },
    { resourceType: 'Document', requestStage: 'Response' },
  ] as const
  await engine.send('Fetch.enable', {
    patterns: [filesPattern, nowherePattern, ...patterns],
    handleAuthRequests: true,
  })
  return {
    engine,
    follow(onPaused) {
      tell = onPaused
      waiting.forEach(onPaused)
    },
  }
}
