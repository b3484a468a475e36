import type { CDPSession, Page } from 'puppeteer-core'
import { windowKeys } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

const shiftModifier = 8

/** Presses a key once more, wherever the keyboard is by now: in our window or in a page. */
export function serveResentKeys(channels: Channels, window: Page): void {
  let session: Promise<CDPSession> | undefined
  channels.serve(windowKeys.resend, async ({ isDown, key, code, keyCode, shiftKey }) => {
    session ??= window.createCDPSession()
    const text = key === 'Enter' ? '\r' : [...key].length === 1 ? key : undefined
    await (await session).send('Input.dispatchKeyEvent', {
      type: isDown ? (text === undefined ? 'rawKeyDown' : 'keyDown') : 'keyUp',
      key,
      code,
      windowsVirtualKeyCode: keyCode,
      modifiers: shiftKey ? shiftModifier : 0,
      ...(isDown && text !== undefined && { text }),
    })
  })
}
