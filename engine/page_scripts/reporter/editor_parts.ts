const part = '[contenteditable]:not([contenteditable=false])'

/**
 * In these editors each paragraph is edited by itself, and is there only once it has been written. Their text goes back as
 * one: a page that is given its title alone takes that for all there is, and writes it over what it has kept itself.
 */
export const editorsInParts = `.codex-editor__redactor, [contenteditable=false]:not([contenteditable] *):has(${part})`

export function partsOf(editor: HTMLElement): readonly HTMLElement[] {
  return editor.matches(editorsInParts) ? [...editor.querySelectorAll<HTMLElement>(part)] : []
}

/** Other things in it, such as a picture yet to be chosen, would come back as mere text, or not at all. */
export function isAllInParts(editor: HTMLElement): boolean {
  if (!editor.matches(editorsInParts)) return true
  if (editor.querySelector('input, textarea, select')) return false
  const texts = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const { data, parentElement: around } = texts.currentNode as Text
    const isOther = data.trim() !== '' && !around?.closest(`${part}, button, [role=button]`)
    if (isOther && around?.checkVisibility()) return false
  }
  return true
}
