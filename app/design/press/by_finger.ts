let isByFinger = false
const note = ({ pointerType }: Partial<PointerEvent>) => {
  isByFinger = pointerType === 'touch'
}
globalThis.addEventListener?.('pointerdown', note, { capture: true, passive: true })
globalThis.addEventListener?.('keydown', note, { capture: true, passive: true })

/** Whether a finger was the last to ask for something. The engine may call its `contextmenu` a mouse's. */
export function isAskedByFinger(): boolean {
  return isByFinger
}
