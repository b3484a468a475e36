import { windowKeys } from '../../protocol/host_channels.ts'
import type { KeyForTab } from '../../protocol/page_reports.ts'
import { callHost } from '../platform/host_channels.ts'

const typedKeys = /^(.|Enter|Tab|Backspace|Delete|Home|End|Page(Up|Down)|Arrow\w+)$/u
/** In the order in which they were pressed. Some come by way of another page, and later than those of the window. */
let keys: KeyForTab[] = []
let tellOfKey = () => {}
/** Typed before the latest press, or key of the browser, that may lead elsewhere. */
let earlierKeys: ReadonlySet<KeyForTab> = new Set()
/** Whoever types fast has pressed the next key by then. */
const pauseMs = 150

/** Takes a key that came to the window, though it was typed for a page. Answers whether it was one. */
export function keepForPage(event: KeyboardEvent): boolean {
  const { key, code, keyCode, shiftKey, ctrlKey, altKey, metaKey, isComposing, repeat } = event
  if (!typedKeys.test(key) || ctrlKey || altKey || metaKey || isComposing || repeat) return false
  event.preventDefault()
  event.stopImmediatePropagation()
  keepKeyForPage({ key, code, keyCode, shiftKey, atMs: performance.timeOrigin + event.timeStamp })
  return true
}

export function keepKeyForPage(key: KeyForTab): void {
  keys.splice(keys.findLastIndex(({ atMs }) => atMs <= key.atMs) + 1, 0, key)
  tellOfKey()
}

/**
 * The moment to give a page the keyboard. The next key comes there by itself, and faster than the kept ones: so there must
 * be time until it is pressed, and that is longest right after another one.
 */
export async function untilJustTyped(): Promise<void> {
  if (keys.length === 0) return
  await new Promise<void>((resolve) => {
    tellOfKey = resolve
    setTimeout(resolve, pauseMs)
  })
}

/**
 * Presses them once more, right after a page has been given the keyboard: the engine takes longer to come back with them
 * than to bring it there.
 */
export function pressKeptKeys(): void {
  const pressed = keys
  forgetKeptKeys()
  for (const key of pressed) callHost(windowKeys.resend, key).catch(() => {})
}

/** What is typed from now on may be for another page. */
export function endKeysForPage(): void {
  earlierKeys = new Set(keys)
}

export function followPresses(): void {
  addEventListener('pointerdown', endKeysForPage, { capture: true, passive: true })
}

/** Another page gets the keyboard, and what was typed before the way there is none of its text. */
export function forgetEarlierKeys(): void {
  keys = keys.filter((key) => !earlierKeys.has(key))
}

export const areKeysKept = (): boolean => keys.length > 0

/** A blank alone may only have been pressed to scroll. */
export const isTextKept = (): boolean => keys.some(({ key }) => /^\S$/u.test(key))

export function forgetKeptKeys(): void {
  keys = []
}
