import { type RefObject, useEffect, useEffectEvent } from 'react'
import { gestureBlockers } from '../../browser/scene/gesture_blockers.ts'
import { type AnimatedValue, PointerVelocity } from '../motion/motion.ts'
import { draggedPosition, staysOpen } from './sheet_shape.ts'

interface SheetDrag {
  readonly position: AnimatedValue
  readonly card: RefObject<HTMLElement | null>
  readonly isEnabled: () => boolean
  readonly onDraggedAway: () => void
}

/** How far a pointer moves before it drags. */
const slops: Readonly<Record<string, number>> = { mouse: 4, pen: 6, touch: 10 }
const dragsThemselves = 'input, textarea, select, [contenteditable], [role="slider"], [draggable="true"]'

/** Vertical drags move the card and may throw it away. A finger can catch it again until it has gone. */
export function useSheetDrag({ position, card, isEnabled, onDraggedAway }: SheetDrag): void {
  const canDrag = useEffectEvent(isEnabled)
  const dragAway = useEffectEvent(onDraggedAway)

  useEffect(() => {
    const element = card.current
    if (!element) return

    const settle = async (downwardVelocity: number) => {
      const isStaying = staysOpen(position.value, downwardVelocity)
      const movement = isStaying
        ? position.springTo(1, { bounce: 0.5, durationMs: 600, velocity: -downwardVelocity })
        : position.springTo(0, { bounce: 0, durationMs: 400, velocity: -Math.abs(downwardVelocity) })
      gestureBlockers.blockDuring(movement)
      if ((await movement) && !isStaying) dragAway()
    }

    const press = (down: PointerEvent) => {
      const target = down.target as Element
      if (down.button !== 0 || !down.isPrimary || !canDrag()) return
      if (target.closest(dragsThemselves) || getComputedStyle(target).userSelect !== 'none') return
      const slop = slops[down.pointerType] ?? 4
      const height = element.offsetHeight
      const velocity = new PointerVelocity()
      let lastY: number | undefined

      const move = (event: PointerEvent) => {
        if (event.pointerId !== down.pointerId) return
        velocity.add(event.clientX, event.clientY, event.timeStamp)
        if (lastY !== undefined) {
          if (!canDrag()) return end()
          position.set(draggedPosition(position.value, (event.clientY - lastY) / height))
          lastY = event.clientY
          return
        }
        const distance = Math.abs(event.clientY - down.clientY)
        if (Math.abs(event.clientX - down.clientX) > Math.max(distance, slop)) return end()
        if (distance < slop) return
        // Takes the press away from the row or button that it began on.
        element.setPointerCapture(event.pointerId)
        position.stop()
        lastY = event.clientY
      }
      const release = (event: PointerEvent) => {
        if (event.pointerId !== down.pointerId) return
        end()
        const speed = event.type === 'pointerup' ? velocity.at(event.timeStamp).y : 0
        if (lastY !== undefined && canDrag()) void settle(speed / height)
      }
      const end = () => {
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
  }, [card, position])
}
