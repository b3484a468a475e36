import { contentOfFileField, isFileField } from './chosen_files.ts'
import { isTextField, kindOf, readField, textIn } from './form_fields.ts'

/** What the person has changed, with what stood there before; none when that is unknown. */
export const originals = new Map<HTMLElement, string | undefined>()
/** Those that the page has set for the person. */
export const setByPage = new WeakSet<Element>()
/** A text for which the person has picked something from a list of the page, and what the page has set with it. */
export const picked = new WeakSet<Element>()
/** Those in which an assistant has written last. */
export const writtenByAgent = new WeakSet<Element>()
/** Forms that the page has emptied. */
export const emptied = new WeakSet<EventTarget>()

export function contentOf(field: HTMLElement): string {
  const kind = kindOf(field)
  if (kind === 'tick' || kind === 'choice') return readField(field) ?? ''
  if (isFileField(field)) return contentOfFileField(field)
  return isTextField(field) ? field.value : textIn(field)
}

/** An editor's text goes along with the form around it. */
export function formOf(field: HTMLElement): HTMLFormElement | null {
  return 'form' in field ? (field.form as HTMLFormElement | null) : field.closest('form')
}
