import { TwoFingerPull } from '../../../protocol/two_finger_pull.ts'
import { report } from '../world.ts'
import { hasOwnGesture } from './pinch.ts'

const pull = new TwoFingerPull()
const phases = { touchstart: 'down', touchmove: 'move', touchend: 'up', touchcancel: 'cancel' } as const

/** Two fingers that draw the browser's own panel down over the page. */
export function reportTwoFingerPull(event: TouchEvent): void {
  const { touches, timeStamp } = event
  const type = event.type as keyof typeof phases
  if (type === 'touchstart') holdStill()
  const fingers = Array.from(touches, ({ identifier, screenX, screenY }) => ({
    id: identifier,
    x: screenX,
    y: screenY,
  }))
  const isForPage = type === 'touchstart' && touches.length === 2 && hasOwnGesture(event)
  const told = isForPage ? pull.giveUp() : pull.follow(phases[type], fingers, timeStamp)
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

function hold(event: TouchEvent): void {
  if (event.isTrusted && event.cancelable && pull.isPulling) event.preventDefault()
}
