import type { Page } from 'puppeteer-core'
import { windowKeys } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

/**
 * The window asks to stay when the key that closes a tab may have reached the engine, which would close all of them.
 * The engine asks in the same way before it loads the window anew, and then nothing is lost by going on.
 */
export async function serveClosingWindow(channels: Channels, window: Page): Promise<void> {
  const session = await window.createCDPSession()
  let isLoading = false
  session.on('Page.frameStartedNavigating', () => {
    isLoading = true
  })
  session.on('Page.frameStoppedLoading', () => {
    isLoading = false
  })
  session.on('Page.javascriptDialogOpening', () => {
    if (!isLoading) channels.call(windowKeys.onCommand, 'closeTab')
    // It may have gone by itself.
    session.send('Page.handleJavaScriptDialog', { accept: isLoading }).catch(() => {})
  })
  await session.send('Page.enable')
}
