import { isTextEditedIn } from '../press/pointer_target.ts'
import { copiedHtml } from './copied_html.ts'

/** What a person has marked. A drawn formula leaves line ends before its source, one for each of its levels. */
export function markedText(): string {
  const text = getSelection()?.toString() ?? ''
  return text.replace(/\u2063\s*\u2063|\u2063/g, '')
}

/** The same for programs that know more than plain text. */
export function markedHtml(): string {
  const selection = getSelection()
  return selection?.rangeCount ? copiedHtml(selection.getRangeAt(0)) : ''
}

function take(event: Event, data: DataTransfer | null): boolean {
  const target = event.target instanceof Text ? event.target.parentElement : event.target
  if (event.defaultPrevented || !data || isTextEditedIn(target)) return false
  const text = markedText()
  if (text === '') return false
  data.setData('text/plain', text)
  const html = markedHtml()
  if (html !== '') data.setData('text/html', html)
  return true
}

// Tests run without a window.
globalThis.addEventListener?.('copy', (event) => {
  if (take(event, event.clipboardData)) event.preventDefault()
})
globalThis.addEventListener?.('dragstart', (event) => {
  if (event.target instanceof Text) take(event, event.dataTransfer)
})
