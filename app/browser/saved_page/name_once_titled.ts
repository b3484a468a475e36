import { store } from '../../platform/store.ts'
import {
  type AddBookmarkRequest,
  bookmarkByUrl,
  browserBookmarkProvider,
  renameNode,
} from '../bookmarks/bookmarks.ts'
import { currentEntry } from '../tabs/navigation_history.ts'
import { allOpenTabs } from '../tabs/open_tabs.ts'
import { addressToSave, type BrowserTabState } from '../tabs/tab_state.ts'

/** A page that was saved before it had a title is called by it later, unless the person has named it meanwhile. */
export function nameOnceTitled({ url, title: savedAs }: AddBookmarkRequest): void {
  const tab = allOpenTabs().find(({ state }) => addressToSave(state) === url)
  if (!tab || titleOf(tab.state)) return
  const follow = () => {
    const { state } = tab
    if (addressToSave(state) !== url) return stop()
    const title = titleOf(state)
    if (!title) return
    stop()
    const saved = bookmarkByUrl(store.get(browserBookmarkProvider), url)
    if (saved?.title === savedAs) void renameNode(saved.id, title)
  }
  const stop = store.sub(tab.stateProvider, follow)
  tab.lifetime.addEventListener('abort', stop)
}

function titleOf({ history }: BrowserTabState): string | undefined {
  return currentEntry(history)?.title?.trim() || undefined
}
