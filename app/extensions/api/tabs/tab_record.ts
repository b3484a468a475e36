import type { ExtensionCaller } from '../../../../protocol/extension_runtime.ts'
import { PatternError, readMatchPattern } from '../../../../protocol/match_patterns.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import {
  type BrowserTabState,
  displayText,
  isAsleep,
  isHomeContent,
  mutedByPerson,
  pageOf,
  shownUrl,
} from '../../../browser/tabs/tab_state.ts'
import { windowOfTab, workspaceGraphProvider } from '../../../browser/workspace/workspace.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { activeTabFor } from './active_tab.ts'
import { hasEntered } from './entered_tabs.ts'
import { tabNumbers, windowNumbers } from './numbers.ts'

/** A tab as extensions see it. */
export interface TabRecord {
  readonly id: number
  readonly index: number
  readonly windowId: number
  readonly openerTabId?: number
  readonly active: boolean
  readonly highlighted: boolean
  readonly selected: boolean
  readonly pinned: boolean
  readonly incognito: boolean
  readonly discarded: boolean
  readonly autoDiscardable: boolean
  readonly audible: boolean
  readonly mutedInfo: MutedInfo
  readonly lastAccessed: number
  readonly frozen: boolean
  readonly groupId: -1
  readonly status: 'loading' | 'complete'
  readonly url?: string
  readonly title?: string
  readonly favIconUrl?: string
}

interface MutedInfo {
  readonly muted: boolean
  readonly reason?: 'extension' | typeof mutedByPerson
  readonly extensionId?: string
}

type Rights = Pick<ExtensionCaller, 'id' | 'permissions' | 'origins' | 'isAllowedInPrivate'>

/** None for a tab that has gone, or that the extension must know nothing of. */
export function tabFor(rights: Rights, tabId: string): TabRecord | undefined {
  const tab = findTab(tabId)
  const window = windowOfTab(store.get(workspaceGraphProvider), tabId)
  if (!tab || !window || !mayKnow(rights, tab)) return undefined
  const { state } = tab
  const url = isHomeContent(state) ? 'about:blank' : shownUrl(state)
  const isActive = activeTabFor(rights.id, window) === tabId
  const opener = state.openerTabId
  // Behind a page of our own, the one before may still be there.
  const icon = pageOf(state) === 'webView' ? state.faviconUrl : undefined
  return {
    id: tabNumbers.of(tabId),
    index: window.tabIds.indexOf(tabId),
    windowId: windowNumbers.of(window.id),
    // Panels also remember one of another window, perhaps a private one.
    ...(opener !== undefined && window.tabIds.includes(opener) && { openerTabId: tabNumbers.of(opener) }),
    active: isActive,
    highlighted: isActive,
    selected: isActive,
    pinned: state.pinned,
    incognito: tab.isPrivate,
    discarded: isAsleep(state),
    autoDiscardable: state.autoDiscardable,
    audible: state.isAudible === true,
    mutedInfo: mutedInfoOf(state),
    lastAccessed: state.tab.lastActiveAtMs,
    frozen: state.executionPhase === 'frozen',
    groupId: -1,
    status: state.isLoading ? 'loading' : 'complete',
    ...((mayReadAddress(rights, url) ||
      (rights.permissions.includes('activeTab') && hasEntered(rights.id, tabId, url))) && {
      url,
      title: displayText(state) || currentTranslations().browser.homeTitle,
      ...(icon !== undefined && { favIconUrl: icon }),
    }),
  }
}

function mutedInfoOf({ mutedBy }: BrowserTabState): MutedInfo {
  if (mutedBy === undefined) return { muted: false }
  if (mutedBy === mutedByPerson) return { muted: true, reason: mutedByPerson }
  return { muted: true, reason: 'extension', extensionId: mutedBy }
}

export function mayKnow({ isAllowedInPrivate }: Rights, tab: BrowserTabRuntime): boolean {
  return isAllowedInPrivate || !tab.isPrivate
}

function mayReadAddress({ id, permissions, origins }: Rights, address: string): boolean {
  return isOwnPage(id, address) || permissions.includes('tabs') || meetsAny(origins, address)
}

export function isOwnPage(id: string, address: string): boolean {
  return address.startsWith(`chrome-extension://${id}/`)
}

export function meetsAny(patterns: readonly string[], address: string): boolean {
  const url = URL.parse(address)
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return false
  return patterns.some((pattern) => {
    try {
      return readMatchPattern(pattern)(url)
    } catch (error) {
      if (error instanceof PatternError) return false
      throw error
    }
  })
}
