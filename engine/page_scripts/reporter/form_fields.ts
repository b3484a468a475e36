import type { FormField } from '../../../protocol/page_reports.ts'
import { originalLabelOf } from '../original_text.ts'
import { giveFilesBack, isFileField, readFiles } from './chosen_files.ts'
import { readLoad } from './document_load.ts'
import { editorsInParts, partsOf } from './editor_parts.ts'
import { editorIn } from './framed_editors.ts'
import {
  enterRichText,
  invisible,
  isReadyForText,
  isWhole,
  type RichText,
  readRichText,
} from './rich_text.ts'
import { tellPage } from './staying.ts'

/** How each kind of field is read, and filled in a new copy of its page. */
type FieldKind = NonNullable<FormField['kind']>
type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const textTypes = new Set(['text', 'search', 'email', 'url', 'tel', 'number', 'textarea'])
const pickedTypes = new Set(['date', 'month', 'week', 'time', 'datetime-local', 'color', 'range'])
/** How soon a page has loaded the options that depend on another choice. */
const optionsComeMs = 1000
const fieldSelector = 'input, textarea, select, [contenteditable]'

export function allFields(): HTMLElement[] {
  const found = [...document.querySelectorAll<HTMLElement>(`${fieldSelector}, ${editorsInParts}`)]
  const fields = found.filter((field) => !field.parentElement?.closest(editorsInParts))
  return [...fields, ...[...document.querySelectorAll('iframe')].filter(editorIn)]
}

/** The element whose content is edited; none of a form's own fields. */
function editorOf(field: HTMLElement): HTMLElement | undefined {
  if (field instanceof HTMLIFrameElement) return editorIn(field)
  return field.isContentEditable || partsOf(field).length > 0 ? field : undefined
}

export function textIn(field: HTMLElement): string {
  const editor = editorOf(field)
  const parts = editor ? partsOf(editor) : []
  const texts = (parts.length > 0 ? parts : [editor]).map((part) => part?.textContent)
  return texts.join('').replace(invisible, '')
}

/** None where only half of it would come back. */
export function richTextIn(field: HTMLElement): RichText | undefined {
  const editor = editorOf(field)
  return editor && isWhole(editor) ? readRichText(editor) : undefined
}

/** Those that stand in the text itself, as when they were pasted, are too large to be kept with it. */
export function holdsOwnPictures(field: HTMLElement): boolean {
  return Boolean(editorOf(field)?.querySelector('img:is([src^="data:"], [src^="blob:"])'))
}

/** None for what is never kept, such as passwords. */
export function kindOf(field: HTMLElement): FieldKind | undefined {
  if (field instanceof HTMLSelectElement) return 'choice'
  if (!isTextField(field)) return editorOf(field) ? 'editable' : undefined
  if (isFileField(field)) return 'files'
  const { type } = field
  if (type === 'checkbox' || type === 'radio') return 'tick'
  if (type === 'hidden') return 'hidden'
  return textTypes.has(type) || pickedTypes.has(type) ? 'text' : undefined
}

export function isTextField(element: Element): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
}

export function isFormField(element: Element): element is Field {
  return isTextField(element) || element instanceof HTMLSelectElement
}

export function readField(field: HTMLElement): string | undefined {
  switch (kindOf(field)) {
    case 'text':
    case 'hidden':
      return (field as Field).value
    case 'tick':
      return String((field as HTMLInputElement).checked)
    case 'choice':
      return JSON.stringify([...(field as HTMLSelectElement).selectedOptions].map(({ value }) => value))
    case 'editable':
      return richTextIn(field)?.text
    case 'files':
      return readFiles(field as HTMLInputElement)
    default:
      return undefined
  }
}

/** Of a list that the page shows in its own way: what is found on a server, or added by the person, is only there once chosen. */
export function readLabels(field: HTMLElement): readonly string[] | undefined {
  const isShownAnew = field instanceof HTMLSelectElement && field.tabIndex < 0
  return isShownAnew
    ? [...field.selectedOptions].map((option) => originalLabelOf(option, 'label'))
    : undefined
}

/** What the document itself says, in the same form; none for text that is edited in place. */
export function readOriginal(field: HTMLElement): string | undefined {
  switch (kindOf(field)) {
    case 'text': {
      // Some kinds have a value though the document gives none, such as a colour.
      const copy = field.cloneNode() as HTMLInputElement
      copy.value = (field as HTMLInputElement).defaultValue
      return copy.value
    }
    case 'tick':
      return String((field as HTMLInputElement).defaultChecked)
    case 'choice': {
      const { options, multiple } = field as HTMLSelectElement
      const given = [...options].filter(({ defaultSelected }) => defaultSelected)
      const chosen = multiple ? given : [given.at(-1) ?? [...options].find(({ disabled }) => !disabled)]
      return JSON.stringify(chosen.flatMap((option) => option?.value ?? []))
    }
    default:
      return undefined
  }
}

/** Tells nobody. */
export function chooseQuietly(field: HTMLElement, value: string): void {
  if (field instanceof HTMLSelectElement) {
    const values = JSON.parse(value) as string[]
    for (const option of field.options) option.selected = values.includes(option.value)
  } else if (kindOf(field) === 'tick') (field as HTMLInputElement).checked = value === 'true'
}

/** To what the document itself says, and tells nobody. */
export function resetField(field: HTMLElement): void {
  if (field instanceof HTMLSelectElement) {
    for (const option of field.options) option.selected = option.defaultSelected
  } else if (kindOf(field) === 'tick') {
    const box = field as HTMLInputElement
    box.checked = box.defaultChecked
  } else if (isTextField(field)) field.value = field.defaultValue
}

/** Answers false while the field is not ready for it. */
export function fillField(
  field: HTMLElement,
  { value, html, labels }: Pick<FormField, 'value' | 'html' | 'labels'>,
): boolean {
  switch (kindOf(field)) {
    case 'text': {
      // The last is how pages mark fields with suggestions of their own.
      const isOpened = field.matches('[readonly], [role=combobox], [aria-haspopup], [autocomplete=off i]')
      // Some calendars take a date only while they are open.
      if (field.matches('[readonly]')) field.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
      // Of a first and a last day, others take each only if it is entered and left before the next.
      if (isOpened) tellOfKeyboard(field, 'focus', 'focusin')
      ;(field as Field).value = value
      tellOfChange(field)
      if (isOpened) {
        tellOfKeyboard(field, 'blur', 'focusout')
        requestAnimationFrame(() => tellOfKeyboard(field, 'blur', 'focusout'))
      }
      return true
    }
    case 'hidden':
      ;(field as Field).value = value
      return true
    case 'tick': {
      const box = field as HTMLInputElement
      const isTicked = value === 'true'
      // Many pages hear of a tick only by the click.
      box.checked = !isTicked
      tellPage(() => box.click())
      box.checked = isTicked
      return true
    }
    case 'choice':
      return choose(field as HTMLSelectElement, JSON.parse(value) as string[], labels)
    case 'editable': {
      const editor = editorOf(field) ?? field
      const [part] = partsOf(editor)
      if (part ? textIn(editor) !== '' : !isReadyForText(editor)) return false
      enterRichText(part ?? editor, { text: value, html: html ?? asParagraphs(value) })
      return true
    }
    case 'files':
      void giveFilesBack(field as HTMLInputElement, value)
      return true
    default:
      return false
  }
}

/** As if it had come or gone. What has opened beside the field closes with it, and what needs several fields takes them only then. */
function tellOfKeyboard(field: HTMLElement, name: 'focus' | 'blur', bubblingName: string): void {
  if (field === document.activeElement) return
  field.dispatchEvent(new FocusEvent(name))
  field.dispatchEvent(new FocusEvent(bubblingName, { bubbles: true }))
}

function isLoadedSince(ms: number): boolean {
  const { loadEventEnd = 0 } = readLoad() ?? {}
  return loadEventEnd > 0 && performance.now() > loadEventEnd + ms
}

function choose(list: HTMLSelectElement, values: readonly string[], labels?: readonly string[]): boolean {
  const present = new Set([...list.options].map(({ value }) => value))
  const missing = values.filter((value) => !present.has(value))
  if (missing.length > 0 && !(labels && isLoadedSince(optionsComeMs))) return false
  for (const value of missing) list.add(new Option(labels?.[values.indexOf(value)], value))
  for (const option of list.options) {
    const isChosen = values.includes(option.value)
    if (option.selected !== isChosen && (isChosen || list.multiple)) option.selected = isChosen
  }
  tellOfChange(list)
  return true
}

function tellOfChange(field: HTMLElement): void {
  tellPage(() => {
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
  })
}

/** Earlier versions have kept no form. */
function asParagraphs(text: string): string {
  const holder = document.implementation.createHTMLDocument().createElement('p')
  return text
    .split('\n')
    .map((line) => {
      holder.textContent = line
      return line === '' ? '<p><br></p>' : holder.outerHTML
    })
    .join('')
}
