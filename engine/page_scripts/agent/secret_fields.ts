import { knownRoots } from './drawn_tree.ts'

/** Once a password, always a password: many pages show it by changing the field's type. */
const passwords = new WeakSet<Element>()

const secretWords =
  /passw|pwd|passcode|\bpin\b|card.?(number|no\b)|cvc|cvv|security.?code|one.?time|\botp\b|\b2fa\b|verification.?code|密码|卡号|安全码|验证码|校验码/i
const secretHints = /\b(cc-(number|csc|exp\S*)|one-time-code|(current|new)-password)\b/i

/** Fields for passwords, cards and one-time codes: an assistant neither reads nor fills them. */
export function isSecretField(field: Element): boolean {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return false
  if (passwords.has(field)) return true
  const isPassword = field.type === 'password' || isDotted(field)
  if (isPassword) passwords.add(field)
  if (isPassword) return true
  if (['checkbox', 'radio', 'submit', 'button', 'range', 'date'].includes(field.type)) return false
  if (secretHints.test(field.getAttribute('autocomplete') ?? '')) return true
  const labels = [...(field.labels ?? [])].map(({ textContent }) => textContent)
  const names = ['name', 'id', 'placeholder', 'aria-label'].map((name) => field.getAttribute(name))
  return secretWords.test([...names, ...labels].join(' ').replaceAll('_', ' '))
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
