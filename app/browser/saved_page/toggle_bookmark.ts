import { Bookmark, BookmarkCheck } from 'lucide-react'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { toggleBookmark } from '../bookmarks/bookmarks.ts'
import { sayBookmarkFailure } from '../bookmarks/node_actions.tsx'
import { displayText, effectiveUrl, isHomeContent } from '../tabs/tab_state.ts'
import { activeTabProvider } from '../workspace/workspace.ts'

/** Saves the page in front, or removes it when it is saved. Pages of our own are never saved. */
export async function toggleActivePageBookmark(): Promise<void> {
  const state = store.get(activeTabProvider)
  if (!state || isHomeContent(state)) return
  const done = await toggleBookmark({ title: displayText(state), url: effectiveUrl(state) })
  if (!done) return
  await sayBookmarkFailure(Promise.resolve(done))
  if (done.outcome !== 'success') return
  const { bookmarkAdded, bookmarkRemoved } = currentTranslations().browser.workspace
  if (done.value === 'added') showBrowserToast(BookmarkCheck, bookmarkAdded)
  else showBrowserToast(Bookmark, bookmarkRemoved)
}
