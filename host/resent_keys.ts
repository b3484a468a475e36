import type { CDPSession, Page } from 'puppeteer-core'
import { windowKeys } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

const shiftModifier = 8

/** Presses a key once more, wherever the keyboard is by now: in our window or in a page. */
export function serveResentKeys(channels: Channels, window: Page): void {
  let session: Promise<CDPSession> | undefined
  channels.serve(windowKeys.resend, async ({ key, code, keyCode, shiftKey }) => {
    session ??= window.createCDPSession()
    const text = key === 'Enter' ? '\r' : [...key].length === 1 ? key : undefined
    const press = {
      key,
      code,
      windowsVirtualKeyCode: keyCode,
      modifiers: shiftKey ? shiftModifier : 0,
    }
    const down = text === undefined ? ({ type: 'rawKeyDown' } as const) : ({ type: 'keyDown', text } as const)
    const engine = await session
    await Promise.all([
      engine.send('Input.dispatchKeyEvent', { ...down, ...press }),
      engine.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press }),
    ])
  })
}
