/** The bookmarks on the start page and below every address field. */
import { Star } from 'lucide-react'
import { nativeCoreService } from '../../../core_bridge/runtime/native_core_service.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { beforeTyping } from '../../omnibox/omnibox_door.ts'
import { startPageSectionEntries } from '../../start_page/start_page_door.ts'
import { loadTopBookmarks } from '../bookmarks.ts'
import { FavoritesSection } from './FavoritesSection.tsx'
import { OmniboxFavoritesPanel } from './OmniboxFavoritesPanel.tsx'

startPageSectionEntries.add('favorites', {
  title: () => currentTranslations().browser.bookmarkHome.favorites,
  icon: Star,
  Section: FavoritesSection,
})

// Later they would push down what lies below them.
nativeCoreService.onStarted(() => void loadTopBookmarks())

beforeTyping.add('favorites', OmniboxFavoritesPanel)
