import { isRepeated, isReserved, windowCommandOf } from '../../../protocol/window_keys.ts'
import { report } from '../world.ts'
import { isPrintKeyOfEngine } from './printing.ts'
import { expectLeaving } from './typed_ahead.ts'
import { isUsedByPage } from './used_by_page.ts'

/** Written in by the build: the page may have been told of another system. */
declare const isMac: boolean

/** Takes a key from the engine that means the tab or the window. Answers whether it was one. */
export function reportWindowKey(event: KeyboardEvent): boolean {
  const command = windowCommandOf(event, isMac)
  if (!command) return false
  event.stopImmediatePropagation()
  if (command === 'print' && isPrintKeyOfEngine(event)) return true
  event.preventDefault()
  if (!isReserved(command) && isUsedByPage(event)) return true
  if (event.altKey) withholdAccessKey(event.key)
  if (!event.repeat || isRepeated(command)) report('windowKey', command)
  expectLeaving(command, event)
  return true
}

/** By then the engine has done all that it does for a key. */
const withheldMs = 200

/** Whatever becomes of the event, the engine then presses the link or button of the page that has its letter. */
function withholdAccessKey(key: string): void {
  for (const element of document.querySelectorAll<HTMLElement>(`[accesskey="${CSS.escape(key)}" i]`)) {
    const { accessKey } = element
    element.removeAttribute('accesskey')
    setTimeout(() => element.setAttribute('accesskey', accessKey), withheldMs)
  }
}
