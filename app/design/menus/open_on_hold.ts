import { isAskedByFinger } from '../press/by_finger.ts'
import { isForText, isInField } from '../press/pointer_target.ts'
import { HeldPress, type HoldOptions } from './held_press.ts'

interface OpeningOptions extends HoldOptions {
  /** For a right click or the keyboard's menu key. */
  readonly openByClick?: (click: PointerEvent) => void
}

/**
 * Opens a menu while a pointer is held on the element. The pointer may then slide onto a row and lift to choose it;
 * lifted in place, it leaves the menu open. Returns the removal.
 */
export function openOnHold(element: HTMLElement, options: OpeningOptions): () => void {
  let press: HeldPress | undefined

  const pressDown = (down: PointerEvent) => {
    // What one finger carries is not dropped by the next, which presses nothing.
    if (press?.isHolding) return down.stopPropagation()
    press?.end()
    const mayHold = down.button === 0 && down.isPrimary && !isForText(down)
    press = mayHold ? new HeldPress(down, options) : undefined
  }
  const askForMenu = (event: PointerEvent) => {
    // A finger held down brings this event too, before or after our own time is up.
    const isHeld = isAskedByFinger()
    if ((!isHeld && !options.openByClick) || isInField(event.target)) return
    event.preventDefault()
    event.stopPropagation()
    if (isHeld) press?.hold()
    else options.openByClick?.(event)
  }
  const keepTouch = (event: TouchEvent) => {
    if (!press?.menu) return
    // The finger belongs to the menu: it neither scrolls the list nor taps what it went down on.
    event.preventDefault()
    event.stopPropagation()
  }

  const listening = new AbortController()
  const { signal } = listening
  element.addEventListener('pointerdown', pressDown, { signal })
  element.addEventListener('contextmenu', askForMenu, { signal })
  element.addEventListener('touchmove', keepTouch, { capture: true, passive: false, signal })
  element.addEventListener('touchend', keepTouch, { capture: true, passive: false, signal })
  return () => {
    listening.abort()
    press?.end()
  }
}
