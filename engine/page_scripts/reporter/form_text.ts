import { cutText, longest } from '../../../protocol/page_lengths.ts'
import type { FormField } from '../../../protocol/page_reports.ts'
import { report } from '../world.ts'
import { allFields, fillField, isTextField, kindOf, readField, readOriginal } from './form_fields.ts'

const pauseMs = 500

/** What the person has changed, with what stood there before; none when that is unknown. */
const originals = new Map<HTMLElement, string | undefined>()
/** The same of the form that was sent last. */
let sent: { readonly form: EventTarget | undefined; readonly originals: typeof originals } = {
  form: undefined,
  originals: new Map(),
}
/** Forms that the page has emptied. */
const emptied = new WeakSet<EventTarget>()
/** What was there when the engine filled in again what it knew. */
let filledByEngine: WeakSet<HTMLElement> | undefined
/** Once a password, always a password: many pages show it by changing the field's type. */
const passwords = new WeakSet<Element>()
let isPasswordTyped = false
/** Those that the page has set for the person. */
const setByPage = new WeakSet<Element>()
/** Texts that editors have got back. Many empty themselves once more before they are ready. */
const givenToEditors = new Map<HTMLElement, string>()
let isPending = false
let timer: ReturnType<typeof setTimeout> | undefined

export function reportFormText(event: Event): void {
  const target = event.composedPath()[0]
  switch (event.type) {
    case 'beforeinput':
    case 'paste':
    case 'cut':
    case 'input': {
      const field = target instanceof Element ? editableOf(target) : undefined
      if (!field) return
      const isDone = event.type === 'input'
      if (!originals.has(field)) originals.set(field, isDone ? undefined : contentOf(field))
      if (isDone && !isPending) tell()
      clearTimeout(timer)
      timer = setTimeout(tell, pauseMs)
      return
    }
    case 'submit':
    case 'reset':
      if (event.type === 'submit') noteSent(target)
      else if (target) emptied.add(target)
      for (const field of fieldsOf(target)) originals.delete(field)
      if (isPending) tell()
      return
    case 'formdata':
      // Scripts send a form without a word.
      if (target !== sent.form || fieldsOf(target).length > 0) noteSent(target)
      return
    case 'pagehide':
      // The window forgets a page that it closes; only the page's own frames come and go unseen.
      if (isPending && window.top !== window) report('formText', { pending: false })
      return
    case 'pageshow':
    case 'blur':
      // Pages also empty fields by themselves, as a chat does after sending.
      if (isPending && target === window) tell()
  }
}

function fieldsOf(form: EventTarget | undefined): HTMLElement[] {
  return [...originals.keys()].filter((field) => form && formOf(field) === form)
}

/** An editor's text goes along with the form around it. */
function formOf(field: HTMLElement): HTMLFormElement | null {
  return 'form' in field ? (field.form as HTMLFormElement | null) : field.closest('form')
}

function noteSent(form: EventTarget | undefined): void {
  sent = { form, originals: new Map(fieldsOf(form).map((field) => [field, originals.get(field)])) }
}

/**
 * After a step back or a reload the engine fills in again what stood in the document before: for the person that is what
 * they have entered. Answers whether there is any.
 */
export function noteRefilled(): boolean {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  if (load?.type !== 'back_forward' && load?.type !== 'reload') return false
  const present = allFields()
  filledByEngine = new WeakSet(present)
  for (const field of present) {
    const original = readOriginal(field)
    if (original !== undefined && !originals.has(field) && contentOf(field) !== original)
      originals.set(field, original)
  }
  return originals.size > 0
}

/** With what stood there before. */
export function noteSetForPerson(fields: readonly (readonly [HTMLElement, string])[]): void {
  const others = fields.filter(([field]) => !originals.has(field))
  for (const [field, before] of others) {
    originals.set(field, before)
    setByPage.add(field)
  }
  if (others.length > 0) tell()
}

function hasPendingEdits(): boolean {
  for (const [field, original] of originals) {
    if (!field.isConnected) originals.delete(field)
    else if (original === undefined || contentOf(field) !== original) return true
  }
  return false
}

function tell(): void {
  clearTimeout(timer)
  isPending = hasPendingEdits()
  report('formText', { pending: isPending })
}

/** The form control, or the outermost element whose content is edited in place. */
function editableOf(element: Element): HTMLElement | undefined {
  if (isTextField(element)) {
    if (element.type === 'password') {
      passwords.add(element)
      isPasswordTyped = true
    }
    return element
  }
  if (element instanceof HTMLSelectElement) return element
  let host = element.closest<HTMLElement>('[contenteditable]') ?? undefined
  while (host?.parentElement?.isContentEditable) host = host.parentElement
  return host
}

export function contentOf(field: HTMLElement): string {
  const kind = kindOf(field)
  if (kind === 'tick' || kind === 'choice') return readField(field) ?? ''
  return isTextField(field) ? field.value : (field.textContent ?? '')
}

export function readFormText(): FormField[] {
  return hasPendingEdits() ? readChanged(originals) : []
}

/** What stands now in the form that was sent last. */
export function readSentText(): FormField[] {
  return sent.originals.size > 0 ? readChanged(sent.originals) : []
}

function readChanged(changed: ReadonlyMap<HTMLElement, string | undefined>): FormField[] {
  let room = longest.formText
  const fields = allFields()
  const holdsPassword =
    isPasswordTyped || fields.some((field) => isPassword(field) && contentOf(field) !== '')
  return fields.flatMap((field, index) => {
    const kind = kindOf(field)
    if (!changed.has(field) || !kind || isSecret(field)) return []
    // Pages copy a password, or what they make of it, into fields of any name.
    if (holdsPassword && setByPage.has(field)) return []
    const value = readField(field)
    const before = kind === 'editable' ? changed.get(field) : ''
    if (value === undefined || before === undefined) return []
    const names = namesOf(field)
    const isCovered = setByPage.has(field) && isTakenOver(field)
    // Its place counts only once the page is built.
    if (isCovered && !names.name && !names.id) return []
    // Half a text would be sent as if it were the whole one.
    if (value.length + before.length > room) return []
    room -= value.length + before.length
    return [{ kind, index, ...names, value, before, isCovered, ...whyLeftOut(field) }]
  })
}

/** Nobody but the page can change it any more. */
function isTakenOver(field: HTMLElement): boolean {
  return !field.checkVisibility() || (isTextField(field) && field.readOnly)
}

function whyLeftOut(field: HTMLElement): Pick<FormField, 'leftOut'> {
  const autocomplete = field.getAttribute('autocomplete') || formOf(field)?.getAttribute('autocomplete')
  if (kindOf(field) === 'editable' || autocomplete?.toLowerCase() === 'off') return { leftOut: 'always' }
  return isTextField(field) && field.readOnly ? { leftOut: 'readOnly' } : {}
}

function namesOf(field: HTMLElement) {
  const name = field.getAttribute('name') ?? ''
  // Those that belong together share their name.
  const option = kindOf(field) === 'tick' ? (field.getAttribute('value') ?? '') : ''
  const [shortName = '', id = '', shortOption = ''] = [name, field.id, option].map((text) =>
    cutText(text, longest.name),
  )
  return { name: shortName, id, option: shortOption }
}

function isPassword(field: HTMLElement): boolean {
  return passwords.has(field) || (isTextField(field) && field.type === 'password')
}

function isSecret(field: HTMLElement): boolean {
  const told = `${field.getAttribute('autocomplete')} ${field.getAttribute('name')} ${field.id}`
  return isPassword(field) || /\bcc-|one-time-code|passw|pwd/i.test(told)
}

/** Answers those that have no place yet. Until the page is built, only those are due that its scripts will look for. */
export function restoreFormText(
  fields: readonly FormField[],
  { isBuilt, isKnownToEngine }: { readonly isBuilt: boolean; readonly isKnownToEngine: boolean },
): readonly FormField[] {
  if (!(isBuilt ? fields.length > 0 : fields.some(({ isCovered }) => isCovered))) return fields
  const present = allFields()
  const missing = fields.filter((kept) => {
    const { kind = 'text', index, name, id, option = '', isCovered = false } = kept
    if (isKnownToEngine && kept.isSent && kept.leftOut !== 'readOnly') return false
    if (!isBuilt && !isCovered) return true
    const isSame = (field?: HTMLElement) => {
      if (!field || kindOf(field) !== kind) return false
      const names = namesOf(field)
      return names.name === name && names.id === id && names.option === option
    }
    const isNamed = (kind === 'text' && !isCovered) || name !== '' || id !== ''
    const field = isSame(present[index]) ? present[index] : isNamed ? present.find(isSame) : undefined
    if (!field) return true
    const isOurs = !isKnownToEngine || isLeftToUs(field, kept)
    if (!isOurs) return isOurs === undefined
    // Too late: what the page shows by now would no longer fit.
    if (isCovered && !field.checkVisibility()) return false
    // What the person has entered since stands.
    if (readField(field) === kept.value || originals.has(field)) return false
    const before = contentOf(field)
    // The page may bring back by itself what was written there, and more than that.
    if (kind === 'editable' && kept.before !== before) return true
    originals.set(field, before)
    if (isCovered) setByPage.add(field)
    if (fillField(field, kept.value)) {
      if (kind === 'editable') givenToEditors.set(field, kept.value)
      return false
    }
    originals.delete(field)
    return true
  })
  if (missing.length < fields.length) tell()
  return missing
}

/**
 * Whether the engine had no chance to fill it in again, and the page has entered nothing since. Unknown until the engine is
 * done.
 */
function isLeftToUs(field: HTMLElement, { leftOut, isSent }: FormField): boolean | undefined {
  const isLate = filledByEngine && !filledByEngine.has(field)
  if (!leftOut && !isLate) return filledByEngine && false
  if (isSent && isLate) return false
  const form = formOf(field)
  if (form && emptied.has(form)) return false
  const original = readOriginal(field)
  return original === undefined || contentOf(field) === original
}

/** Once a person has pressed anything it may be they who empty them, as with a message that is sent. */
export function mayEmptyEditors(): boolean {
  return givenToEditors.size > 0 && !navigator.userActivation.hasBeenActive
}

/** Answers whether one had emptied itself. Each gets its text a second time only: some take none from others. */
export function refillEditors(): boolean {
  if (!mayEmptyEditors()) return false
  const refilled = [...givenToEditors].filter(
    ([field, value]) => contentOf(field) === originals.get(field) && fillField(field, value),
  )
  for (const [field] of refilled) givenToEditors.delete(field)
  if (refilled.length > 0) tell()
  return refilled.length > 0
}
