import { isCardNumber } from '../../../protocol/secret_words.ts'
import { contentOf } from './changed_fields.ts'
import { isTextField } from './form_fields.ts'

/** Once a password, always a password: many pages show it by changing the field's type. */
const passwords = new WeakSet<Element>()
let isPasswordTyped = false

export function notePassword(field: Element): void {
  passwords.add(field)
  isPasswordTyped = true
}

export function holdsPassword(fields: readonly HTMLElement[]): boolean {
  return isPasswordTyped || fields.some((field) => isPassword(field) && contentOf(field) !== '')
}

function isPassword(field: HTMLElement): boolean {
  return passwords.has(field) || (isTextField(field) && field.type === 'password')
}

export function isSecret(field: HTMLElement): boolean {
  const told = `${field.getAttribute('autocomplete')} ${field.getAttribute('name')} ${field.id}`
  const isTold = /\bcc-|one-time-code|passw|pwd|cvc|cvv|security.?code/i.test(told)
  return isTold || isPassword(field) || (isTextField(field) && isCardNumber(field.value))
}
