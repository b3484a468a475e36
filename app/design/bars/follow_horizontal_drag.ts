import { PointerVelocity } from '../motion/motion.ts'

export interface HorizontalDrag {
  readonly canStart: () => boolean
  readonly start: () => void
  /** All distances are in pixels, to the right. */
  readonly moveBy: (distance: number) => void
  readonly end: (pixelsPerSecond: number) => void
  readonly cancel: () => void
}

const slops: Readonly<Record<string, number>> = { mouse: 4, pen: 6, touch: 10 }

/**
 * Takes a press that turns into a sideways drag away from the item below it. The element needs `touch-action: pan-y`.
 * `drag` is asked on every step, as it may have changed by then.
 */
export function followHorizontalDrag(element: HTMLElement, drag: () => HorizontalDrag): () => void {
  const press = (down: PointerEvent) => {
    if (down.button !== 0 || !down.isPrimary || !drag().canStart()) return
    const slop = slops[down.pointerType] ?? 4
    const velocity = new PointerVelocity()
    let lastX: number | undefined

    const move = (event: PointerEvent) => {
      if (event.pointerId !== down.pointerId) return
      velocity.add(event.clientX, event.clientY, event.timeStamp)
      if (lastX === undefined) {
        if (Math.abs(event.clientX - down.clientX) < slop) return
        element.setPointerCapture(event.pointerId)
        drag().start()
      } else {
        drag().moveBy(event.clientX - lastX)
      }
      lastX = event.clientX
    }
    const release = (event: PointerEvent) => {
      if (event.pointerId !== down.pointerId) return
      stop()
      if (lastX === undefined) return
      if (event.type === 'pointerup') drag().end(velocity.at(event.timeStamp).x)
      else drag().cancel()
    }
    const stop = () => {
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', release)
      removeEventListener('pointercancel', release)
    }
    addEventListener('pointermove', move)
    addEventListener('pointerup', release)
    addEventListener('pointercancel', release)
  }
  element.addEventListener('pointerdown', press)
  return () => element.removeEventListener('pointerdown', press)
}
