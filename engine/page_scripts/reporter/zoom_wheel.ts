import { onRootReplaced } from '../listen.ts'
import { report, world } from '../world.ts'
import { isUsedByPage } from './used_by_page.ts'

/** Written in by the build: the page may have been told of another system. */
declare const isMac: boolean

/** Two fingers on a touchpad come as a wheel too, and turn it by much less at a time. */
const smallestStep = 40

let isTaken = false
// Its listener has gone then.
onRootReplaced(() => {
  isTaken = false
})
/** Whoever has used two fingers once will do so again. */
let isKept = false

/**
 * The engine scales our whole window when the wheel turns with Control down, unless a listener takes the event. But one
 * that may do so makes scrolling wait for the page. So it is there only from the press of the key on.
 */
export function reportZoomKey({ key, repeat }: KeyboardEvent): void {
  // On a Mac the system has this gesture.
  if (key === 'Control' && !repeat && !isMac) report('zoomKey', null)
}

/** The first turn of two fingers comes without a word, and the window takes back what the engine does with it. */
export function noteZoomWheel({ ctrlKey }: WheelEvent): void {
  if (!ctrlKey || isTaken) return
  isKept = true
  report('zoomKey', null)
}

world.answer('takeZoomWheel', () => {
  isTaken = true
  addEventListener('wheel', takeWheel, { capture: true, passive: false })
})

function takeWheel(event: WheelEvent): void {
  if (!event.isTrusted) return
  if (!event.ctrlKey) {
    if (isKept) return
    isTaken = false
    removeEventListener('wheel', takeWheel, { capture: true })
    return
  }
  event.preventDefault()
  event.stopImmediatePropagation()
  if (isUsedByPage(event)) return
  const { deltaY, clientX, clientY } = event
  if (Math.abs(deltaY) >= smallestStep) {
    report('zoomWheel', { isLarger: deltaY < 0 })
    return
  }
  isKept = true
  const { width, height, offsetLeft, offsetTop } = visualViewport as VisualViewport
  report('pinch', {
    factor: Math.exp(-deltaY / 100),
    x: window === top ? (clientX - offsetLeft) / width : 0.5,
    y: window === top ? (clientY - offsetTop) / height : 0.5,
  })
}
