import { report } from '../world.ts'

/** Of a password, or of the number that a site has sent in its place. */
let secretField: HTMLInputElement | undefined

export function noteSecret(event: Event): void {
  const [field] = event.composedPath()
  if (!(field instanceof HTMLInputElement)) return
  if (field.type === 'password' || field.autocomplete === 'one-time-code') secretField = field
}

/** A click or a key may send it: not every page does that with a form. Whoever doesn't sign in after all costs little. */
export function reportSignIn(event: Event): void {
  if (!secretField) return
  if (!secretField.isConnected) secretField = undefined
  else if (secretField.value !== '' && !isWithinForm(event)) report('signingIn', null)
}

function isWithinForm(event: Event): boolean {
  if (event instanceof KeyboardEvent) return event.key !== 'Enter'
  const [pressed] = event.composedPath()
  return pressed instanceof HTMLInputElement && !['submit', 'button', 'image'].includes(pressed.type)
}
