import type { Texts } from '../../zh.ts'

export const menu: Texts['browser']['menu'] = {
  share: 'Share',
  addBookmark: 'Add Bookmark',
  removeBookmark: 'Remove Bookmark',
  downloads: 'Downloads',
  extensions: 'Extensions',
  newTab: 'New Tab',
  account: 'Account',
  settings: 'Settings',
  bookmarks: 'Bookmarks',
  allTabs: 'All Tabs',
}
