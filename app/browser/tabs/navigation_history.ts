import type { BrowserTab, BrowserTabNavigationEntry } from '../../../protocol/workspace/tabs.ts'
import { homeUrl } from './internal_pages.ts'

export interface TabHistoryEntry extends BrowserTabNavigationEntry {
  /** The engine's own number for it, while the live page has it in its list. */
  readonly engineId?: number | undefined
  /** It is the answer to a form, and has never come. Its address alone might show a page as if it had. */
  readonly isUnanswered?: boolean | undefined
  /** It is an answer that has come, and nobody has it any more. */
  readonly isAnswerLost?: boolean | undefined
}

/** How the core is told that the entry with the address of a tab's page state is such an answer. */
export const unansweredForm = 'vexlan_unanswered_form'
export const lostAnswer = 'vexlan_lost_answer'

/** Where a tab has been and where in that it stands: what the core stores of it. Every change makes a new one. */
export interface TabNavigationHistory {
  readonly entries: readonly TabHistoryEntry[]
  /** None only without entries. */
  readonly currentIndex: number | undefined
}

export function historyOf(tab: BrowserTab): TabNavigationHistory {
  const { navigationEntries, currentHistoryIndex, persistentWebViewStateMeta: page } = tab
  const ofPage = navigationEntries.findLastIndex(({ url }) => url === page?.sourceUrl)
  const entries = navigationEntries.map((entry, index) => ({
    ...entry,
    index,
    ...(index === ofPage && page?.stateKind === unansweredForm && { isUnanswered: true }),
    ...(index === ofPage && page?.stateKind === lostAnswer && { isAnswerLost: true }),
  }))
  if (entries.length === 0) return { entries, currentIndex: undefined }
  const shown = entries[currentHistoryIndex ?? -1] ?? entries.at(-1)
  return { entries, currentIndex: shown?.index }
}

export function currentEntry({ entries, currentIndex }: TabNavigationHistory): TabHistoryEntry | undefined {
  return currentIndex === undefined ? undefined : entries[currentIndex]
}

/** What lay ahead of the current entry is gone. */
export function append(
  { entries, currentIndex = -1 }: TabNavigationHistory,
  entry: Pick<TabHistoryEntry, 'url' | 'engineId'>,
): TabNavigationHistory {
  const index = currentIndex + 1
  const added = { ...entry, index, visitedAtMs: Date.now() }
  return { entries: [...entries.slice(0, index), added], currentIndex: index }
}

export function moveTo({ entries }: TabNavigationHistory, index: number): TabNavigationHistory {
  if (!entries[index]) throw new RangeError(`Navigation entry does not exist: ${index}`)
  return { entries, currentIndex: index }
}

export function withoutOldest(
  { entries, currentIndex = 0 }: TabNavigationHistory,
  count: number,
): TabNavigationHistory {
  const kept = entries.slice(count).map((entry, index) => ({ ...entry, index }))
  return { entries: kept, currentIndex: Math.max(currentIndex - count, 0) }
}

export function changeEntry(
  { entries, currentIndex }: TabNavigationHistory,
  index: number,
  changes: Partial<TabHistoryEntry>,
): TabNavigationHistory {
  const entry = entries[index]
  if (!entry) throw new RangeError(`Navigation entry does not exist: ${index}`)
  return { entries: entries.with(index, { ...entry, ...changes, index }), currentIndex }
}

export function currentUrl(history: TabNavigationHistory): string {
  return currentEntry(history)?.url ?? homeUrl
}
