const step = '  '

/** At the caret, or the lines that are selected. It can be undone like any typing. */
export function indentSource(field: HTMLTextAreaElement): void {
  const { value, selectionStart, selectionEnd } = field
  const insert = (text: string) => document.execCommand('insertText', false, text)
  if (selectionStart === selectionEnd) {
    insert(step)
    return
  }
  const from = value.lastIndexOf('\n', selectionStart - 1) + 1
  const text = value.slice(from, selectionEnd).replace(/^(?=.)/gm, step)
  field.setSelectionRange(from, selectionEnd)
  insert(text)
  field.setSelectionRange(from, from + text.length)
}
