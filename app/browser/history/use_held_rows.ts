import { type RefObject, useEffect, useRef } from 'react'
import type { HistoryList } from './history_list.ts'

const followed = ['pointerover', 'pointermove', 'pointerdown'] as const

/**
 * While a pointer is on the element, the list's rows stay where they are. A finger that has lifted is still about to
 * touch the next row: only one that touches something else lets go.
 */
export function useHeldRows(list: HistoryList, isEnabled: boolean): RefObject<HTMLDivElement | null> {
  const area = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isEnabled) return
    if (matchMedia('(hover: none)').matches) list.hold()
    const follow = ({ target, type }: PointerEvent) => {
      if (!area.current?.contains(target as Node)) list.release()
      // The list may also have come under a pointer that rests, with which nobody aims at a row.
      else if (type !== 'pointerover') list.hold()
    }
    const leaveWindow = ({ pointerType }: PointerEvent) => {
      if (pointerType === 'mouse') list.release()
    }
    const { documentElement } = document
    for (const type of followed) documentElement.addEventListener(type, follow, true)
    documentElement.addEventListener('pointerleave', leaveWindow)
    return () => {
      for (const type of followed) documentElement.removeEventListener(type, follow, true)
      documentElement.removeEventListener('pointerleave', leaveWindow)
      list.release()
    }
  }, [list, isEnabled])
  return area
}
