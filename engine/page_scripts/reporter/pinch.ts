import type { Pinch, PinchedSight } from '../../../protocol/page_reports.ts'
import { report, world } from '../world.ts'
import { hasOwnGesture } from './own_gesture.ts'
import { isHeldByPull } from './two_finger_pull.ts'
import { isUsedByPage } from './used_by_page.ts'

/** As far as the engine enlarges a page. */
const largest = 4

/** On a touchpad the engine gives the gesture to our window, so the page is shown here what it would have seen. */
world.answer('pinch', (value): PinchedSight | null => {
  const pinch = value as Pinch
  const { width, height, offsetLeft, offsetTop } = visualViewport as VisualViewport
  const clientX = offsetLeft + pinch.x * width
  const clientY = offsetTop + pinch.y * height
  const wheel = new WheelEvent('wheel', {
    bubbles: true,
    cancelable: true,
    composed: true,
    ctrlKey: true,
    deltaY: -100 * Math.log(pinch.factor),
    clientX,
    clientY,
  })
  return isUsedByPage(wheel, document.elementFromPoint(clientX, clientY)) ? null : sightOf(pinch)
})

/** What the fingers were on stays between them. */
function sightOf({ factor, x, y }: Pinch): PinchedSight {
  const { scale: before, width, height, pageLeft, pageTop } = visualViewport as VisualViewport
  const scale = Math.min(largest, Math.max(smallestScale(), before * factor))
  const rest = 1 - before / scale
  isPinched = true
  return sightFrom(pageLeft + x * width * rest, pageTop + y * height * rest, scale)
}

function sightFrom(left: number, top: number, scale: number): PinchedSight {
  const { scale: before, width, height } = visualViewport as VisualViewport
  return {
    scale,
    x: Math.max(0, left) * devicePixelRatio,
    y: Math.max(0, top) * devicePixelRatio,
    width: ((width * before) / scale) * devicePixelRatio,
    height: ((height * before) / scale) * devicePixelRatio,
  }
}

/** A page that is wider than its phone can be seen whole. */
function smallestScale(): number {
  const { scale, width } = visualViewport as VisualViewport
  return Math.min(1, (width * scale) / innerWidth)
}

let isPinched = false
/** The word or the thing in the middle before the page was given another size, and which part of it was there. */
let middle: { target: Range | Element; x: number; y: number; scale: number } | undefined

world.answer('rememberPinched', () => {
  if (!isPinched) return
  const { width, height, offsetLeft, offsetTop, scale } = visualViewport as VisualViewport
  const [x, y] = [offsetLeft + width / 2, offsetTop + height / 2]
  const element = document.elementFromPoint(x, y) ?? document.documentElement
  const word = document.caretRangeFromPoint(x, y)
  const isText = word?.startContainer instanceof Text && word.startContainer.parentElement === element
  const target = isText ? word : element
  const box = target.getBoundingClientRect()
  const part = { x: (x - box.left) / (box.width || 1), y: (y - box.top) / (box.height || 1) }
  middle = { target, ...part, scale }
})

/**
 * As much larger than usual as before; `growth` is that of the usual size. Also where the page still seems to be seen as it
 * was: the engine may be about to change that.
 */
world.answer('pinchedBefore', (growth): PinchedSight | null => {
  const { width, height, scale: now } = visualViewport as VisualViewport
  if (!middle) return null
  const scale = middle.scale * (growth as number)
  const box = middle.target.getBoundingClientRect()
  const half = now / scale / 2
  const left = scrollX + box.left + middle.x * box.width - width * half
  const top = scrollY + box.top + middle.y * box.height - height * half
  return sightFrom(left, top, scale)
})

let fingers: { event: TouchEvent; distance: number } | undefined
let isForPage = false

/** Two fingers on a screen. */
export function reportPinch(event: TouchEvent): void {
  const [one, other] = event.touches
  if (!one || !other || event.touches.length > 2) {
    fingers = undefined
    return
  }
  const distance = Math.hypot(one.screenX - other.screenX, one.screenY - other.screenY) || 1
  if (!fingers) isForPage = hasOwnGesture(event)
  // The page's own listeners run after this one, so it has had its say about the event before.
  else if (fingers.event.defaultPrevented && !isHeldByPull(fingers.event)) isForPage = true
  else if (!isForPage) report('pinch', { factor: distance / fingers.distance, ...between(one, other) })
  fingers = { event, distance }
}

function between(one: Touch, other: Touch): Pick<Pinch, 'x' | 'y'> {
  // A frame doesn't know where it stands in the page.
  if (window !== top) return { x: 0.5, y: 0.5 }
  const { width, height, offsetLeft, offsetTop } = visualViewport as VisualViewport
  return {
    x: ((one.clientX + other.clientX) / 2 - offsetLeft) / width,
    y: ((one.clientY + other.clientY) / 2 - offsetTop) / height,
  }
}
