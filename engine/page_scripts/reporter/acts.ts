import { report } from '../world.ts'

/** The click that a press or a key leads to is no act of its own. Assistive technology clicks without either. */
let isClickToCome = false

/** A mouse acts with its press, a finger when it leaves: until then it may scroll. */
export function reportPress({ type, pointerType }: PointerEvent): void {
  if ((type === 'pointerdown') !== (pointerType === 'mouse')) return
  report('act', 'press')
  isClickToCome = true
}

export function reportKeyPress(event: KeyboardEvent): void {
  const { key, repeat } = event
  if (repeat || /^(Control|Alt|AltGraph|Shift|Meta|Escape)$/.test(key)) return
  report('act', isForPage(event) ? 'key' : 'look')
  isClickToCome = true
}

const editing = /^([vxyz]|Enter|Backspace|Delete)$/i
const moving = /^(Page(Up|Down)|Home|End|Arrow\w+|F\d+)$/
const fields = 'input, select, textarea, [role], [contenteditable]:not([contenteditable="false" i])'

/** Whether the key changes a text, other than by a letter. */
export function isForText({ key, shiftKey }: KeyboardEvent): boolean {
  return editing.test(key) || (shiftKey && key === 'Insert')
}

/** Whether the key may change something in the page. */
export function isForPage(event: KeyboardEvent): boolean {
  const { key, altKey, ctrlKey, metaKey } = event
  if (event.getModifierState('AltGraph')) return true
  if (altKey || ctrlKey || metaKey) return editing.test(key)
  const [target] = event.composedPath()
  return !moving.test(key) || (target instanceof Element && target.closest(fields) !== null)
}

export function reportClick(event: MouseEvent): void {
  if (!isClickToCome) report('act', 'press')
  isClickToCome = false
  const { button, ctrlKey, metaKey, shiftKey } = event
  if (button !== 1 && !ctrlKey && !metaKey && !shiftKey) return
  const link = event.composedPath().find((place) => place instanceof HTMLAnchorElement)
  if (link?.href) report('openedLink', link.href)
}
