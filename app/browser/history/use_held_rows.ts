import { type RefObject, useEffect, useRef } from 'react'
import type { HistoryList } from './history_list.ts'

/**
 * While a pointer is on the element, the list's rows stay where they are. A finger that has lifted is still about to
 * touch the next row: only one that touches something else lets go.
 */
export function useHeldRows(list: HistoryList, isEnabled: boolean): RefObject<HTMLDivElement | null> {
  const area = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isEnabled) return
    if (matchMedia('(hover: none)').matches) list.hold()
    const follow = ({ target }: PointerEvent) =>
      area.current?.contains(target as Node) ? list.hold() : list.release()
    const leaveWindow = ({ pointerType }: PointerEvent) => {
      if (pointerType === 'mouse') list.release()
    }
    const { documentElement } = document
    documentElement.addEventListener('pointerover', follow, true)
    documentElement.addEventListener('pointerleave', leaveWindow)
    return () => {
      documentElement.removeEventListener('pointerover', follow, true)
      documentElement.removeEventListener('pointerleave', leaveWindow)
      list.release()
    }
  }, [list, isEnabled])
  return area
}
