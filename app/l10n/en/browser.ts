import type { Texts } from '../zh.ts'
import { account } from './browser/account.ts'
import { adaptationWorkbench } from './browser/adaptation_workbench.ts'
import { auth } from './browser/auth.ts'
import { bookmarkHome } from './browser/bookmark_home.ts'
import { bookmarks } from './browser/bookmarks.ts'
import { cloudSync } from './browser/cloud_sync.ts'
import { desktopChrome } from './browser/desktop_chrome.ts'
import { downloadManager } from './browser/download_manager.ts'
import { extensions } from './browser/extensions.ts'
import { history } from './browser/history.ts'
import { loadError } from './browser/load_error.ts'
import { menu } from './browser/menu.ts'
import { omnibox } from './browser/omnibox.ts'
import { pageMenu } from './browser/page_menu.ts'
import { plugins } from './browser/plugins.ts'
import { reader } from './browser/reader.ts'
import { syncPin } from './browser/sync_pin.ts'
import { tabOverview } from './browser/tab_overview.ts'
import { translation } from './browser/translation.ts'
import { userScripts } from './browser/user_scripts.ts'
import { vocabulary } from './browser/vocabulary.ts'
import { webViewBridge } from './browser/web_view_bridge.ts'
import { workspace } from './browser/workspace.ts'

export const browser: Texts['browser'] = {
  sleepingTab: 'Tab is sleeping. Select to restore.',
  frozenTab: 'Tab is frozen. Background activity is paused.',
  addressBar: {
    emptyLabel: 'Search or enter URL',
    share: 'Share',
    copy: 'Copy',
    pasteAndGo: 'Paste & Go',
  },
  navigationControls: {
    back: 'Back',
    forward: 'Forward',
    dismissKeyboard: 'Hide keyboard',
    reload: 'Reload',
    stopLoading: 'Stop loading',
    home: 'Home',
  },
  desktopChrome,
  homeTitle: 'Home',
  quickQa: {
    title: 'Quick Q&A',
    buttonLabel: 'Vexlan AI',
  },
  omnibox,
  workspace,
  menu,
  tabOverview,
  pageMenu,
  reader,
  customTabs: {
    close: 'Close',
    more: 'More',
    openBrowser: 'Open in Vexlan',
  },
  pdfViewer: {
    showSidebar: 'Show sidebar',
    hideSidebar: 'Hide sidebar',
    outline: 'Outline',
    pages: 'Pages',
    outlineLoadFailed: 'Could not load the outline.',
  },
  webViewBridge,
  translation,
  vocabulary,
  adaptationWorkbench,
  pageFind: {
    placeholder: 'Find',
    unsupported: 'Unsupported',
    finding: 'Finding',
    notFound: 'Not Found',
  },
  loadError,
  bookmarks,
  bookmarkHome,
  history,
  downloadManager,
  plugins,
  extensions,
  userScripts,
  account,
  auth,
  cloudSync,
  syncPin,
}
