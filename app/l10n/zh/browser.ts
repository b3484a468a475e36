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

export const browser = {
  sleepingTab: '标签页已休眠，选择后恢复',
  frozenTab: '标签页已冻结，后台活动已暂停',
  addressBar: {
    emptyLabel: '搜索或输入网址',
    share: '共享',
    copy: '拷贝',
    pasteAndGo: '粘贴并前往',
  },
  navigationControls: {
    back: '后退',
    forward: '前进',
    dismissKeyboard: '收起键盘',
    reload: '刷新',
    stopLoading: '停止加载',
    home: '首页',
  },
  desktopChrome,
  homeTitle: '首页',
  quickQa: {
    title: '快问快答',
    buttonLabel: 'Vexlan AI',
  },
  omnibox,
  workspace,
  menu,
  tabOverview,
  pageMenu,
  reader,
  customTabs: {
    close: '关闭',
    more: '更多',
    openBrowser: '在 Vexlan 中打开',
  },
  pdfViewer: {
    showSidebar: '显示侧栏',
    hideSidebar: '隐藏侧栏',
    outline: '目录',
    pages: '页面',
    outlineLoadFailed: '目录加载失败',
  },
  webViewBridge,
  translation,
  vocabulary,
  adaptationWorkbench,
  pageFind: {
    placeholder: '查找',
    unsupported: '不支持',
    finding: '查找中',
    notFound: '未找到',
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
