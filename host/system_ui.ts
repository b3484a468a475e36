import type { Page } from 'puppeteer-core'
import { systemUi } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

export function serveSystemUi(channels: Channels, window: Page): void {
  channels.serve(systemUi.setFullscreen, async (isFullscreen) => {
    const session = await window.createCDPSession()
    try {
      const { windowId, bounds } = await session.send('Browser.getWindowForTarget')
      if (isFullscreen === (bounds.windowState === 'fullscreen')) return
      const windowState = isFullscreen ? 'fullscreen' : 'normal'
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    } finally {
      await session.detach()
    }
  })
}
