import { counted, plural } from '../../en/plural.ts'
import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const bookmarkHome: Texts['browser']['bookmarkHome'] = {
  startPage: 'Start Page',
  customizeStartPage: 'Customize Start Page',
  editStartPage: 'Edit',
  startPageDescription: 'Choose a background and arrange the sections that appear when opening new tabs.',
  backgroundImage: 'Background Image',
  chooseImage: 'Choose Image',
  reorderSections: 'Drag to reorder',
  wallpapers: ['Dawn', 'Ocean', 'Forest', 'Rose', 'Dusk', 'Sand', 'Lagoon', 'Peach', 'Clay'],
  favorites: 'Favorites',
  deviceTabs: 'Cloud Tabs',
  searchDeviceTabs: 'Search devices, titles or URLs',
  emptyDeviceTabsSearch: 'No matching cloud tabs.',
  showAllDeviceTabs: ({ count }: { count: Argument }) => `Show All (${count})`,
  deviceTabsUpdatedAt: ({ count, time }: { count: number; time: Argument }) =>
    plural(count, { one: `${count} tab · ${time}`, other: `${count} tabs · ${time}` }),
  deviceTime: {
    justNow: 'Just now',
    minutesAgo: ({ minutes }: { minutes: Argument }) => `${minutes} min ago`,
    hoursAgo: ({ hours }: { hours: Argument }) => `${hours} hr ago`,
    morning: 'This morning',
    afternoon: 'This afternoon',
    lastWeek: 'Last week',
    earlier: 'Earlier',
  },
  emptyDeviceTabs: 'No open tabs from other devices.',
  tabFromDevice: ({ deviceName }: { deviceName: Argument }) => `on ${deviceName}`,
  deviceTabsLoadFailed: ({ error }: { error: Argument }) => `Could not load cloud tabs: ${error}`,
  deviceTabsUnavailable: "Couldn't load tabs from your other devices.",
  retryDeviceTabs: 'Try Again',
  showMore: 'Show More',
  favoritesLoadFailed: 'Failed to load favorites. Please try again later.',
  emptyFavorites: 'No favorites yet. Add your favorite websites for quick access.',
  learningList: 'Learning List',
  showAll: 'Show All',
  collapse: 'Collapse',
  emptyNotebooks: 'Create a notebook to start learning.',
  refreshingLearningList: 'Updating learning list...',
  refreshLearningListFailed: ({ error }: { error: Argument }) => `Could not update learning list: ${error}`,
  loadLearningListFailed: ({ error }: { error: Argument }) => `Could not load learning list: ${error}`,
  privacyReport: 'Privacy Report',
  privacyBlockedTrackers: ({ count, days }: { count: Argument; days: Argument }) =>
    `Vexlan blocked ${counted(count, 'tracker')} in the past ${counted(days, 'day')}`,
  privacyUnavailable: 'Blocking statistics are unavailable',
  privacyLoading: 'Loading privacy report…',
  sourceCount: ({ count }: { count: Argument }) => counted(count, 'source'),
  notebookStatus: {
    collecting: ({ sourceCount }: { sourceCount: Argument }) => `Processing ${sourceCount}...`,
    roadmapFailed: ({ sourceCount }: { sourceCount: Argument }) =>
      `Roadmap generation failed (${sourceCount})`,
    ready: ({
      completed,
      total,
      sourceCount,
    }: {
      completed: Argument
      sourceCount: Argument
      total: Argument
    }) => `${completed}/${total} units completed (${sourceCount})`,
    archived: ({ sourceCount }: { sourceCount: Argument }) => `Archived (${sourceCount})`,
    deleted: ({ sourceCount }: { sourceCount: Argument }) => `Deleted (${sourceCount})`,
  },
}
