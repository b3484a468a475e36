import type { PointerReport } from '../../../protocol/page_reports.ts'
import { report } from '../world.ts'
import { notePush } from './scrolling.ts'

export function reportMouse(event: PointerEvent): void {
  const { type, pointerType, pointerId: id, buttons } = event
  // Fingers are reported from touch events: pointer events end when the browser begins to scroll.
  if (pointerType === 'touch' || (type === 'pointermove' && buttons === 0)) return
  report('pointer', {
    phase: type.slice('pointer'.length) as PointerReport['phase'],
    pointer: pointerType === 'pen' ? 'pen' : 'mouse',
    scrolls: false,
    id,
    ...placeOf(event),
    buttons,
    atMs: timeOf(event),
  })
}

/** A moving mouse is heard of more often than that. */
const pauseMs = 100
let movedAtMs = Number.NEGATIVE_INFINITY

/** The engine doesn't tell a document either that the mouse has left it: coming back looks like any pause. */
export function reportArrival({ pointerType, timeStamp }: PointerEvent): void {
  if (pointerType !== 'mouse') return
  if (timeStamp - movedAtMs > pauseMs) report('pointerCame', null)
  movedAtMs = timeStamp
}

const touchPhases: Record<string, PointerReport['phase']> = {
  touchstart: 'down',
  touchmove: 'move',
  touchend: 'up',
  touchcancel: 'cancel',
}

let lastTouch: Touch | undefined
let scrolls = false

/** The engine takes a finger from the page when it begins to scroll with it, and only then. */
export function noteFingerTaken({ pointerType }: PointerEvent): void {
  if (pointerType === 'touch') scrolls = true
}

export function reportTouch(event: TouchEvent): void {
  const phase = touchPhases[event.type] as PointerReport['phase']
  const buttons = phase === 'down' || phase === 'move' ? 1 : 0
  if (phase === 'down') scrolls = false
  for (const touch of event.changedTouches) {
    report('pointer', {
      phase,
      pointer: 'touch',
      scrolls,
      id: touch.identifier,
      ...placeOf(touch),
      buttons,
      atMs: timeOf(event),
    })
  }
  const [touch] = event.touches
  if (phase === 'move' && touch && lastTouch?.identifier === touch.identifier && event.touches.length === 1) {
    notePush(event, lastTouch.clientX - touch.clientX, lastTouch.clientY - touch.clientY)
  }
  lastTouch = touch
}

function timeOf({ timeStamp }: Event): number {
  return performance.timeOrigin + timeStamp
}

export function placeOf({ clientX: x, clientY: y, screenX, screenY }: MouseEvent | Touch) {
  return { x, y, screenX, screenY }
}
