import { useEffect, useRef, useState } from 'react'
import { keepStill, type Tabs } from './keep_still.ts'

/** Not every page tells that the pointer has come. After so long at rest it counts as gone. */
const restMs = 5000

/**
 * What a strip shows of its tabs while somebody points at it: nothing that comes or goes by itself, or a press would meet
 * another tab than the one it was meant for.
 */
export function useStillTabs({ tabIds, activeTabId }: Tabs) {
  const [isPointerThere, setPointerThere] = useState(false)
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined)
  const leave = () => {
    clearTimeout(rest.current)
    setPointerThere(false)
  }
  const stay = () => {
    clearTimeout(rest.current)
    rest.current = setTimeout(leave, restMs)
    setPointerThere(true)
  }
  useEffect(() => () => clearTimeout(rest.current), [])
  const [closedHere] = useState(() => new Set<string>())
  const [still, setStill] = useState({ tabIds, activeTabId, shown: tabIds, isPointerThere })
  if (
    still.tabIds !== tabIds ||
    still.activeTabId !== activeTabId ||
    still.isPointerThere !== isPointerThere
  ) {
    const before = { tabIds: still.shown, activeTabId: still.activeTabId }
    const shown = isPointerThere ? keepStill(before, { tabIds, activeTabId }, closedHere) : tabIds
    setStill({ tabIds, activeTabId, shown, isPointerThere })
  }
  return {
    /** With those that have gone, which leave their place free. */
    shownTabIds: still.shown,
    isPointerThere,
    /** Whoever closes a tab here wants the next one to come below the mouse. */
    noteClosing: (tabId: string) => void closedHere.add(tabId),
    pointer: { onPointerEnter: stay, onPointerMove: stay, onPointerDown: stay, onPointerLeave: leave },
  }
}
