import { longest } from '../../../protocol/page_lengths.ts'
import type { FormField } from '../../../protocol/page_reports.ts'
import { isAgentActing } from '../agent_acts.ts'
import { report } from '../world.ts'
import { contentOf, emptied, formOf, originals, picked, setByPage, writtenByAgent } from './changed_fields.ts'
import { editorsInParts } from './editor_parts.ts'
import { allFields, isTextField, kindOf, readField, readLabels, richTextIn } from './form_fields.ts'
import { stillComing } from './given_to_editors.ts'
import { moveRowName, noteWritingIn } from './names_around.ts'
import { KnownFields } from './same_field.ts'
import { holdsPassword, isSecret, notePassword } from './secret_text.ts'
import {
  isEmptiedSince,
  isFieldAnswered,
  isFieldSent,
  noteFieldSent,
  noteFieldWritten,
  standingFields,
} from './sent_fields.ts'

const pauseMs = 500

/** The same of the form that was sent last. */
let sent: { readonly form: EventTarget | undefined; readonly originals: typeof originals } = {
  form: undefined,
  originals: new Map(),
}
let isPending = false
let timer: ReturnType<typeof setTimeout> | undefined

export function reportFormText(event: Event): void {
  const target = event.composedPath()[0]
  switch (event.type) {
    case 'keydown':
    case 'beforeinput':
    case 'paste':
    case 'cut':
    case 'drop':
    case 'input': {
      const field = target instanceof Element ? editableOf(target) : undefined
      if (!field) return
      noteWritten(field, event.type === 'input')
      return
    }
    case 'submit':
      noteSent(target)
      for (const field of fieldsOf(target)) noteFieldSent(field)
      if (isPending) tell()
      return
    case 'reset':
      if (target) emptied.add(target)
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
  noteWritingIn(field, isDone)
  if (isAgentActing()) writtenByAgent.add(field)
  else writtenByAgent.delete(field)
  // The next message begins.
  if (!isDone && isEmptiedSince(field)) originals.delete(field)
  if (isDone) noteFieldWritten(field)
  if (!originals.has(field)) originals.set(field, isDone ? undefined : contentOf(field))
  if (isDone && !isPending) tell()
  clearTimeout(timer)
  timer = setTimeout(tell, pauseMs)
}

function fieldsOf(form: EventTarget | undefined): HTMLElement[] {
  return [...originals.keys()].filter((field) => form && formOf(field) === form)
}

function noteSent(form: EventTarget | undefined): void {
  const written = fieldsOf(form).map((field) => [field, originals.get(field)] as const)
  // Who hears nothing of a server presses once more.
  const again = form === sent.form ? [...sent.originals].filter(([field]) => field.isConnected) : []
  sent = { form, originals: new Map([...written, ...again]) }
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
    moveRowName(field, next)
    for (const known of [setByPage, picked, writtenByAgent]) if (known.has(field)) known.add(next)
    if (isFieldSent(field)) noteFieldSent(next)
  }
}

function pendingEdits(): HTMLElement[] {
  followRedrawn()
  const written = [...originals].filter(
    ([field, original]) =>
      !isFieldSent(field) &&
      (original === undefined || contentOf(field) !== original || stillComing(field) !== undefined),
  )
  return written.map(([field]) => field)
}

export function tell(): void {
  clearTimeout(timer)
  const edits = pendingEdits()
  isPending = edits.length > 0
  const isOfAgent = isPending && edits.every((field) => writtenByAgent.has(field))
  report('formText', { pending: isPending, isOfAgent })
}

/** The form control, or the outermost element whose content is edited in place. */
function editableOf(element: Element): HTMLElement | undefined {
  if (isTextField(element)) {
    if (element.type === 'password') notePassword(element)
    return element
  }
  if (element instanceof HTMLSelectElement) return element
  const whole = element.closest<HTMLElement>(editorsInParts)
  if (whole) return whole
  let host = element.closest<HTMLElement>('[contenteditable]') ?? undefined
  while (host?.parentElement?.isContentEditable) host = host.parentElement
  return host
}

export function readFormText(): FormField[] {
  const isWritten = pendingEdits().length > 0
  const standing = standingFields()
  if (!isWritten && !standing.some(isFieldSent)) return []
  return readChanged(new Map(standing.map((field) => [field, originals.get(field)])))
}

/** What stands now in the form that was sent last. */
export function readSentText(): FormField[] {
  return sent.originals.size > 0 ? readChanged(sent.originals) : []
}

function readChanged(changed: ReadonlyMap<HTMLElement, string | undefined>): FormField[] {
  let room = longest.formText
  const fields = allFields()
  const isBesidePassword = holdsPassword(fields)
  const known = new KnownFields(fields)
  const read = fields.flatMap((field, index) => {
    const kind = kindOf(field)
    if (!changed.has(field) || !kind || isSecret(field) || onlyCatchesKeys(field)) return []
    // Pages copy a password, or what they make of it, into fields of any name.
    if (isBesidePassword && (kind === 'text' || kind === 'hidden') && setByPage.has(field)) return []
    const coming = stillComing(field)
    if (coming) return [{ ...coming, index }]
    const value = readField(field)
    const html = kind === 'editable' ? richTextIn(field)?.html : undefined
    const labels = readLabels(field)
    const before = kind === 'editable' || kind === 'hidden' ? changed.get(field) : ''
    if (value === undefined || before === undefined) return []
    const traits = known.traitsOf(field)
    const isPicked = picked.has(field) || undefined
    const isCovered = kind !== 'files' && !isPicked && setByPage.has(field) && isTakenOver(field)
    // Its place counts only once the page is built.
    if (isCovered && !traits.name && !traits.id) return []
    // Half a text would be sent as if it were the whole one.
    const length = value.length + before.length + (html ?? labels?.join() ?? '').length
    if (length > room) return []
    room -= length
    const isSent = isFieldSent(field) || undefined
    const isAnswer = isFieldAnswered(field) || undefined
    const why = { isCovered, isPicked, isSent, isAnswer, ...whyLeftOut(field) }
    return [{ index, ...traits, value, html, labels, before, ...why }]
  })
  // With a text that is given back, the page forgets what was picked for it.
  const isSetAlong = ({ index, isPicked }: FormField) =>
    isPicked && setByPage.has(fields[index] as HTMLElement)
  return [...read.filter((each) => !isSetAlong(each)), ...read.filter(isSetAlong)]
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
