import { isCardNumber } from '../../../protocol/secret_words.ts'
import { asAgent } from '../agent_acts.ts'
import { isDisabled, isEditable } from './describe.ts'
import { enterWithMouse, pressMouse, releaseMouse, sendKey } from './events.ts'
import { Stopped } from './outcomes.ts'
import { placeOf } from './place.ts'
import { isSecretField } from './secret_fields.ts'

/** In the place of what stood there, as if typed: editors that keep a text of their own know nothing of other changes. */
export function typeInto(target: Element, text: string): void {
  const field = fieldOf(target)
  if (isCardNumber(text)) throw Stopped.until({ kind: 'takeOver', reason: 'secretField' })
  const place = placeOf(field)
  enterWithMouse(place.receiver, place)
  pressMouse(place.receiver, place)
  releaseMouse(place.receiver, place)
  asAgent(() => {
    field.click()
    field.focus({ preventScroll: true })
  })
  const lastKey = text.at(-1) ?? 'Backspace'
  sendKey(field, 'keydown', lastKey)
  asAgent(() => {
    selectContent(field)
    document.execCommand(text === '' ? 'delete' : 'insertText', false, text)
  })
  sendKey(field, 'keyup', lastKey)
  const entered = contentOf(field)
  if (text !== '' && entered === '') throw Stopped.because('the field has not taken the text')
}

/** Checks that an assistant may write there. */
export function fieldOf(target: Element): HTMLElement {
  const field = isEditable(target) ? target : target.querySelector('input, textarea, [contenteditable]')
  if (!field || !isEditable(field)) throw Stopped.because('nothing can be typed there')
  if (isSecretField(field)) throw Stopped.until({ kind: 'takeOver', reason: 'secretField' })
  if (isDisabled(field)) throw Stopped.because('it is disabled')
  if ((field as HTMLInputElement).readOnly) throw Stopped.because('it can only be read')
  if (field instanceof HTMLInputElement && pickedTypes.has(field.type))
    throw Stopped.because(`it is a ${field.type} field: use choose`)
  return field
}

export const pickedTypes = new Set(['date', 'month', 'week', 'time', 'datetime-local', 'color', 'range'])

function selectContent(field: HTMLElement): void {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select()
  else getSelection()?.selectAllChildren(field)
}

export function contentOf(field: HTMLElement): string {
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.value
    : (field.textContent ?? '')
}
