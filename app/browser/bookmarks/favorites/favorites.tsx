/** The bookmarks on the start page. */
import { Star } from 'lucide-react'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { startPageSectionEntries } from '../../start_page/start_page_door.ts'
import { FavoritesSection } from './FavoritesSection.tsx'

startPageSectionEntries.add('favorites', {
  title: () => currentTranslations().browser.bookmarkHome.favorites,
  icon: Star,
  Section: FavoritesSection,
})
