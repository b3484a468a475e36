import type { Page } from 'puppeteer-core'
import { windowKeys } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

/** As the protocol counts them: Control, or Command on a Mac. */
const mainModifier = process.platform === 'darwin' ? 4 : 2
const zeroKeyCode = 48

/** Pages are enlarged one by one, never our window. Only the engine's own key for it takes that back. */
export function serveWindowScale(channels: Channels, window: Page): void {
  channels.serve(windowKeys.unscale, async () => {
    const session = await window.createCDPSession()
    try {
      const { cssVisualViewport } = await session.send('Page.getLayoutMetrics')
      if (cssVisualViewport.scale !== 1)
        await session.send('Emulation.setPageScaleFactor', { pageScaleFactor: 1 })
      const scale = cssVisualViewport.zoom ?? 1
      if (scale !== 1) {
        // It has no name, so that neither our window nor a page takes it for theirs.
        const key = { windowsVirtualKeyCode: zeroKeyCode, modifiers: mainModifier }
        await session.send('Input.dispatchKeyEvent', {
          type: 'rawKeyDown',
          nativeVirtualKeyCode: zeroKeyCode,
          ...key,
        })
        await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
      }
      return scale
    } finally {
      await session.detach()
    }
  })
}
