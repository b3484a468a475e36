import { report, world } from '../world.ts'
import { focusedElement } from './field_in_sight.ts'

/** What a finger has marked gets handles and a bar of the engine, which lie over the whole window. */
export function reportMarkedByFinger(): void {
  if (findMarked()) report('markedByFinger', null)
}

/** They go with what is marked, and don't come back with it once the page has been drawn without. */
world.answer('endHandles', async () => {
  const marked = findMarked()
  if (!marked) return
  marked.collapse()
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
  marked.restore()
})

interface Marked {
  collapse(): void
  /** Unless something else has been marked meanwhile. */
  restore(): void
}

function findMarked(): Marked | undefined {
  const field = focusedElement()
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    const { selectionStart: start, selectionEnd: end, selectionDirection: direction } = field
    if (start === null || end === null || start === end) return undefined
    return {
      collapse: () => field.setSelectionRange(start, start),
      restore() {
        if (field.selectionStart === start && field.selectionEnd === start)
          field.setSelectionRange(start, end, direction ?? undefined)
      },
    }
  }
  const selection = getSelection()
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {}
  if (!selection || selection.isCollapsed || !anchorNode || !focusNode) return undefined
  return {
    collapse: () => selection.collapse(anchorNode, anchorOffset),
    restore() {
      const isLeft = selection.isCollapsed && selection.anchorNode === anchorNode
      if (isLeft && selection.anchorOffset === anchorOffset && focusNode.isConnected)
        selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
    },
  }
}
