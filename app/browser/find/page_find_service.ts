import { atom } from 'jotai'
import type { SearchStart } from '../../../protocol/page_views.ts'
import { store } from '../../platform/store.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { isReadingDocuments } from './framed_documents.ts'
import { latestSearch, noteSearch } from './latest_searches.ts'
import { noteUsed, wordsSelectedIn } from './selected_words.ts'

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

/** Anything that the person does with the search ends what it has begun with. */
let latestAct = 0
/** When more of the page comes, it is searched in the same way. */
let latestStart: SearchStart = 'new'
/** Whoever presses Enter at once means what the field is about to hold. */
let opening: Promise<void> | undefined

const isPrivate = (tabId: string) => findTab(tabId)?.isPrivate ?? false

export const browserPageFindService = {
  get isActive(): boolean {
    return store.get(browserPageFindProvider).isOpen
  },

  /**
   * Opens it for the tab in front, or asks for its field once more. It begins with what is selected there, or else with
   * what was searched for last. Whoever goes on with that comes to another match at once.
   */
  async present(start: Exclude<SearchStart, 'new'> = 'reopened'): Promise<void> {
    const tabId = store.get(activeTabIdProvider)
    if (tabId === undefined) return
    const before = store.get(browserPageFindProvider)
    const content = searched()
    const contentKey = content?.key
    const query = before.isOpen ? before.query : latestSearch(isPrivate(tabId))
    const goesOn = start !== 'reopened' && query !== undefined
    // Whoever is in the field already means what stands there.
    const selected = goesOn || isTypedFor(tabId) ? undefined : wordsSelectedIn(content, tabId)
    void content?.prepare?.()
    const isSupported = contentKey !== undefined
    update(tabId, {
      ...before,
      isOpen: true,
      isSupported,
      query,
      contentKey,
      presentedCount: before.presentedCount + 1,
    })
    const act = ++latestAct
    let searching: Promise<void> | undefined
    const begin = async () => {
      const words = await selected
      if (act !== latestAct || store.get(activeTabIdProvider) !== tabId) return
      const first = words || query
      if (first) noteSearch(first, { isPrivate: isPrivate(tabId) })
      if (words) {
        noteUsed(tabId, words)
        searching = this.search(words)
      } else if (query && !before.isOpen) {
        latestStart = start
        searching = content?.search(query, start)
      }
    }
    opening = begin()
    await opening
    await searching
  },

  /** Whoever writes in the field no longer means what it was to begin with. */
  noteTyping(): void {
    latestAct++
    opening = undefined
  },

  /** Blanks alone end the search. */
  async search(text: string): Promise<void> {
    const tabId = store.get(activeTabIdProvider)
    const query = text.trim()
    if (tabId === undefined || !this.isActive) return
    this.noteTyping()
    noteSearch(query, { before: store.get(browserPageFindProvider).query, isPrivate: isPrivate(tabId) })
    update(tabId, { query: query || undefined, ...nothingFound })
    latestStart = 'new'
    if (query) await searched()?.search(query, 'new')
    else await searched()?.clear()
  },

  /** There is more to be searched. Whoever has gone on from the first match comes to it with the next step. */
  async searchAgain(start = latestStart): Promise<void> {
    const { query, activeMatchIndex } = store.get(browserPageFindProvider)
    if (query && !activeMatchIndex) await searched()?.search(query, start)
  },

  async findNext(forward: boolean): Promise<void> {
    await opening
    const tabId = store.get(activeTabIdProvider)
    const { query } = store.get(browserPageFindProvider)
    if (!query || tabId === undefined) return
    noteSearch(query, { isPrivate: isPrivate(tabId) })
    await searched()?.step(forward)
  },

  /** Whoever searches a tab's content tells what is found. It may come when nobody searches any more. */
  report(tabId: string, result: FindResult): void {
    if (store.get(searches).get(tabId)?.query) update(tabId, result)
  },

  /** Takes the marks away and gives the page the keyboard, where the match is. */
  async close(): Promise<void> {
    const tabId = store.get(activeTabIdProvider)
    if (tabId === undefined) return
    this.noteTyping()
    const { query } = store.get(browserPageFindProvider)
    if (query) noteUsed(tabId, query)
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
      if (query && isTypedFor(tab.id)) void searched()?.search(query, latestStart)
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
