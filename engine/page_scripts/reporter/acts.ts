import { report } from '../world.ts'

/** The click that a press or a key leads to is no act of its own. Assistive technology clicks without either. */
let isClickToCome = false

/** A mouse acts with its press, a finger when it leaves: until then it may scroll. */
export function reportPress({ type, pointerType }: PointerEvent): void {
  if ((type === 'pointerdown') !== (pointerType === 'mouse')) return
  report('act', 'press')
  isClickToCome = true
}

export function reportKeyPress({ key, repeat }: KeyboardEvent): void {
  if (repeat || /^(Control|Alt|AltGraph|Shift|Meta|Escape)$/.test(key)) return
  report('act', 'key')
  isClickToCome = true
}

export function reportClick(): void {
  if (!isClickToCome) report('act', 'press')
  isClickToCome = false
}
