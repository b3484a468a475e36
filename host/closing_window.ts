import type { Page } from 'puppeteer-core'
import { closingWindow } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import { windowOrigin } from './chromium.ts'

interface ClosingWindowOptions {
  readonly close: () => Promise<void>
  /** Whether an extension wants it, and not the person. */
  readonly isAttacked: () => Promise<boolean>
  readonly onAttacked: () => void
}

/**
 * The engine's own question can't wait for what pages say, so the window stays at first and then decides by itself.
 * The engine asks in the same way before it loads the window anew, and then nothing is lost by going on. Before anything
 * else takes its place it stays as well.
 */
export async function serveClosingWindow(
  channels: Channels,
  window: Page,
  { close, isAttacked, onAttacked }: ClosingWindowOptions,
): Promise<void> {
  // Its answer would wait for the window, which is about to go.
  channels.serve(closingWindow.close, () => void close())
  const session = await window.createCDPSession()
  const { frameTree } = await session.send('Page.getFrameTree')
  let goingTo: string | undefined
  session.on('Page.frameStartedNavigating', ({ frameId, url }) => {
    if (frameId === frameTree.frame.id) goingTo = url
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === frameTree.frame.id) goingTo = undefined
  })
  session.on('Page.javascriptDialogOpening', async ({ type, frameId }) => {
    // Extensions ask the person something in frames of the window, and the engine shows that itself.
    if (type !== 'beforeunload' || frameId !== frameTree.frame.id) return
    const accept = goingTo?.startsWith(windowOrigin) ?? false
    const isClosing = goingTo === undefined
    if (!accept) goingTo = undefined
    // It may have gone by itself.
    session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
    if (accept) return
    if (await isAttacked().catch(() => false)) onAttacked()
    else if (isClosing) channels.call(closingWindow.onKept, undefined)
  })
  await session.send('Page.enable')
}
