import { report, world } from '../world.ts'

/** What had the keyboard in this frame. On its way back, the engine gives that to the main frame, and forgets this. */
let lostField: Element | undefined

export function reportKeyboardLost({ target }: Event): void {
  if (target !== window) return
  const { activeElement, body } = document
  if (activeElement && activeElement !== body) lostField = activeElement
  report('keyboardLost', null)
}

/** The person has gone on here since. */
export function forgetLostField(): void {
  lostField = undefined
}

world.answer('takeKeyboardBack', () => {
  const field = lostField?.isConnected ? lostField : document.body
  if (field instanceof HTMLElement) field.focus({ preventScroll: true })
  if (!document.hasFocus()) window.focus()
})
