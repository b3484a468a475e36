import { isTextField, kindOf } from './form_fields.ts'

/** Texts that were put back, of which the page has been told. */
const told = new Map<HTMLInputElement | HTMLTextAreaElement, string>()

export function noteTold(field: HTMLElement): void {
  const opensSomething = field.matches('[readonly], [role=combobox], [aria-haspopup], [autocomplete=off i]')
  if (isTextField(field) && kindOf(field) === 'text' && !opensSomething) told.set(field, field.value)
}

/**
 * Many pages come with their fields and get their scripts later. Those take a text for their own that was there before
 * them, and soon draw the field without it. When a person first acts they are there, and hear only of something new: the
 * last letter is entered once more.
 */
export function tellAgain(): void {
  // With the first, such a page empties the others.
  const unchanged = [...told].filter(([field, value]) => field.isConnected && field.value === value)
  told.clear()
  for (const [field, value] of unchanged) {
    const { selectionStart, selectionEnd } = field
    for (const text of [value.slice(0, -1), value]) {
      field.value = text
      field.dispatchEvent(new Event('input', { bubbles: true }))
    }
    // Other kinds, such as numbers, have none to be set.
    if (selectionStart !== null) field.setSelectionRange(selectionStart, selectionEnd)
  }
}
