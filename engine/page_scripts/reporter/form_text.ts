import { cutText, longest } from '../../../protocol/page_lengths.ts'
import type { FormField } from '../../../protocol/page_reports.ts'
import { report } from '../world.ts'

type TextField = HTMLInputElement | HTMLTextAreaElement

const pauseMs = 500
const textTypes = new Set(['text', 'search', 'email', 'url', 'tel', 'number', 'textarea'])

/** What the person has changed, with what stood there before; none when that is unknown. */
const originals = new Map<HTMLElement, string | undefined>()
/** Once a password, always a password: many pages show it by changing the field's type. */
const passwords = new WeakSet<Element>()
let isPending = false
let timer: ReturnType<typeof setTimeout> | undefined

export function reportFormText(event: Event): void {
  const target = event.composedPath()[0]
  switch (event.type) {
    case 'beforeinput':
    case 'input': {
      const field = target instanceof Element ? editableOf(target) : undefined
      if (!field) return
      if (!originals.has(field)) {
        originals.set(field, event.type === 'beforeinput' ? contentOf(field) : undefined)
      }
      if (event.type === 'beforeinput') return
      if (!isPending) tell()
      clearTimeout(timer)
      timer = setTimeout(tell, pauseMs)
      return
    }
    case 'submit':
    case 'reset':
      for (const field of originals.keys()) {
        if ('form' in field && field.form === target) originals.delete(field)
      }
      if (isPending) tell()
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
    if (element.type === 'password') passwords.add(element)
    return element
  }
  if (element instanceof HTMLSelectElement) return element
  let host = element.closest<HTMLElement>('[contenteditable]') ?? undefined
  while (host?.parentElement?.isContentEditable) host = host.parentElement
  return host
}

function contentOf(field: HTMLElement): string {
  return isTextField(field) ? field.value : (field.textContent ?? '')
}

function isTextField(element: Element | undefined): element is TextField {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
}

function textFields(): TextField[] {
  return [...document.querySelectorAll<TextField>('input, textarea')]
}

export function readFormText(): FormField[] {
  if (!hasPendingEdits()) return []
  let room = longest.formText
  return textFields().flatMap((field, index) => {
    if (!originals.has(field) || !textTypes.has(field.type) || isSecret(field)) return []
    const { value } = field
    // Half a text would be sent as if it were the whole one.
    if (value.length > room) return []
    room -= value.length
    return [{ index, ...namesOf(field), value }]
  })
}

function namesOf({ name, id }: TextField) {
  return { name: cutText(name, longest.name), id: cutText(id, longest.name) }
}

function isSecret(field: TextField): boolean {
  const told = `${field.autocomplete} ${field.name} ${field.id}`
  return passwords.has(field) || /\bcc-|one-time-code|passw|pwd/i.test(told)
}

/** Answers those that have no place yet. */
export function restoreFormText(fields: readonly FormField[]): readonly FormField[] {
  if (fields.length === 0) return fields
  const present = textFields()
  const missing = fields.filter(({ index, name, id, value }) => {
    const isSame = (field?: TextField) => {
      const names = field && textTypes.has(field.type) ? namesOf(field) : undefined
      return names?.name === name && names.id === id
    }
    const field = isSame(present[index]) ? present[index] : present.find(isSame)
    if (!field) return true
    // What the person has entered since stands.
    if (field.value === value || originals.has(field)) return false
    originals.set(field, field.value)
    field.value = value
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
    return false
  })
  if (missing.length < fields.length) tell()
  return missing
}
