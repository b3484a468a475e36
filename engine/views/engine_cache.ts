import type { CDPSession, Page } from 'puppeteer-core'
import type { Channels } from '../../host/channels.ts'
import { engineCache } from '../../protocol/web_view/web_view.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'

export function serveEngineCache(
  channels: Channels,
  window: Page,
  privateSessions: () => readonly CDPSession[],
): void {
  channels.serve(engineCache.clearAll, async () => {
    const session = await window.createCDPSession()
    try {
      // The window's reaches all pages but the private ones.
      await session.send('Network.clearBrowserCache')
      const clearings = privateSessions().map((view) =>
        view.send('Network.clearBrowserCache').catch(ignoreIfGone),
      )
      await Promise.all(clearings)
    } finally {
      await session.detach()
    }
  })
}
