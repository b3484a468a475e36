import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { IndicatorMotion } from '../controls/indicator_motion.ts'
import { isLiquidGlass } from '../controls/is_liquid_glass.ts'
import type { PagePosition } from '../controls/page_position.ts'
import { type Drag, followDrag } from '../press/follow_drag.ts'
import { restingPlace } from './resting_place.ts'

interface BarDrag {
  readonly row: RefObject<HTMLElement | null>
  readonly count: number
  readonly selectedIndex: number
  readonly motion: IndicatorMotion
  readonly position: PagePosition | undefined
  readonly onSelected: (index: number) => void
}

/** A sideways drag on a bar moves the pages that belong to it or, without pages, the mark itself. */
export function useBarDrag({ row, count, selectedIndex, motion, position, onSelected }: BarDrag): void {
  const heldPlace = useRef(0)
  const inPlaces = (pixels: number) => (pixels * count) / (row.current?.clientWidth ?? 1)

  const currentDrag = useEffectEvent((): Drag => {
    if (position) {
      return {
        canStart: () => count > 1,
        start: () => position.pager?.startExternalDrag(),
        // As if the finger were on the pages: to the left for the next one.
        moveBy: (distance) => position.pager?.updateExternalDrag(-inPlaces(distance)),
        end: (pixelsPerSecond) => position.pager?.endExternalDrag(-inPlaces(pixelsPerSecond)),
        cancel: () => position.pager?.cancelExternalDrag(),
      }
    }
    return {
      canStart: () => count > 1 && isLiquidGlass(),
      start() {
        heldPlace.current = motion.place.value
      },
      moveBy(distance) {
        heldPlace.current = Math.min(Math.max(heldPlace.current + inPlaces(distance), 0), count - 1)
        motion.follow(heldPlace.current)
      },
      end(pixelsPerSecond) {
        const chosen = restingPlace(heldPlace.current, inPlaces(pixelsPerSecond), count)
        motion.settle()
        if (chosen !== selectedIndex) onSelected(chosen)
      },
      cancel: () => motion.settle(),
    }
  })
  const isEmpty = count === 0
  useEffect(() => {
    if (!isEmpty && row.current) return followDrag(row.current, 'x', () => currentDrag())
  }, [isEmpty, row])
}
