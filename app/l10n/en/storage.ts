import type { Texts } from '../zh.ts'

export const storage: Texts['storage'] = {
  title: 'Storage',
  local: 'On this device',
  description: 'See how much space local data uses and clear the cache.',
  databases: 'App data and sync records',
  favicons: 'Website icon cache',
  screenshots: 'Tab screenshots',
  webData: 'Website and browser data',
  temporary: 'Temporary files',
  logs: 'Logs',
  other: 'Other files',
  clearImages: 'Clear cache',
  clearing: 'Clearing…',
  cacheNote:
    'Clear website icons, tab screenshots and webpage caches. Chat images, downloads and website sign-ins are kept.',
  refresh: 'Refresh',
  retry: 'Retry',
  empty: 'No stored content',
  syncContent: 'Cloud storage',
  syncNote:
    'Category sizes are estimated from the latest sync; the total is the compressed cloud storage usage.',
  syncPending: 'Complete a sync to see the content breakdown.',
  threads: 'Conversations',
  images: 'Chat images',
  history: 'Browsing history',
  bookmarks: 'Bookmarks',
  tabs: 'Tabs and windows',
  settings: 'Settings and other content',
}
