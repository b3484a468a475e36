/** Bookmarks and history as pages, and every way that leads there. */
import { atom } from 'jotai'
import { Bookmark, BookmarkCheck, ChevronRight } from 'lucide-react'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import { settingsHints, settingsRows } from '../../settings/settings_door.ts'
import { syncedScreens } from '../../sync/synced_screens.ts'
import {
  bookmarkByUrl,
  browserBookmarkProvider,
  isBookmarkable,
  refreshBookmarks,
} from '../bookmarks/bookmarks.ts'
import { mainMenu } from '../chrome/menus/main_menu.ts'
import { clearHistoryFromScreen } from '../history/history_commands.tsx'
import { refreshHistory } from '../history/history_list.ts'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { ownPages } from '../tabs/OwnPage.tsx'
import { addressToSave } from '../tabs/tab_state.ts'
import { activeTabProvider } from '../workspace/workspace.ts'
import { bookmarkAllTabs, saveActivePage, toggleActivePageBookmark } from './bookmark_tabs.ts'
import { openBookmarksPage, openHistoryPage } from './open_saved_page.tsx'
import { SavedTabPage } from './SavedTabPage.tsx'

export { openBookmarksPage, openHistoryPage } from './open_saved_page.tsx'

ownPages.add('bookmarks', (props) => <SavedTabPage {...props} segment="bookmark" />)
ownPages.add('history', (props) => <SavedTabPage {...props} segment="history" />)

syncedScreens.add('bookmarks', refreshBookmarks)
syncedScreens.add('history', refreshHistory)

onWindowCommand('showBookmarks', () => openBookmarksPage())
onWindowCommand('showHistory', openHistoryPage)
onWindowCommand('clearBrowsingData', () => clearHistoryFromScreen())
onWindowCommand('addBookmark', saveActivePage)
onWindowCommand('bookmarkAllTabs', bookmarkAllTabs)

settingsRows.add('clearBrowsingData', {
  Row: ClearBrowsingDataRow,
  searchWords() {
    const { clearTitle, clearSubtitle, clearHistoryTitle } = currentTranslations().settings.browserData
    return [clearTitle, clearSubtitle, clearHistoryTitle]
  },
})

settingsHints.add('bookmarkImport', {
  searchWords: () => pair('导入 书签 收藏夹 其他浏览器', 'import, bookmarks, favorites, another browser'),
  text: () =>
    pair(
      '书签，以及从其他浏览器导入书签，在主菜单的“书签”中。',
      'Bookmarks, and their import from another browser, are under Bookmarks, in the main menu.',
    ),
})

function ClearBrowsingDataRow() {
  const { clearTitle, clearSubtitle } = useTexts().settings.browserData
  return (
    <SettingsRow
      title={clearTitle}
      subtitle={clearSubtitle}
      trailing={<ChevronRight aria-hidden size={14} color="var(--secondary-foreground)" />}
      onTap={() => void clearHistoryFromScreen()}
      data-testid="browser-settings-clear-data"
    />
  )
}

const isActivePageSaved = atom((get) => {
  const state = get(activeTabProvider)
  return (
    state !== undefined && bookmarkByUrl(get(browserBookmarkProvider), addressToSave(state)) !== undefined
  )
})
const canSaveActivePage = atom((get) => {
  const state = get(activeTabProvider)
  return state !== undefined && isBookmarkable(addressToSave(state))
})
const menuTexts = () => currentTranslations().browser.menu

mainMenu.add('add_bookmark', (get) =>
  get(isActivePageSaved)
    ? undefined
    : {
        title: menuTexts().addBookmark,
        icon: Bookmark,
        enabled: get(canSaveActivePage),
        onSelected: toggleActivePageBookmark,
      },
)
mainMenu.add('remove_bookmark', (get) =>
  get(isActivePageSaved)
    ? { title: menuTexts().removeBookmark, icon: BookmarkCheck, onSelected: toggleActivePageBookmark }
    : undefined,
)
mainMenu.add('bookmarks', () => ({
  title: menuTexts().bookmarks,
  icon: Bookmark,
  onSelected: () => openBookmarksPage(),
}))
