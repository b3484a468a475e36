import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { isReadingDocuments } from './framed_documents.ts'

export interface FindInPageState {
  readonly isOpen: boolean
  /** Trimmed; none while nothing is searched for. */
  readonly query?: string | undefined
  /** None until the page has been searched. */
  readonly matchCount?: number | undefined
  /** From zero. */
  readonly activeMatchIndex?: number | undefined
  /** How far below the upper edge of the page, if that is known. */
  readonly activeMatchTop?: number | undefined
  /** What the tab shows can be searched. */
  readonly isSupported: boolean
  /** Another number whenever somebody asks for the field. */
  readonly presentedCount: number
  /** What is searched, where that is possible. */
  readonly contentKey?: string | undefined
}

interface FindResult {
  /** None while it isn't known. */
  readonly matchCount: number | undefined
  readonly activeMatchIndex: number | undefined
  readonly activeMatchTop?: number | undefined
}

const closed: FindInPageState = { isOpen: false, isSupported: false, presentedCount: 0 }

/** Each tab has a search of its own, until it shows another page. */
const searches = atom<ReadonlyMap<string, FindInPageState>>(new Map())

/** The search in the tab in front. */
export const browserPageFindProvider = atom((get) => {
  const search = get(searches).get(get(activeTabIdProvider) ?? '')
  return search?.contentKey === get(presentationProvider).find?.key ? (search ?? closed) : closed
})

function update(tabId: string, changes: Partial<FindInPageState> | undefined): void {
  const next = new Map(store.get(searches))
  if (changes) next.set(tabId, { ...(next.get(tabId) ?? closed), ...changes })
  else if (!next.delete(tabId)) return
  store.set(searches, next)
}

const nothingFound: FindResult = {
  matchCount: undefined,
  activeMatchIndex: undefined,
  activeMatchTop: undefined,
}

/** What the tab in front shows, where that can be searched. */
const searched = () => store.get(presentationProvider).find

export const browserPageFindService = {
  get isActive(): boolean {
    return store.get(browserPageFindProvider).isOpen
  },

  /** Opens it for the tab in front, or asks for its field once more. */
  async present(): Promise<void> {
    const tabId = store.get(activeTabIdProvider)
    if (tabId === undefined) return
    const before = store.get(browserPageFindProvider)
    const content = searched()
    const contentKey = content?.key
    void content?.prepare?.()
    const isSupported = contentKey !== undefined
    update(tabId, {
      ...before,
      isOpen: true,
      isSupported,
      contentKey,
      presentedCount: before.presentedCount + 1,
    })
  },

  /** Blanks alone end the search. */
  async search(text: string): Promise<void> {
    const tabId = store.get(activeTabIdProvider)
    const query = text.trim()
    if (tabId === undefined || !this.isActive) return
    update(tabId, { query: query || undefined, ...nothingFound })
    if (query) await searched()?.search(query)
    else await searched()?.clear()
  },

  /** There is more to be searched. Whoever has gone on from the first match comes to it with the next step. */
  async searchAgain(): Promise<void> {
    const { query, activeMatchIndex } = store.get(browserPageFindProvider)
    if (query && !activeMatchIndex) await searched()?.search(query)
  },

  async findNext(forward: boolean): Promise<void> {
    if (store.get(browserPageFindProvider).query) await searched()?.step(forward)
  },

  /** Whoever searches a tab's content tells what is found. It may come when nobody searches any more. */
  report(tabId: string, result: FindResult): void {
    if (store.get(searches).get(tabId)?.query) update(tabId, result)
  },

  /** Takes the marks away and gives the page the keyboard, where the match is. */
  async close(): Promise<void> {
    const tabId = store.get(activeTabIdProvider)
    if (tabId === undefined) return
    update(tabId, undefined)
    const { find, focus } = store.get(presentationProvider)
    const finished = find?.finish()
    // Whoever closes it may type on at once.
    focus?.(finished)
    await finished
  },
}

function isTypedFor(tabId: string): boolean {
  const isInField = document.activeElement?.matches('[data-page-find] input')
  return isInField === true && store.get(activeTabIdProvider) === tabId && browserPageFindService.isActive
}

addTabPageService((tab) => {
  const forget = () => update(tab.id, undefined)
  tab.lifetime.addEventListener('abort', forget, { once: true })
  return {
    // Its marks went with the page. Whoever is typing goes on in the next one.
    onPageCommitVisible() {
      if (isTypedFor(tab.id)) update(tab.id, nothingFound)
      else forget()
    },
    onLoadStop() {
      const { query } = store.get(browserPageFindProvider)
      if (query && isTypedFor(tab.id)) void searched()?.search(query)
    },
    onFindResultReceived({ activeMatch }, activeMatchIndex, matchCount) {
      const isKnown = matchCount > 0 || (matchCount === 0 && !isReadingDocuments(tab.page))
      browserPageFindService.report(tab.id, {
        matchCount: isKnown ? matchCount : undefined,
        activeMatchIndex: activeMatchIndex < 0 ? undefined : activeMatchIndex,
        activeMatchTop: activeMatch?.top,
      })
    },
  }
})
