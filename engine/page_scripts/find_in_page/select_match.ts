import { drawnParentOf } from './drawn_parent.ts'
import type { MarkedWords } from './marked.ts'
import { nextTabFrom } from './next_tab.ts'
import { takesKeyboard } from './takes_keyboard.ts'

/** Keys go on from the match, and what it stands in can be used at once. */
export function selectMatch(match: MarkedWords): void {
  if (match.locate().length === 0 || match.element instanceof HTMLSelectElement) return
  // Nothing could be copied from a frame without it.
  if (window !== top) window.focus()
  if (!focusAround(match.element)) {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    nextTabFrom(match.start)
  }
  match.select()
}

function focusAround(element: Element): boolean {
  for (let each: Element | null = element; each; each = drawnParentOf(each))
    if (takesKeyboard(each)) return true
  return false
}
