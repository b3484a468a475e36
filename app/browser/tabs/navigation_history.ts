import type { BrowserTab, BrowserTabNavigationEntry } from '../../../protocol/workspace/tabs.ts'
import { homeUrl } from './internal_pages.ts'

export interface TabHistoryEntry extends BrowserTabNavigationEntry {
  /** The engine's own number for it, while the live page has it in its list. */
  readonly engineId?: number | undefined
}

/** Where a tab has been and where in that it stands: what the core stores of it. Every change makes a new one. */
export interface TabNavigationHistory {
  readonly entries: readonly TabHistoryEntry[]
  /** None only without entries. */
  readonly currentIndex: number | undefined
}

export function historyOf({ navigationEntries, currentHistoryIndex }: BrowserTab): TabNavigationHistory {
  const entries = navigationEntries.map((entry, index) => ({ ...entry, index }))
  return {
    entries,
    currentIndex: entries.length === 0 ? undefined : (currentHistoryIndex ?? entries.length - 1),
  }
}

export function currentEntry({ entries, currentIndex }: TabNavigationHistory): TabHistoryEntry | undefined {
  return currentIndex === undefined ? undefined : entries[currentIndex]
}

export function currentUrl(history: TabNavigationHistory): string {
  return currentEntry(history)?.url ?? homeUrl
}
