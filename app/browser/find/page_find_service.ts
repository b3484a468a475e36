import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { pageOf } from '../tabs/tab_state.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'

export interface FindInPageState {
  readonly isOpen: boolean
  /** Trimmed; none while nothing is searched for. */
  readonly query?: string | undefined
  /** None until the page has been searched. */
  readonly matchCount?: number | undefined
  /** From zero. */
  readonly activeMatchIndex?: number | undefined
  /** What the tab shows can be searched. */
  readonly isSupported: boolean
  /** Another number whenever somebody asks for the field. */
  readonly presentedCount: number
}

const closed: FindInPageState = { isOpen: false, isSupported: false, presentedCount: 0 }

/** Each tab has a search of its own, until it shows another page. */
const searches = atom<ReadonlyMap<string, FindInPageState>>(new Map())

/** Of the tab in front. */
export const browserPageFindProvider = atom(
  (get) => get(searches).get(get(activeTabIdProvider) ?? '') ?? closed,
)

function update(tabId: string, changes: Partial<FindInPageState> | undefined): void {
  const next = new Map(store.get(searches))
  if (changes) next.set(tabId, { ...(next.get(tabId) ?? closed), ...changes })
  else if (!next.delete(tabId)) return
  store.set(searches, next)
}

const nothingFound = { matchCount: undefined, activeMatchIndex: undefined }

export const browserPageFindService = {
  get isActive(): boolean {
    return store.get(browserPageFindProvider).isOpen
  },

  /** Opens it for the tab in front, or asks for its field once more. */
  async present(): Promise<void> {
    const tab = findTab(store.get(activeTabIdProvider) ?? '')
    if (!tab) return
    const { presentedCount } = store.get(browserPageFindProvider)
    const isSupported = pageOf(tab.state) === 'webView' && tab.page !== undefined
    update(tab.id, { isOpen: true, isSupported, presentedCount: presentedCount + 1 })
  },

  /** Blanks alone end the search. */
  async search(text: string): Promise<void> {
    const tab = findTab(store.get(activeTabIdProvider) ?? '')
    const query = text.trim()
    if (!tab || !this.isActive) return
    update(tab.id, { query: query || undefined, ...nothingFound })
    if (query) await tab.page?.findAll(query)
    else await tab.page?.clearMatches()
  },

  async findNext(forward: boolean): Promise<void> {
    const tab = findTab(store.get(activeTabIdProvider) ?? '')
    if (store.get(browserPageFindProvider).query) await tab?.page?.findNext(forward)
  },

  /** Takes the marks away and gives the page the keyboard. */
  async close(): Promise<void> {
    const tab = findTab(store.get(activeTabIdProvider) ?? '')
    if (!tab) return
    update(tab.id, undefined)
    await tab.page?.clearMatches()
    tab.page?.focus()
  },
}

addTabPageService((tab) => {
  const forget = () => update(tab.id, undefined)
  tab.lifetime.addEventListener('abort', forget, { once: true })
  return {
    // Its marks went with the page.
    onPageCommitVisible: forget,
    onFindResultReceived: (_, activeMatchIndex, matchCount) => {
      // It may come when nobody searches any more.
      if (!store.get(searches).get(tab.id)?.query) return
      update(tab.id, {
        matchCount: matchCount < 0 ? undefined : matchCount,
        activeMatchIndex: activeMatchIndex < 0 ? undefined : activeMatchIndex,
      })
    },
  }
})
