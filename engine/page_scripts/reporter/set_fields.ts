import { contentOf, originals, picked, setByPage } from './changed_fields.ts'
import { allFields, isTextField, kindOf } from './form_fields.ts'
import { noteSetForPerson } from './form_text.ts'

/** By then a page has mostly done what a press asks of it. */
const settledMs = 500

/** What stood in the fields before the press, or before the first of several. */
let before: ReadonlyMap<HTMLElement, string> | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/**
 * Buttons for one more or one less, calendars and editors set a field by script, which no event tells of. What changes with
 * a press is the person's all the same.
 */
export function noteFieldsBefore(event: Event): void {
  // This one may send what the last one has set.
  if (event.type === 'pointerdown') noteSetFields()
  const [target] = event.composedPath()
  // With a comma many pages take an entry, such as a recipient, to another field.
  const isLetter = event instanceof KeyboardEvent && /^[^,;]$/u.test(event.key)
  // Of those a text field tells itself.
  if (isLetter && target instanceof Element && isTextField(target)) return
  if (before && event instanceof KeyboardEvent) return
  keepFieldsBefore()
}

export function keepFieldsBefore(): void {
  const isSetByScripts = (field: HTMLElement) => !['editable', undefined].includes(kindOf(field))
  const present = allFields()
    .filter(isSetByScripts)
    .map((field) => [field, contentOf(field)] as const)
  // The press before may have opened others.
  before = new Map([...present, ...(before ?? [])])
}

export function noteFieldsAfter(tellOfChange: () => void): void {
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (noteSetFields()) tellOfChange()
    before = undefined
  }, settledMs)
}

/** What is sent with a press is no longer to be kept. */
export function forgetFieldsBefore(): void {
  before = undefined
}

/** Answers whether any has changed. The window may ask before all have. */
export function noteSetFields(): boolean {
  const changed = [...(before ?? [])].filter(([field, content]) => contentOf(field) !== content)
  if (changed.some(([field]) => isWrittenIn(field))) for (const [field] of changed) picked.add(field)
  // All others that nobody sees are the page's own affair, such as what proves that a form is its own.
  const forPerson = changed.filter(([field]) => kindOf(field) !== 'hidden' || picked.has(field))
  noteSetForPerson(forPerson)
  return forPerson.length > 0
}

function isWrittenIn(field: HTMLElement): boolean {
  const isText = kindOf(field) === 'text' && contentOf(field) !== ''
  return isText && originals.has(field) && !setByPage.has(field)
}
