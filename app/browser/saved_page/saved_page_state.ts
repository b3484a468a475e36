import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { normalizeFolderId } from '../bookmarks/bookmarks.ts'
import { HistoryList } from '../history/history_list.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { ownPageLoads } from '../tabs/own_page_loads.ts'

export const savedSegments = ['bookmark', 'history'] as const
export type SavedSegment = (typeof savedSegments)[number]

interface SavedPagePlace {
  readonly segment: SavedSegment
  /** None for the top. */
  readonly folderId: string | undefined
  /** None while nobody searches. */
  readonly query: string | undefined
}

/** Where a saved page is. The tab's page and the small one on its card show the same. */
export class SavedPageState {
  readonly history = new HistoryList()
  /** How far each list is scrolled. */
  readonly places = { bookmark: atom(0), history: atom(0) }
  readonly #place
  readonly provider

  constructor(segment: SavedSegment, folderId?: string) {
    const start: SavedPagePlace = { segment, folderId: normalizeFolderId(folderId), query: undefined }
    this.#place = atom(start)
    this.provider = atom((get) => get(this.#place))
  }

  /** What was searched in the other one is no longer meant. */
  showSegment(segment: SavedSegment): void {
    if (segment === store.get(this.#place).segment) return
    this.search(undefined)
    this.#change({ segment })
  }

  showFolder(folderId: string | undefined): void {
    this.showSegment('bookmark')
    this.#change({ folderId: normalizeFolderId(folderId) })
  }

  /** The list that somebody asks for by name; without a folder, wherever they are in it. */
  show(segment: SavedSegment, folderId: string | undefined): void {
    if (folderId === undefined) this.showSegment(segment)
    else this.showFolder(folderId)
  }

  search(query: string | undefined): void {
    const { segment, query: previous } = store.get(this.#place)
    this.#change({ query })
    if (segment === 'history' && (query ?? '') !== (previous ?? '')) void this.history.search(query ?? '')
  }

  #change(change: Partial<SavedPagePlace>): void {
    store.set(this.#place, (place) => ({ ...place, ...change }))
  }
}

interface PageOfTab {
  readonly url: string
  readonly state: SavedPageState
}

const ofTabs = new WeakMap<BrowserTabRuntime, PageOfTab>()
let coming: PageOfTab | undefined

/** For a tab that is about to be there: its first frame already has the list. */
export function prepareSavedPage(url: string, segment: SavedSegment, folderId?: string): void {
  const state = new SavedPageState(segment, folderId)
  if (segment === 'history') void state.history.search('')
  coming = { url, state }
}

ownPageLoads.add('history', { reload: (tab) => ofTabs.get(tab)?.state.history.reload(), stop() {} })

/** Another address in the tab is another page. */
export function savedPageOfTab(tab: BrowserTabRuntime, url: string, segment: SavedSegment): SavedPageState {
  const known = ofTabs.get(tab)
  if (known?.url === url) return known.state
  const folderId = URL.parse(url)?.searchParams.get('folder') ?? undefined
  const page = coming?.url === url ? coming : { url, state: new SavedPageState(segment, folderId) }
  coming = undefined
  ofTabs.set(tab, page)
  return page.state
}
