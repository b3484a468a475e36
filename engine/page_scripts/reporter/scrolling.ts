import { isScriptless } from '../is_scriptless.ts'
import { report } from '../world.ts'
import { placeOf } from './pointers.ts'

const isMainFrame = window.top === window

/** Scrolling begins in the frame after a push; a smooth one may show its first pixel a little later. */
const framesToWait = 3
let push: { event: Event; deltaX: number; deltaY: number; framesLeft: number } | undefined
let isWaiting = false

export function noteScroll(event: Event): void {
  push = undefined
  if (event.target === document) report('scroll', { x: scrollX, y: scrollY })
}

export function reportWheel(event: WheelEvent): void {
  const { deltaMode, ctrlKey } = event
  const pixels = [1, 16, innerHeight][deltaMode] ?? 1
  const deltaX = event.deltaX * pixels
  const deltaY = event.deltaY * pixels
  const turn = { deltaX, deltaY, ...placeOf(event), ctrlKey }
  const tell = () => {
    if (!event.defaultPrevented) report('wheel', turn)
  }
  if (isScriptless()) tell()
  // Only when the page has answered it.
  else setTimeout(tell)
  if (!ctrlKey) notePush(event, deltaX, deltaY)
}

/** A push towards more content, in pixels. When nothing scrolls, the page stands at its edge. */
export function notePush(event: Event, deltaX: number, deltaY: number): void {
  if (!isMainFrame || (deltaX === 0 && deltaY === 0)) return
  push = { event, deltaX, deltaY, framesLeft: push?.framesLeft ?? framesToWait }
  if (!isWaiting) waitForScroll()
}

function waitForScroll(): void {
  isWaiting = push !== undefined
  if (isWaiting) requestAnimationFrame(checkPush)
}

function checkPush(): void {
  if (push && --push.framesLeft === 0) {
    const { event, deltaX, deltaY } = push
    push = undefined
    const pushed = { clampedX: deltaX !== 0, clampedY: deltaY !== 0 }
    if (!event.defaultPrevented) report('overscroll', { x: scrollX, y: scrollY, ...pushed })
  }
  waitForScroll()
}
