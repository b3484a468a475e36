import { cutText, longest } from '../../../protocol/page_lengths.ts'
import { addressToRead, parsePdfViewerUrl, withoutPdfViewer } from '../../../protocol/pdf_address.ts'
import type { BrowserTab } from '../../../protocol/workspace/tabs.ts'
import { homeUrl, type InternalPageTarget, resolveInternalPage } from './internal_pages.ts'
import { failureAsleep } from './load_failure.ts'
import { currentEntry, historyOf, type TabNavigationHistory } from './navigation_history.ts'
import { ownPageName } from './own_page_names.ts'

/**
 * How a tab's page runs: in front, behind others, frozen there, kept awake there, without a page until it is wanted
 * again, or lost.
 */
export type BrowserTabExecutionPhase = 'active' | 'hidden' | 'frozen' | 'protected' | 'sleeping' | 'crashed'

export interface TabPicture {
  /** Another one for every picture. */
  readonly id: string
  /** Where it can be read, once, until the core has it. */
  readonly address?: string | undefined
  /** More of the page was still to come. */
  readonly isPartial?: boolean
  /** The page that it shows: another one has no use for it. */
  readonly url: string | undefined
}

/** As extensions are told of it. */
export const mutedByPerson = 'user'

/** What screens see of a tab. Its owner replaces it on every change. */
export interface BrowserTabState {
  /** As the core last told it; where the tab has been stands in `history`. */
  readonly tab: Omit<BrowserTab, 'navigationEntries' | 'currentHistoryIndex'>
  readonly history: TabNavigationHistory
  readonly windowId: string
  /** What the page shows or is about to show, where that is not the current entry. */
  readonly url?: string | undefined
  /** What a page calls itself as long as the tab has no entry: one that its opener has written into a new window. */
  readonly firstTitle?: string | undefined
  readonly isLoading: boolean
  /** From 0 to 100. */
  readonly progress: number
  /** Why there is no page to see. Anything else that goes wrong is told in a notice. */
  readonly error?: unknown
  readonly executionPhase: BrowserTabExecutionPhase
  readonly openerTabId?: string | undefined
  readonly pinned: boolean
  /** Whether the tab may be put to sleep without anybody asking for it. */
  readonly autoDiscardable: boolean
  readonly isAudible?: boolean
  /** Nobody hears it while it is behind other tabs. */
  readonly isQuietBehind?: boolean
  /** Who has silenced it: the person, or the extension with this id. */
  readonly mutedBy?: string | undefined
  /** An icon that nobody else may know of: that of a private page, or one that a page has drawn itself. */
  readonly favicon?: Uint8Array | undefined
  /** Where the page says that its icon is. */
  readonly faviconUrl?: string | undefined
  /** What the page looked like when it was last seen. */
  readonly picture?: TabPicture | undefined
  /** Whether the live page has something to see yet. */
  readonly isPainted: boolean
}

export function initialTabState(tab: BrowserTab, windowId: string): BrowserTabState {
  const stored = tab.persistentThumbnailMeta
  const record = recordOf(tab)
  const url = currentEntry(record.history)?.url
  return {
    ...record,
    ...(stored?.persistAllowed && { picture: { id: `stored ${stored.updatedAtMs}`, url } }),
    windowId,
    isLoading: false,
    progress: 0,
    executionPhase: 'sleeping',
    isPainted: false,
    pinned: false,
    autoDiscardable: true,
  }
}

/** The part of the state that the core keeps. */
export function recordOf(tab: BrowserTab): Pick<BrowserTabState, 'tab' | 'history' | 'error'> {
  const { navigationEntries: _, currentHistoryIndex: __, ...record } = tab
  const history = historyOf(tab)
  return { tab: record, history, error: failureAsleep(history) }
}

/** The address that the tab stands for. */
export function effectiveUrl({ history, url }: BrowserTabState): string {
  return withoutPdfViewer(currentEntry(history)?.url.trim() || url || homeUrl)
}

/** The same, for a bookmark: the file itself where a document lies on this computer. */
export function addressToSave(state: BrowserTabState): string {
  return addressToRead(effectiveUrl(state))
}

/** The address of what is seen now, or will be in a moment. */
export function shownUrl(state: BrowserTabState): string {
  return withoutPdfViewer(surfaceUrl(state))
}

/** Says who shows it as well: a document has an address of its own and one in its viewer. */
export function surfaceUrl({ history, url }: BrowserTabState): string {
  return url ?? currentEntry(history)?.url ?? homeUrl
}

export function pageOf(state: BrowserTabState): InternalPageTarget {
  return resolveInternalPage(surfaceUrl(state))
}

export function isHomeContent(state: BrowserTabState): boolean {
  return pageOf(state) === 'home'
}

/** Whether the tab lacks the page that it stands for. Our own pages need none. */
export function isAsleep(state: BrowserTabState): boolean {
  return state.executionPhase === 'sleeping' && pageOf(state) === 'webView'
}

/** What the address field shows. */
export function addressText(state: BrowserTabState): string {
  return isHomeContent(state) ? '' : addressToRead(surfaceUrl(state)).trim()
}

/** What the tab's page calls itself; empty as long as it has said nothing. */
export function titleText(state: BrowserTabState): string {
  const ownName = ownPageName(pageOf(state))
  if (ownName !== undefined) return ownName
  const entry = currentEntry(state.history)
  // An address that can't be opened enters no history: the entry is still the page before it.
  const isRefused = state.error !== undefined && state.url !== undefined
  const title = isRefused ? undefined : entry ? entry.title?.trim() : state.firstTitle
  return title || parsePdfViewerUrl(surfaceUrl(state))?.title || ''
}

/** The same, or else its address. */
export function displayText(state: BrowserTabState): string {
  return titleText(state) || cutText(addressText(state), longest.title)
}
