import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'

const modifiers: Readonly<Record<string, number>> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 }
/** The engine goes by these, as a keyboard sends them. */
const codes: Readonly<Record<string, readonly [code: string, keyCode: number]>> = {
  '+': ['Equal', 187],
  '=': ['Equal', 187],
  '-': ['Minus', 189],
  Tab: ['Tab', 9],
  Enter: ['Enter', 13],
  Escape: ['Escape', 27],
  PageUp: ['PageUp', 33],
  PageDown: ['PageDown', 34],
  Home: ['Home', 36],
  Delete: ['Delete', 46],
  ArrowLeft: ['ArrowLeft', 37],
  ArrowRight: ['ArrowRight', 39],
}

const answeredWithinMs = 1000

function codeOf(key: string): readonly [string, number] {
  if (/^F\d+$/.test(key)) return [key, 111 + Number(key.slice(1))]
  if (/^\d$/.test(key)) return [`Digit${key}`, 48 + Number(key)]
  return codes[key] ?? [`Key${key.toUpperCase()}`, key.toUpperCase().charCodeAt(0)]
}

/**
 * Presses a key such as `Control+w` wherever the window's keyboard is. What no page and no program of ours takes goes on
 * to the engine, as it does with a real keyboard; the library's own keys never get that far. It is held for as long as
 * `hold` takes.
 */
export async function pressKey(window: Page, keys: string, hold?: () => Promise<unknown>): Promise<void> {
  const [, held = '', key = ''] = /^((?:\w+\+)*)(.+)$/.exec(keys) ?? []
  const [code, keyCode] = codeOf(key)
  const press = {
    key,
    code,
    windowsVirtualKeyCode: keyCode,
    modifiers: held.split('+').reduce((sum, name) => sum + (modifiers[name] ?? 0), 0),
  }
  const session = await window.createCDPSession()
  // What becomes of a key in a page that is just ending, the engine never says.
  const send = (type: 'rawKeyDown' | 'char' | 'keyUp', text?: string) =>
    Promise.race([
      session.send('Input.dispatchKeyEvent', {
        type,
        nativeVirtualKeyCode: keyCode,
        ...press,
        text,
        unmodifiedText: text,
      }),
      pause(answeredWithinMs, undefined, { ref: false }),
    ])
  await send('rawKeyDown')
  // A letter is typed all the same, and pages may have a use for it.
  if (/^Alt\+\w$/.test(keys)) await send('char', key)
  await hold?.()
  await send('keyUp')
  await session.detach()
}
