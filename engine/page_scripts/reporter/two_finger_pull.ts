import { fingersOf, TwoFingerPull, touchPhases } from '../../../protocol/two_finger_pull.ts'
import { report } from '../world.ts'
import { hasOwnGesture } from './own_gesture.ts'

const pull = new TwoFingerPull()

/** Two fingers that draw the browser's own panel down over the page. */
export function reportTwoFingerPull(event: TouchEvent): void {
  const { touches, timeStamp } = event
  const type = event.type as keyof typeof touchPhases
  if (type === 'touchstart') holdStill()
  const fingers = fingersOf(event)
  const isForPage = type === 'touchstart' && touches.length === 2 && hasOwnGesture(event)
  const told = isForPage ? pull.giveUp() : pull.follow(touchPhases[type], fingers, timeStamp)
  if (told) report('pull', told)
  if (touches.length === 0) removeEventListener('touchmove', hold, true)
}

/**
 * Only while a finger is down: the engine asks a page that may hold its scrolling before every step, and waits. It asks
 * anew for each finger, so those of a single one never wait.
 */
function holdStill(): void {
  addEventListener('touchmove', hold, { capture: true, passive: false })
}

const heldEvents = new WeakSet<Event>()

function hold(event: TouchEvent): void {
  if (!event.isTrusted || !event.cancelable || !pull.holds(fingersOf(event))) return
  event.preventDefault()
  heldEvents.add(event)
}

/** Not prevented by the page. */
export function isHeldByPull(event: Event): boolean {
  return heldEvents.has(event)
}
