import { type RefObject, useEffect, useEffectEvent } from 'react'
import type { AnimatedValue } from '../motion/motion.ts'
import { type Drag, followDrag } from '../press/follow_drag.ts'
import { gestureBlockers } from './gesture_blockers.ts'
import { draggedPosition, staysOpen } from './sheet_shape.ts'

interface SheetDrag {
  readonly position: AnimatedValue
  readonly card: RefObject<HTMLElement | null>
  readonly isEnabled: () => boolean
  readonly onDraggedAway: () => void
}

/** Vertical drags move the card and may throw it away. A finger can catch it again until it has gone. */
export function useSheetDrag({ position, card, isEnabled, onDraggedAway }: SheetDrag): void {
  const inHeights = (pixels: number) => pixels / (card.current?.offsetHeight || innerHeight / 2)

  const settle = async (downwardVelocity: number) => {
    if (!isEnabled()) return
    const isStaying = staysOpen(position.value, downwardVelocity)
    const movement = isStaying
      ? position.springTo(1, { bounce: 0.5, durationMs: 600, velocity: -downwardVelocity })
      : position.springTo(0, { bounce: 0, durationMs: 400, velocity: -Math.abs(downwardVelocity) })
    gestureBlockers.blockDuring(movement)
    if ((await movement) && !isStaying) onDraggedAway()
  }
  const currentDrag = useEffectEvent(
    (): Drag => ({
      canStart: isEnabled,
      start: () => position.stop(),
      moveBy(distance) {
        if (isEnabled()) position.set(draggedPosition(position.value, inHeights(distance)))
      },
      end: (pixelsPerSecond) => void settle(inHeights(pixelsPerSecond)),
      cancel: () => void settle(0),
    }),
  )
  useEffect(() => {
    if (card.current) return followDrag(card.current, 'y', () => currentDrag())
  }, [card])
}
