import { report } from '../world.ts'
import { isForPage } from './acts.ts'
import { hasOwnGesture } from './own_gesture.ts'

/** By then the second click of two has marked its word. */
const settledMs = 500
const controls = 'a[href], button, input, select, textarea, [role="button"]'
/** Those are no places to go to. */
const buttonAddress = /^(#!?|javascript:.*)?$/is

let markedBefore = ''
let isTold = false

/** One word is enough: what a page holds in its scripts, such as a basket, goes only with the document. */
function tell(): void {
  if (!isTold) report('workedIn', null)
  isTold = true
}

export function noteMarked(): void {
  if (!isTold) markedBefore = String(getSelection())
}

/** Whoever follows a link or marks a text only reads. */
export function noteWorkByClick(event: Event): void {
  if (isTold || isOnLink(event)) return
  setTimeout(() => {
    const marked = String(getSelection())
    if (marked === '' || marked === markedBefore) tell()
  }, settledMs)
}

function isOnLink(event: Event): boolean {
  const control = event.composedPath().find((place) => place instanceof Element && place.matches(controls))
  return control instanceof HTMLAnchorElement && !buttonAddress.test(control.getAttribute('href') ?? '')
}

export function noteWorkByKey(event: KeyboardEvent): void {
  if (isTold) return
  // These scroll, move the keyboard on, or lead to a click.
  const isWork = isForPage(event) && !/^(Tab|Enter| )$/.test(event.key)
  // The page's own listeners run after this one.
  setTimeout(() => {
    if (isWork || (event.key.startsWith('Arrow') && event.defaultPrevented)) tell()
  })
}

/** A finger that draws, or moves something, makes no click. */
export function noteWorkByFinger(event: PointerEvent): void {
  if (!isTold && event.pointerType !== 'mouse' && hasOwnGesture(event)) tell()
}

export function noteWorkByDrop(): void {
  tell()
}
