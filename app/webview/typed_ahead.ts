import type { TypedKey } from '../../protocol/page_reports.ts'

type Field = HTMLInputElement | HTMLTextAreaElement

const patienceMs = 5000
/** Where the next key from a page belongs. What stands behind it was typed in the field itself, and came sooner. */
let place = 0
/** When the letters before it were typed. Some come by way of a page, others don't, and so they may overtake each other. */
let letterTimesMs: number[] = []
let latest = Promise.resolve()
let expectsFieldUntilMs = 0

/** The page has lost the keyboard, and a field that only comes has not got it yet: keys belong to that one as well. */
export function expectField(): void {
  expectsFieldUntilMs = performance.now() + patienceMs
}

/** None comes after all: the next field is for something else. */
export function expectNoField(): void {
  expectsFieldUntilMs = 0
}

/** The window begins with a field to type in, or without one. What was typed before either is there is kept until then. */
export function takeEarlyKeys(expectsField: boolean): void {
  const keys = (globalThis as { takeEarlyKeys?: () => KeyboardEvent[] }).takeEarlyKeys?.() ?? []
  if (!expectsField) return
  followFields()
  expectField()
  keys.forEach(keepForField)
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
  if (ctrlKey || metaKey || altKey || !([...key].length === 1 || ['Backspace', 'Enter'].includes(key))) return
  event.preventDefault()
  event.stopImmediatePropagation()
  typeAhead({ key, isShortcut: false, atMs: performance.timeOrigin + event.timeStamp })
}

export function followFields(): void {
  addEventListener('keydown', keepForField, { capture: true })
  addEventListener('focusin', beginInField)
}

function beginInField({ target }: FocusEvent): void {
  if (isField(target)) expectsFieldUntilMs = 0
  // Whoever has focused it may still select what is there.
  queueMicrotask(() => {
    if (!isField(target)) return
    place = caretOf(target)
    letterTimesMs = []
  })
}

async function fieldWithKeyboard(givesUpAtMs: number): Promise<Field | undefined> {
  while (!isField(document.activeElement)) {
    if (performance.now() > givesUpAtMs) return undefined
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  return document.activeElement
}

async function enter(field: Field, { key, isShortcut, atMs }: TypedKey): Promise<void> {
  // Whoever has started the browser with it may still hold it.
  if (key === 'Enter' && field.value === '') return
  if (isShortcut) {
    if (key === 'v') paste(field, atMs, await navigator.clipboard.readText())
    if (key === 'c') await navigator.clipboard.writeText(selectedText(field))
  } else if ([...key].length === 1) edit(field, atMs, 'insertText', key)
  else if (field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))) {
    if (key === 'Backspace') edit(field, atMs, 'delete')
  }
}

function paste(field: Field, atMs: number, text: string): void {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  if (field.dispatchEvent(event)) edit(field, atMs, 'insertText', text)
}

function edit(field: Field, atMs: number, command: 'insertText' | 'delete', text?: string): void {
  const earlier = letterTimesMs.filter((timeMs) => timeMs <= atMs)
  const later = letterTimesMs.slice(earlier.length)
  const start = place - later.length
  const isOvertaken = caretOf(field) > start
  // What is selected behind the letters is a proposal of the field.
  if (isOvertaken && field.selectionEnd !== field.selectionStart) document.execCommand('delete')
  const behind = caretOf(field) - start
  if (isOvertaken) field.setSelectionRange(start, start)
  document.execCommand(command, false, text)
  const end = caretOf(field)
  place = end + later.length
  const added = Array<number>(Math.max(0, end - start)).fill(atMs)
  letterTimesMs = [...earlier.slice(0, end < start ? end - start : undefined), ...added, ...later]
  if (isOvertaken) field.setSelectionRange(end + behind, end + behind)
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
