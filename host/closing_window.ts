import type { Page } from 'puppeteer-core'
import { closingWindow } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

/**
 * The engine's own question can't wait for what pages say, so the window stays at first and then decides by itself.
 * The engine asks in the same way before it loads the window anew, and then nothing is lost by going on.
 */
export async function serveClosingWindow(
  channels: Channels,
  window: Page,
  close: () => Promise<void>,
): Promise<void> {
  // Its answer would wait for the window, which is about to go.
  channels.serve(closingWindow.close, () => void close())
  const session = await window.createCDPSession()
  let isLoading = false
  session.on('Page.frameStartedNavigating', () => {
    isLoading = true
  })
  session.on('Page.frameStoppedLoading', () => {
    isLoading = false
  })
  session.on('Page.javascriptDialogOpening', () => {
    if (!isLoading) channels.call(closingWindow.onKept, undefined)
    // It may have gone by itself.
    session.send('Page.handleJavaScriptDialog', { accept: isLoading }).catch(() => {})
  })
  await session.send('Page.enable')
}
