import { isCardNumber, isSecretName } from '../../../protocol/secret_words.ts'
import { knownRoots } from './drawn_tree.ts'

/** Once a password, always a password: many pages show it by changing the field's type. */
const passwords = new WeakSet<Element>()

const secretHints = /\b(cc-(number|csc|exp\S*)|one-time-code|(current|new)-password)\b/i

/** Fields for passwords, cards and one-time codes: an assistant neither reads nor fills them. */
export function isSecretField(field: Element): boolean {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return false
  if (passwords.has(field)) return true
  const isPassword = field.type === 'password' || isDotted(field)
  if (isPassword) passwords.add(field)
  if (isPassword) return true
  if (['checkbox', 'radio', 'submit', 'button', 'range', 'date'].includes(field.type)) return false
  if (secretHints.test(field.getAttribute('autocomplete') ?? '') || isCardNumber(field.value)) return true
  const names = namesOf(field)
  return isSecretName(names) || isDigitOfCode(field) || isNumericCode(field, names)
}

/** Also what stands over the fields that belong together: of a card, one may only be called "Number". */
function namesOf(field: HTMLInputElement | HTMLTextAreaElement): string {
  const labels = [...(field.labels ?? [])].map(({ textContent }) => textContent)
  const names = ['name', 'id', 'placeholder', 'aria-label', 'title'].map((name) => field.getAttribute(name))
  const group = field.closest('fieldset, [role="group"]')
  const legend = group?.querySelector('legend')?.textContent ?? group?.getAttribute('aria-label')
  const ids = `${field.getAttribute('aria-labelledby') ?? ''} ${group?.getAttribute('aria-labelledby') ?? ''}`
  const root = field.getRootNode() as Document | ShadowRoot
  const described = ids.split(/\s+/).map((id) => (id ? root.getElementById(id)?.textContent : ''))
  return [...names, ...labels, legend, ...described].filter(Boolean).join('\n')
}

const shortestCode = 4
const longestCode = 8

/** Codes are often entered into a box for each digit, and numbers of cards into one for each four. */
function isDigitOfCode(field: HTMLInputElement | HTMLTextAreaElement): boolean {
  const { maxLength } = field
  if (maxLength !== 1 && maxLength !== 4) return false
  const around = field.closest('form, fieldset, [role="group"]') ?? field.parentElement?.parentElement
  return (around?.querySelectorAll(`input[maxlength="${maxLength}"]`).length ?? 0) >= shortestCode
}

const openCodes =
  /\b(?:post(?:al)?|zip|country|area|promo\w*|coupon|discount|gift|voucher|product|dialling)\b/i

/** A mere "Code" of a few digits is one that was sent to the person. */
function isNumericCode(field: HTMLInputElement | HTMLTextAreaElement, names: string): boolean {
  const { maxLength, inputMode } = field
  const takesDigits =
    inputMode === 'numeric' || field.type === 'tel' || /\\d|0-9/.test(field.getAttribute('pattern') ?? '')
  return (
    takesDigits &&
    maxLength >= shortestCode &&
    maxLength <= longestCode &&
    /\bcode\b/i.test(names) &&
    !openCodes.test(names)
  )
}

/** Some pages draw a plain field like one for passwords. */
function isDotted(field: Element): boolean {
  const style = getComputedStyle(field).getPropertyValue('-webkit-text-security')
  return style !== '' && style !== 'none'
}

/** What stands in them now: a label around such a field would carry it into the label's text. */
export function secretTexts(): string[] {
  return filledSecrets().map(({ value }) => value)
}

/** `isShown`: as plain text. */
export function holdsSecrets({ isShown }: { readonly isShown: boolean }): boolean {
  return filledSecrets().some((field) => !isShown || (field.type !== 'password' && !isDotted(field)))
}

function filledSecrets(): (HTMLInputElement | HTMLTextAreaElement)[] {
  return [...fieldsIn(document)].filter((field) => field.value !== '' && isSecretField(field))
}

function* fieldsIn(root: Document | ShadowRoot): Iterable<HTMLInputElement | HTMLTextAreaElement> {
  yield* root.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')
  for (const inner of knownRoots()) if (root === document && inner.isConnected) yield* fieldsIn(inner)
}
