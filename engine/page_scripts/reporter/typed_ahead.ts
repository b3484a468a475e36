import {
  isReserved,
  leadsAway,
  leadsToField,
  type WindowCommand,
  windowCommandOf,
} from '../../../protocol/window_keys.ts'
import { report } from '../world.ts'

/** Written in by the build: the page may have been told of another system. */
declare const isMac: boolean

/** As long as something else may take to get the keyboard. When nothing does, the page has it again. */
const patienceMs = 2000
let isLeavingUntilMs = 0
let isForField = false
/** Those that the page has heard go down. Who types fast presses the next one before the last one is up. */
const heldKeys = new Set<string>()
let latestDown: KeyboardEvent | undefined

/** What a person types after a command that leads elsewhere is no text for the page. */
export function expectLeaving(command: WindowCommand, { timeStamp }: KeyboardEvent): void {
  if (!leadsToField(command) && !leadsAway(command)) return
  isForField = leadsToField(command)
  isLeavingUntilMs = timeStamp + patienceMs
}

/** Keeps a key from the page that still came here, though the keyboard is on its way to a field. */
export function passOnToField(event: KeyboardEvent): boolean {
  latestDown = event
  if (!takeFromPage(event)) {
    heldKeys.add(event.code)
    return false
  }
  const { key, ctrlKey, metaKey } = event
  const isShortcut = (ctrlKey || metaKey) && !event.getModifierState('AltGraph')
  const atMs = performance.timeOrigin + event.timeStamp
  if (isForField && !isModifier(event)) report('typedAhead', { key, isShortcut, atMs })
  return true
}

/** Of a reserved key, only this much comes here: that it goes up, though nothing but Control had gone down. */
export function noteKeyUp(event: KeyboardEvent): void {
  if (heldKeys.delete(event.code)) return
  if (latestDown && isModifier(latestDown)) {
    const { ctrlKey, altKey, shiftKey, metaKey } = latestDown
    const { key, code } = event
    const command = windowCommandOf({ key, code, ctrlKey, altKey, shiftKey, metaKey }, isMac)
    if (command && isReserved(command)) expectLeaving(command, event)
  }
  takeFromPage(event)
}

export function noteKeyboardLost({ target }: Event): void {
  if (target !== window) return
  isLeavingUntilMs = 0
  latestDown = undefined
  heldKeys.clear()
}

/** An input method has begun to write already. */
function takeFromPage(event: KeyboardEvent): boolean {
  if (event.timeStamp > isLeavingUntilMs || event.isComposing || event.key === 'Process') return false
  event.preventDefault()
  event.stopImmediatePropagation()
  return true
}

function isModifier({ key }: KeyboardEvent): boolean {
  return /^(Control|Alt|AltGraph|Shift|Meta)$/.test(key)
}
