import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { gap, shareOfTab } from './use_tab_scale.ts'

/**
 * Whoever closes one tab after the other has the mouse rest on a cross. As long as it is there, the others keep their
 * width, and the next one comes below it; the room of those that have gone stays free at the end.
 */
export function useFreeRoom(
  strip: RefObject<HTMLElement | null>,
  tabIds: readonly string[],
  isPointerThere: boolean,
): number {
  const [freeRoom, setFreeRoom] = useState(0)
  const latest = useRef(tabIds)
  useLayoutEffect(() => {
    const before = latest.current
    latest.current = tabIds
    if (tabIds.length > before.length || !isPointerThere) setFreeRoom(0)
    // After the last one, its neighbour gets the room and comes below the mouse by that.
    const isLastThere = tabIds.at(-1) === before.at(-1)
    if (!strip.current || !isPointerThere || tabIds.length >= before.length || !isLastThere) return
    const { clientWidth } = strip.current
    const closed = before.length - tabIds.length
    setFreeRoom((free) => free + closed * (shareOfTab(clientWidth - free, before.length) + gap))
  }, [strip, tabIds, isPointerThere])
  return freeRoom
}
