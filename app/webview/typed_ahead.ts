import type { TypedKey } from '../../protocol/page_reports.ts'

type Field = HTMLInputElement | HTMLTextAreaElement

const patienceMs = 2000
/** Where the next key from a page belongs. What stands behind it was typed in the field itself, and came sooner. */
let place = 0
let latest = Promise.resolve()
let expectsFieldUntilMs = 0

/** The page has lost the keyboard, and a field that only comes has not got it yet: keys belong to that one as well. */
export function expectField(): void {
  expectsFieldUntilMs = performance.now() + patienceMs
}

/** Enters what was typed for a field of the window while a page still had the keyboard. */
export function typeAhead(key: TypedKey): void {
  const givesUpAtMs = performance.now() + patienceMs
  latest = latest
    .then(async () => {
      const field = await fieldWithKeyboard(givesUpAtMs)
      if (field) await enter(field, key)
    })
    // The clipboard may have nothing to read.
    .catch(() => {})
}

function keepForField(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey } = event
  if (performance.now() > expectsFieldUntilMs || isField(document.activeElement)) return
  if (ctrlKey || metaKey || altKey || !([...key].length === 1 || key === 'Backspace')) return
  event.preventDefault()
  event.stopImmediatePropagation()
  typeAhead({ key, isShortcut: false })
}

export function followFields(): void {
  addEventListener('keydown', keepForField, { capture: true })
  addEventListener('focusin', ({ target }) => {
    if (isField(target)) expectsFieldUntilMs = 0
    // Whoever has focused it may still select what is there.
    queueMicrotask(() => {
      if (isField(target)) place = caretOf(target)
    })
  })
}

async function fieldWithKeyboard(givesUpAtMs: number): Promise<Field | undefined> {
  while (!isField(document.activeElement)) {
    if (performance.now() > givesUpAtMs) return undefined
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  return document.activeElement
}

async function enter(field: Field, { key, isShortcut }: TypedKey): Promise<void> {
  if (isShortcut) {
    if (key === 'v') paste(field, await navigator.clipboard.readText())
    if (key === 'c') await navigator.clipboard.writeText(selectedText(field))
  } else if ([...key].length === 1) edit(field, 'insertText', key)
  else if (field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))) {
    if (key === 'Backspace') edit(field, 'delete')
  }
}

function paste(field: Field, text: string): void {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  if (field.dispatchEvent(event)) edit(field, 'insertText', text)
}

function edit(field: Field, command: 'insertText' | 'delete', text?: string): void {
  const isOvertaken = caretOf(field) > place
  // What is selected behind the letters is a proposal of the field.
  if (isOvertaken && field.selectionEnd !== field.selectionStart) document.execCommand('delete')
  const behind = caretOf(field) - place
  if (isOvertaken) field.setSelectionRange(place, place)
  document.execCommand(command, false, text)
  place = caretOf(field)
  if (isOvertaken) field.setSelectionRange(place + behind, place + behind)
}

function caretOf(field: Field): number {
  return field.selectionStart ?? 0
}

function selectedText({ value, selectionStart, selectionEnd }: Field): string {
  return value.slice(selectionStart ?? 0, selectionEnd ?? 0)
}

function isField(element: EventTarget | null): element is Field {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
}
