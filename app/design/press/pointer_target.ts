const fields = 'input, textarea, select, [contenteditable]'

/** What a pointer does with a field is the field's own business. */
export function isInField(target: EventTarget | null): boolean {
  return (target as Element).closest(fields) !== null
}

const pickedTypes = ['button', 'submit', 'reset', 'checkbox', 'radio', 'range', 'color', 'file', 'image']
const typedInto = `input:not(${pickedTypes.map((type) => `[type=${type}]`)}), textarea, [contenteditable]`

/** Whether it is a field for text, which a person may change. */
export function isTextEditedIn(target: EventTarget | null): boolean {
  return (target as Element).closest(typedInto)?.matches(':read-write') === true
}

/** A pointer that goes down there means the text: a mouse may be about to select it. */
export function isForText({ target, pointerType }: PointerEvent): boolean {
  const isSelectable = pointerType === 'mouse' && getComputedStyle(target as Element).userSelect !== 'none'
  return isSelectable || isInField(target)
}

/** Whether a movement that begins there has a meaning already, within the element that hears of it. */
export function hasOwnDrag(down: PointerEvent): boolean {
  const own = (down.target as Element).closest('[role="slider"], [draggable="true"], [data-own-drag]')
  const hearing = down.currentTarget as Element
  const isAround = own !== null && own !== hearing && own.contains(hearing)
  return isForText(down) || (own !== null && !isAround)
}
