import { isTextEditedIn } from './pointer_target.ts'

let isByFinger = false
const note = ({ pointerType }: Partial<PointerEvent>) => {
  isByFinger = pointerType === 'touch'
}
globalThis.addEventListener?.('pointerdown', note, { capture: true, passive: true })
globalThis.addEventListener?.('keydown', note, { capture: true, passive: true })

// Text that a field has selected by itself, such as a name to change, only gets handles from a finger's first tap. The
// person means the letter.
globalThis.addEventListener?.(
  'mousedown',
  ({ target, detail }) => {
    if (isByFinger && detail === 1 && isTextEditedIn(target)) getSelection()?.removeAllRanges()
  },
  { capture: true },
)

/** Whether a finger was the last to ask for something. The engine may call its `contextmenu` a mouse's. */
export function isAskedByFinger(): boolean {
  return isByFinger
}
