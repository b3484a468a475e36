import { longest } from '../../../protocol/page_lengths.ts'
import type { FormField } from '../../../protocol/page_reports.ts'
import { isCardNumber } from '../../../protocol/secret_words.ts'
import { isSecretField } from '../agent/secret_fields.ts'
import { report } from '../world.ts'
import { contentOfFileField, fieldsWithFiles, isFileField } from './chosen_files.ts'
import { isDrawnByScripts, isLoadedAgain } from './drawn_by_scripts.ts'
import { editorsInParts } from './editor_parts.ts'
import {
  allFields,
  fillField,
  isTextField,
  kindOf,
  readField,
  readOriginal,
  richTextIn,
  textIn,
} from './form_fields.ts'
import { KnownFields } from './same_field.ts'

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
/** When the engine had filled in again what it knew. */
let refilledAtMs: number | undefined
/** How long scripts may take to set up such fields, with what they find best. */
const settingUpMs = 500
/** Once a password, always a password: many pages show it by changing the field's type. */
const passwords = new WeakSet<Element>()
let isPasswordTyped = false
/** Those that the page has set for the person. */
const setByPage = new WeakSet<Element>()
/** What editors have got back. Some show it only a moment later. */
const givenToEditors = new Map<HTMLElement, { readonly kept: FormField; readonly atMs: number }>()
const givenTwice = new WeakSet<FormField>()
/** Editors where another text stood already. */
const broughtByPage = new WeakSet<FormField>()
const editorSettlesMs = 1000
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
      noteWritten(field, event.type === 'input')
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

export function noteWritten(field: HTMLElement, isDone: boolean): void {
  if (!originals.has(field)) originals.set(field, isDone ? undefined : contentOf(field))
  if (isDone && !isPending) tell()
  clearTimeout(timer)
  timer = setTimeout(tell, pauseMs)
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
 * After a step back the engine fills in again what stood in the document before: for the person that is what they have
 * entered. It tells nobody, and scripts that know nothing of a text soon draw the field without it. A tick or a choice makes
 * many pages act, so only those hear of it that have drawn it themselves. Answers whether there is any.
 */
export function noteRefilled(): boolean {
  if (!isLoadedAgain()) return false
  refilledAtMs = performance.now()
  const refilled = allFields().flatMap((field) => {
    const [original, value] = [readOriginal(field), readField(field)]
    return original === undefined || value === undefined || value === original || originals.has(field)
      ? []
      : [{ field, original, value }]
  })
  for (const { field, original } of refilled) originals.set(field, original)
  for (const field of fieldsWithFiles()) originals.set(field, '')
  for (const { field, value } of refilled) {
    // Of a choice that was given up the next one tells.
    const isGivenUp = isTextField(field) && field.type === 'radio' && value === 'false'
    if ((kindOf(field) === 'text' || isDrawnByScripts(field)) && !isGivenUp) fillField(field, { value })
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

/** Some pages draw a form anew with each choice, with all that stands in it. */
function followRedrawn(): void {
  const gone = [...originals].filter(([field]) => !field.isConnected)
  const present = new KnownFields(gone.length > 0 ? allFields() : [])
  for (const [field, original] of gone) {
    originals.delete(field)
    const next = isSecret(field) ? undefined : present.successorOf(field)
    if (!next || originals.has(next) || contentOf(next) !== contentOf(field)) continue
    originals.set(next, original)
    if (setByPage.has(field)) setByPage.add(next)
  }
}

function hasPendingEdits(): boolean {
  followRedrawn()
  for (const [field, original] of originals) {
    if (original === undefined || contentOf(field) !== original || isStillComing(field)) return true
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
  const whole = element.closest<HTMLElement>(editorsInParts)
  if (whole) return whole
  let host = element.closest<HTMLElement>('[contenteditable]') ?? undefined
  while (host?.parentElement?.isContentEditable) host = host.parentElement
  return host
}

export function contentOf(field: HTMLElement): string {
  const kind = kindOf(field)
  if (kind === 'tick' || kind === 'choice') return readField(field) ?? ''
  if (isFileField(field)) return contentOfFileField(field)
  return isTextField(field) ? field.value : textIn(field)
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
  const known = new KnownFields(fields)
  return fields.flatMap((field, index) => {
    const kind = kindOf(field)
    if (!changed.has(field) || !kind || isSecret(field) || onlyCatchesKeys(field)) return []
    // Pages copy a password, or what they make of it, into fields of any name.
    if (holdsPassword && kind === 'text' && setByPage.has(field)) return []
    const coming = isStillComing(field) && givenToEditors.get(field)?.kept
    if (coming) return [{ ...coming, index }]
    const value = readField(field)
    const html = kind === 'editable' ? richTextIn(field)?.html : undefined
    const before = kind === 'editable' ? changed.get(field) : ''
    if (value === undefined || before === undefined) return []
    const traits = known.traitsOf(field)
    const isCovered = kind !== 'files' && setByPage.has(field) && isTakenOver(field)
    // Its place counts only once the page is built.
    if (isCovered && !traits.name && !traits.id) return []
    // Half a text would be sent as if it were the whole one.
    const length = value.length + before.length + (html?.length ?? 0)
    if (length > room) return []
    room -= length
    return [{ index, ...traits, value, html, before, isCovered, ...whyLeftOut(field) }]
  })
}

/** Behind editors that draw their text themselves. Given back, the latest piece of it would stand there twice. */
function onlyCatchesKeys(field: HTMLElement): boolean {
  // What has a name is sent, however the page shows it.
  if (isTextField(field) ? field.type !== 'textarea' || field.name !== '' : kindOf(field) !== 'editable')
    return false
  const isTiny = field.offsetWidth < 4 || field.offsetHeight < 4
  return field.checkVisibility() && (isTiny || getComputedStyle(field).opacity === '0')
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

function isPassword(field: HTMLElement): boolean {
  return passwords.has(field) || (isTextField(field) && field.type === 'password')
}

function isSecret(field: HTMLElement): boolean {
  const told = `${field.getAttribute('autocomplete')} ${field.getAttribute('name')} ${field.id}`
  const isTold = /\bcc-|one-time-code|passw|pwd/i.test(told)
  return isTold || isPassword(field) || (isTextField(field) && isCardNumber(field.value))
}

/** Answers those that have no place yet. Until the page is built, only those are due that its scripts will look for. */
export function restoreFormText(
  fields: readonly FormField[],
  { isBuilt, isKnownToEngine }: { readonly isBuilt: boolean; readonly isKnownToEngine: boolean },
): readonly FormField[] {
  if (!(isBuilt ? fields.length > 0 : fields.some(({ isCovered }) => isCovered))) return fields
  const present = new KnownFields(allFields())
  const missing = fields.filter((kept) => {
    const { kind = 'text', isCovered = false } = kept
    if (!isBuilt && !isCovered) return true
    const field = present.find(kept)
    if (!field) return true
    const isOurs = !isKnownToEngine || isLeftToUs(field, kept)
    if (!isOurs) return isOurs === undefined
    // Too late: what the page shows by now would no longer fit.
    if (isCovered && !field.checkVisibility()) return false
    // What the person has entered since stands.
    const isEntered = navigator.userActivation.hasBeenActive || contentOf(field) !== originals.get(field)
    if (readField(field) === kept.value || (originals.has(field) && isEntered)) return false
    const before = contentOf(field)
    if (kind === 'editable') {
      // The page may bring back by itself what was written there, and more than that.
      if (before !== '' && before !== kept.before) broughtByPage.add(kept)
      if (before !== kept.before) return true
      // And then it is the person who has emptied it.
      if (broughtByPage.has(kept) && navigator.userActivation.hasBeenActive) return false
    }
    originals.set(field, before)
    if (isCovered) setByPage.add(field)
    if (fillField(field, kept)) {
      if (kind === 'editable') givenToEditors.set(field, { kept, atMs: performance.now() })
      return false
    }
    originals.delete(field)
    return true
  })
  if (missing.length < fields.length) tell()
  return missing
}

/**
 * Whether the engine has not filled it in again, as those that a script makes, or the page has taken that back, and has
 * entered nothing since. Unknown until both are done.
 */
function isLeftToUs(field: HTMLElement, { leftOut, isSent }: FormField): boolean | undefined {
  if (!leftOut && refilledAtMs === undefined) return undefined
  // What a code was for is done.
  if (isSent && isSecretField(field)) return false
  const form = formOf(field)
  if (form && emptied.has(form)) return false
  const original = readOriginal(field)
  if (original === undefined || contentOf(field) === original) return true
  return performance.now() < (refilledAtMs ?? Number.POSITIVE_INFINITY) + settingUpMs ? undefined : false
}

/** Once a person has pressed anything it may be they who empty them, as with a message that is sent. */
export function mayEmptyEditors(): boolean {
  return givenToEditors.size > 0 && !navigator.userActivation.hasBeenActive
}

function isStillComing(field: HTMLElement): boolean {
  return givenToEditors.has(field) && mayEmptyEditors() && contentOf(field) === originals.get(field)
}

/**
 * What is to be given back once more: many editors empty themselves, or are made anew, before they are ready. A second time
 * only, as some take nothing from others.
 */
export function takeBackLost(): readonly FormField[] {
  const latestMs = performance.now() - editorSettlesMs
  return [...givenToEditors].flatMap(([field, { kept, atMs }]) => {
    const isLost = atMs < latestMs && (isStillComing(field) || (!field.isConnected && mayEmptyEditors()))
    if (!isLost || givenTwice.has(kept)) return []
    givenTwice.add(kept)
    givenToEditors.delete(field)
    originals.delete(field)
    return [kept]
  })
}
