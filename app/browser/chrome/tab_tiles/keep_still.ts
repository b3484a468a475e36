export interface Tabs {
  readonly tabIds: readonly string[]
  /** In front. */
  readonly activeTabId?: string | undefined
}

/** The person sees the tab in front come and go, and has mostly asked for it. */
export function keepStill(shown: Tabs, now: Tabs, closedHere: ReadonlySet<string>): readonly string[] {
  if (now.activeTabId !== undefined && !shown.tabIds.includes(now.activeTabId)) return now.tabIds
  const givesWay = (tabId: string) => tabId === shown.activeTabId || closedHere.has(tabId)
  return shown.tabIds.filter((tabId) => now.tabIds.includes(tabId) || !givesWay(tabId))
}
