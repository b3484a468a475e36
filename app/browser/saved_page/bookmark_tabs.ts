import { Book, Bookmark, BookmarkCheck } from 'lucide-react'
import { SerialTaskChain } from '../../core_bridge/runtime/serial_task_chain.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import {
  type AddBookmarkRequest,
  addBookmark,
  type BookmarkTreeSnapshot,
  bookmarkByUrl,
  browserBookmarkProvider,
  isBookmarkable,
  loadBookmarks,
  toggleBookmark,
} from '../bookmarks/bookmarks.ts'
import { sayBookmarkFailure } from '../bookmarks/node_actions.tsx'
import { windowActions } from '../overview/chrome/MoreActions.tsx'
import { pageIdentityOf } from '../pages/page_identity/observe_pages.ts'
import { pinCoverOfPage } from '../pages/page_identity/page_cover.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { addressToSave, type BrowserTabState, displayText } from '../tabs/tab_state.ts'
import { activeTabProvider, activeWindowProvider } from '../workspace/workspace.ts'
import { nameOnceTitled } from './name_once_titled.ts'

const requestOf = (state: BrowserTabState): AddBookmarkRequest => ({
  title: displayText(state),
  url: addressToSave(state),
})

/** Saves the page in front, or removes it when it is saved. Pages of our own are never saved. */
export async function toggleActivePageBookmark(): Promise<void> {
  const state = store.get(activeTabProvider)
  const done = state && (await toggleBookmark(requestOf(state)))
  if (!done) return
  await sayBookmarkFailure(Promise.resolve(done))
  if (done.outcome !== 'success') return
  void keepCover(state, done.value === 'added')
  const { bookmarkAdded, bookmarkRemoved } = currentTranslations().browser.workspace
  if (done.value === 'added') {
    nameOnceTitled(requestOf(state))
    showBrowserToast(BookmarkCheck, bookmarkAdded)
  } else showBrowserToast(Bookmark, bookmarkRemoved)
}

const saves = new SerialTaskChain()

/**
 * A key that is pressed twice by mistake takes nothing away: not the bookmark, its name or its folder. On a slow disk the
 * second press comes while the first one is still at work.
 */
export function saveActivePage(): Promise<unknown> {
  return saves.add(saveUnlessSaved)
}

async function saveUnlessSaved(): Promise<void> {
  const state = store.get(activeTabProvider)
  if (state && bookmarkByUrl(await loadBookmarks(), addressToSave(state)))
    showBrowserToast(BookmarkCheck, pair('此网页已在书签中', 'This page is already bookmarked'))
  else await toggleActivePageBookmark()
}

function keepCover(state: BrowserTabState, isPinned: boolean): Promise<void> {
  const tab = findTab(state.tab.id)
  return pinCoverOfPage(addressToSave(state), { isPinned, cover: tab && pageIdentityOf(tab).cover })
}

/** Each page once. */
function pagesOf(tabIds: readonly string[]): readonly AddBookmarkRequest[] {
  const pages = tabIds
    .flatMap((tabId) => findTab(tabId) ?? [])
    .map(({ state }) => requestOf(state))
    .filter(({ url }) => isBookmarkable(url))
  return [...new Map(pages.map((page) => [page.url, page])).values()]
}

function unsavedOf(pages: readonly AddBookmarkRequest[], tree: BookmarkTreeSnapshot) {
  return pages.filter(({ url }) => !bookmarkByUrl(tree, url))
}

async function bookmarkTabs(tabIds: readonly string[]): Promise<void> {
  let added = 0
  for (const page of unsavedOf(pagesOf(tabIds), await loadBookmarks())) {
    const { outcome } = await sayBookmarkFailure(addBookmark(page))
    if (outcome !== 'success') return
    nameOnceTitled(page)
    added++
  }
  const { browser, errors } = currentTranslations()
  showBrowserToast(BookmarkCheck, added > 0 ? browser.workspace.bookmarkAdded : errors.bookmark.duplicate)
}

export async function bookmarkAllTabs(): Promise<void> {
  const tabIds = store.get(activeWindowProvider)?.tabIds ?? []
  if (pagesOf(tabIds).length > 0) await bookmarkTabs(tabIds)
}

windowActions.add('bookmarkTabs', ({ tabIds }) => {
  const { length: count } = unsavedOf(pagesOf(tabIds), store.get(browserBookmarkProvider))
  return {
    id: 'bookmark-tabs',
    title: currentTranslations().browser.tabOverview.bookmarkTabs({ count }),
    titleMaxLines: 2,
    icon: Book,
    enabled: count > 0,
    onSelected: () => bookmarkTabs(tabIds),
  }
})
