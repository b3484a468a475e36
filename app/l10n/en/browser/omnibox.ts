import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const omnibox: Texts['browser']['omnibox'] = {
  loading: 'Getting suggestions',
  loadFailed: 'Failed to load suggestions',
  startTyping: 'Start typing to see suggestions',
  empty: 'No matching suggestions',
  searchWithEngine: ({ engine }: { engine: Argument }) => `Search ${engine}`,
  suggestionsTitle: ({ engine }: { engine: Argument }) => `${engine} Suggestions`,
  searchSuggestions: 'Search Suggestions',
  localResults: 'Local Results',
  openedTab: 'Opened Tab',
  savedBookmark: 'Bookmark',
  visitedJustNow: 'Visited just now',
  visitedSecondsAgo: ({ count }: { count: Argument }) => `Visited ${count} seconds ago`,
  visitedMinutesAgo: ({ count }: { count: Argument }) => `Visited ${count} minutes ago`,
  visitedHoursAgo: ({ count }: { count: Argument }) => `Visited ${count} hours ago`,
  visitedDaysAgo: ({ count }: { count: Argument }) => `Visited ${count} days ago`,
  fillSuggestion: 'Fill suggestion',
  defaultSearchEngineMissing: 'Default search engine is not configured',
  source: {
    completion: 'Complete',
    search: 'Search',
    site: 'Site',
    history: 'History',
    bookmark: 'Bookmark',
    openTab: 'Tab',
  },
}
