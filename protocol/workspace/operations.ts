import { BrowserError } from '../errors.ts'
import {
  bool,
  bytes,
  type Fields,
  Handle,
  handle,
  int64,
  list,
  newHandle,
  operation,
  optional,
  text,
  uint32,
} from '../wire/wire.ts'
import { BrowserWebViewStateSnapshot } from './tabs.ts'

const workspace = handle('BrowserWorkspace')
const window = handle('BrowserWindow')
const tab = handle('BrowserTab')
const fails = BrowserError

/** An id is its row's number, and so is the handle's pointer: nobody has to ask the core for a handle. */
export const tabHandle = (tabId: string) => new Handle('BrowserTab', BigInt(tabId))
export const windowHandle = (windowId: string) => new Handle('BrowserWindow', BigInt(windowId))

export const createBrowserWorkspace = operation(301, 'browserWorkspace.new', {
  gives: newHandle('BrowserWorkspace'),
})
export const getWorkspaceGraph = operation(300, 'getWorkspaceGraph', {
  takes: { workspace },
  gives: newHandle('BrowserWorkspaceGraph'),
  fails,
})

const givesWindow = { gives: newHandle('BrowserWindow'), fails }
export const loadBrowserWindow = operation(283, 'browserWindow.load', {
  takes: { windowId: text },
  ...givesWindow,
})
export const getAllWindows = operation(302, 'getAllWindows', {
  takes: { workspace },
  gives: list(newHandle('BrowserWindow')),
  fails,
})
const namedWindow = { workspace, name: optional(text) }
/** The new window comes to the front. */
export const createWindow = operation(297, 'createWindow', { takes: namedWindow, ...givesWindow })
export const createUnselectedWindow = operation(296, 'createUnselectedWindow', {
  takes: namedWindow,
  ...givesWindow,
})
export const getOrCreatePrivateWindow = operation(299, 'getOrCreatePrivateWindow', {
  takes: { workspace },
  ...givesWindow,
})
export const renameWindow = operation(285, 'renameWindow', { takes: { window, name: text }, fails })
export const closeWindow = operation(278, 'closeWindow', { takes: { window }, fails })
export const closeAllWindowTabs = operation(279, 'closeAllWindowTabs', { takes: { window }, fails })
export const focusWindow = operation(281, 'focusWindow', { takes: { window }, fails })

export const loadBrowserTab = operation(242, 'browserTab.load', {
  takes: { tabId: text },
  gives: newHandle('BrowserTab'),
  fails,
})
export const createTab = operation(280, 'createTab', {
  takes: { window, url: optional(text), openerTabId: optional(text), position: optional(uint32) },
  gives: text,
  fails,
})
export const adoptTab = operation(277, 'adoptTab', {
  takes: { window, tabId: text, sourceReference: text },
  gives: text,
  fails,
})
export const focusTab = operation(239, 'focusTab', { takes: { tab }, fails })
export const closeTab = operation(235, 'closeTab', { takes: { tab }, fails })
export const moveTab = operation(245, 'moveTab', { takes: { tab, targetWindowId: text }, fails })
/** Without a window each tab stays in its own; without an index they go to the end. */
export const moveTabs = operation(244, 'moveTabs', {
  takes: { tabIds: list(text), targetWindowId: optional(text), targetIndex: optional(uint32) },
  fails,
})

export const commitTabNavigation = operation(236, 'commitTabNavigation', {
  takes: { tab, url: text },
  gives: newHandle('BrowserNavigationCommitResult'),
  fails,
})
export const updateTabNavigationTitle = operation(253, 'updateTabNavigationTitle', {
  takes: { tab, title: text, navigationIndex: int64 },
  fails,
})
export const updateTabNavigationUrl = operation(254, 'updateTabNavigationUrl', {
  takes: { tab, url: text, navigationIndex: int64 },
  fails,
})
export const persistTabHistoryPosition = operation(243, 'persistTabHistoryPosition', {
  takes: { tab, navigationIndex: int64 },
  fails,
})

export const persistThumbnail = operation(247, 'persistThumbnail', {
  takes: { tabId: text, image: bytes, persistAllowed: bool },
  gives: optional(newHandle('PersistentThumbnailMeta')),
  fails,
})
export const getThumbnail = operation(251, 'getThumbnail', {
  takes: { tabId: text },
  gives: optional(bytes),
  fails,
})
export const getThumbnailMetadata = operation(252, 'getThumbnailMetadata', {
  takes: { tabId: text },
  gives: optional(newHandle('PersistentThumbnailMeta')),
  fails,
})

export const persistTabWebViewState = operation(248, 'persistTabWebViewState', {
  takes: {
    tab,
    platform: text,
    schemaVersion: int64,
    stateKind: text,
    stateEncoding: text,
    stateBytes: bytes,
    sourceUrl: optional(text),
    persistAllowed: bool,
    captureOsVersion: optional(text),
  } satisfies Fields,
  fails,
})
export const getTabWebViewState = operation(255, 'getTabWebViewState', {
  takes: { tab },
  gives: optional(BrowserWebViewStateSnapshot),
  fails,
})
export const clearTabWebViewState = operation(234, 'clearTabWebViewState', { takes: { tab }, fails })
