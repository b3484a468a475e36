import { type Atom, atom, type PrimitiveAtom } from 'jotai'
import { findByWords } from '../../../protocol/find_by_words.ts'
import { store } from '../../platform/store.ts'
import { calmReasons } from '../scene/scene_overlays.ts'
import { currentEntry } from '../tabs/navigation_history.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { type BrowserTabState, shownUrl } from '../tabs/tab_state.ts'
import { activeWindowProvider, browserWindowProvider } from '../workspace/workspace.ts'

/** What somebody looks for in a window's tabs; none while nobody searches. */
const queries = new Map<string, PrimitiveAtom<string | undefined>>()

function queryOf(windowId: string): PrimitiveAtom<string | undefined> {
  const query = queries.get(windowId) ?? atom<string | undefined>(undefined)
  queries.set(windowId, query)
  return query
}

export function tabQueryProvider(windowId: string): Atom<string | undefined> {
  return queryOf(windowId)
}

export function openTabSearch(windowId: string): void {
  if (store.get(queryOf(windowId)) === undefined) store.set(queryOf(windowId), '')
}

export function searchTabs(windowId: string, text: string): void {
  if (store.get(queryOf(windowId)) !== undefined) store.set(queryOf(windowId), text)
}

export function closeTabSearch(windowId: string): void {
  store.set(queryOf(windowId), undefined)
}

export function isTabSearch(query: string | undefined): boolean {
  return !!query?.trim()
}

// What floats would lie over the field and its button.
calmReasons.add('tabSearch', (get) => {
  const window = get(activeWindowProvider)
  return window !== undefined && get(queryOf(window.id)) !== undefined
})

const found = new Map<string, Atom<readonly string[]>>()

/** The window's tabs, or only those whose title or address has what somebody looks for. */
export function foundTabIdsProvider(windowId: string): Atom<readonly string[]> {
  const known = found.get(windowId)
  if (known) return known
  let latest: readonly string[] = []
  const provider = atom((get) => {
    const tabIds = get(browserWindowProvider(windowId))?.tabIds ?? []
    const query = get(queryOf(windowId))?.trim()
    if (!query) return tabIds
    const matching = findByWords(tabIds.filter(findTab), query, (id) => namesOf(get(browserTabProvider(id))))
    // Every change in a tab comes here, and hardly any of them changes what is found.
    if (matching.join() !== latest.join()) latest = matching
    return latest
  })
  found.set(windowId, provider)
  return provider
}

function namesOf(tab: BrowserTabState): readonly string[] {
  return [currentEntry(tab.history)?.title ?? '', shownUrl(tab)]
}
