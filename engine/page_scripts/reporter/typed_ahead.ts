import type { KeyForTab } from '../../../protocol/page_reports.ts'
import {
  isReserved,
  leadsAway,
  leadsToField,
  leadsToTab,
  type WindowCommand,
  windowCommandOf,
} from '../../../protocol/window_keys.ts'
import { report } from '../world.ts'

/** Written in by the build: the page may have been told of another system. */
declare const isMac: boolean

/** As long as something else may take to get the keyboard. When nothing does, the page has it again. */
const patienceMs = 5000
let isLeavingUntilMs = 0
let destination: 'field' | 'tab' | undefined
/** Told only once the keyboard has left: until then nothing else can take them. */
let keysForTab: KeyForTab[] = []
/** Those that the page has heard go down. Who types fast presses the next one before the last one is up. */
const heldKeys = new Set<string>()
let latestDown: KeyboardEvent | undefined

/** What a person types after a command that leads elsewhere is no text for the page. */
export function expectLeaving(command: WindowCommand, { timeStamp }: KeyboardEvent): void {
  const leadsTo = leadsToField(command) ? 'field' : leadsToTab(command) ? 'tab' : undefined
  if (!leadsTo && !leadsAway(command)) return
  destination = leadsTo
  isLeavingUntilMs = timeStamp + patienceMs
}

/** Keeps a key from the page that still came here, though the keyboard is on its way to a field or another tab. */
export function passOn(event: KeyboardEvent): boolean {
  latestDown = event
  if (!takeFromPage(event)) {
    heldKeys.add(event.code)
    return false
  }
  if (isModifier(event)) return true
  const { key, code, keyCode, ctrlKey, metaKey, shiftKey } = event
  const isShortcut = (ctrlKey || metaKey) && !event.getModifierState('AltGraph')
  const atMs = performance.timeOrigin + event.timeStamp
  if (destination === 'field') report('typedAhead', { key, isShortcut, atMs })
  else if (destination === 'tab' && !isShortcut) keysForTab.push({ key, code, keyCode, shiftKey, atMs })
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

export function noteKeyboardLost({ target, timeStamp }: Event): void {
  if (target !== window) return
  if (timeStamp <= isLeavingUntilMs) for (const key of keysForTab) report('typedForTab', key)
  keysForTab = []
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
