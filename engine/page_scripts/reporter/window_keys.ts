import { windowCommandOf } from '../../../protocol/window_keys.ts'
import { report } from '../world.ts'

/** Written in by the build: the page may have been told of another system. */
declare const isMac: boolean

/** Takes a key from the engine that means the tab or the window. Answers whether it was one. */
export function reportWindowKey(event: KeyboardEvent): boolean {
  const command = windowCommandOf(event, isMac)
  if (!command) return false
  event.preventDefault()
  event.stopImmediatePropagation()
  if (event.repeat) return true
  // As in every browser, a page may have a use of its own for reloading, and for no other of these keys.
  const isForPage = command.startsWith('reload') && isUsedByPage(event)
  if (!isForPage) report('windowKey', command)
  return true
}

/** What has once been prevented can't be let go again, so the page is shown a copy. */
function isUsedByPage(event: KeyboardEvent): boolean {
  const copy = new KeyboardEvent(event.type, event)
  return !(event.composedPath()[0] ?? document).dispatchEvent(copy)
}
