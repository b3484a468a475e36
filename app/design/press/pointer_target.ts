const fields = 'input, textarea, select, [contenteditable]'

/** What a pointer does with a field is the field's own business. */
export function isInField(target: EventTarget | null): boolean {
  return (target as Element).closest(fields) !== null
}

/** A pointer that goes down there means the text: a mouse may be about to select it. */
export function isForText({ target, pointerType }: PointerEvent): boolean {
  const isSelectable = pointerType === 'mouse' && getComputedStyle(target as Element).userSelect !== 'none'
  return isSelectable || isInField(target)
}

/** Whether a movement that begins there has a meaning already. */
export function hasOwnDrag(down: PointerEvent): boolean {
  return (
    isForText(down) ||
    (down.target as Element).closest('[role="slider"], [draggable="true"], [data-own-drag]') !== null
  )
}
