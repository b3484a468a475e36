import { useState } from 'react'

interface Tabs {
  readonly tabIds: readonly string[]
  /** In front. */
  readonly activeTabId?: string | undefined
}

/**
 * What a strip shows of its tabs while somebody points at it: nothing that comes or goes by itself, or a press would meet
 * another tab than the one it was meant for.
 */
export function useStillTabs({ tabIds, activeTabId }: Tabs) {
  const [isPointerThere, setPointerThere] = useState(false)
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
    pointer: {
      onPointerEnter: () => setPointerThere(true),
      onPointerLeave: () => setPointerThere(false),
    },
  }
}

/** The person sees the tab in front come and go, and has mostly asked for it. */
export function keepStill(shown: Tabs, now: Tabs, closedHere: ReadonlySet<string>): readonly string[] {
  if (now.activeTabId !== undefined && !shown.tabIds.includes(now.activeTabId)) return now.tabIds
  const givesWay = (tabId: string) => tabId === shown.activeTabId || closedHere.has(tabId)
  return shown.tabIds.filter((tabId) => now.tabIds.includes(tabId) || !givesWay(tabId))
}
