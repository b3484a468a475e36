/** Bookmarks and history as pages, and every way that leads there. */
import { clearHistoryFromScreen } from '../history/history_commands.tsx'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { ownPages } from '../tabs/OwnPage.tsx'
import { bookmarkAllTabs, toggleActivePageBookmark } from './bookmark_tabs.ts'
import { openBookmarksPage, openHistoryPage } from './open_saved_page.tsx'
import { SavedTabPage } from './SavedTabPage.tsx'

export { openBookmarksPage, openHistoryPage } from './open_saved_page.tsx'

ownPages.add('bookmarks', (props) => <SavedTabPage {...props} segment="bookmark" />)
ownPages.add('history', (props) => <SavedTabPage {...props} segment="history" />)

onWindowCommand('showBookmarks', () => openBookmarksPage())
onWindowCommand('showHistory', openHistoryPage)
onWindowCommand('clearBrowsingData', () => clearHistoryFromScreen())
onWindowCommand('addBookmark', toggleActivePageBookmark)
onWindowCommand('bookmarkAllTabs', bookmarkAllTabs)
