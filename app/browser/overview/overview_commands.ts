/** What a person asks for in the overview. What does not work is said in a dialog. */
import { Check } from 'lucide-react'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { openTab } from '../scene/scene.ts'
import { resolveInternalPage } from '../tabs/internal_pages.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { shownUrl } from '../tabs/tab_state.ts'
import {
  browserWindowProvider,
  closeAllTabs,
  closeOtherTabs,
  closeWholeWindow,
  createTabGroup,
  sayFailure,
  windowOfTab,
  workspaceGraphProvider,
} from '../workspace/workspace.ts'
import { closeTabFromOverview, closeWithCards, leaveCard } from './closing_tabs.ts'
import { bringToFront, windowPager } from './overview_windows.ts'
import { chosenWindowId } from './window_pager/window_pager.ts'

/** The card leaves first, wherever it is, unless its page is to be kept. */
export function closeCard(tabId: string): Promise<boolean> {
  return sayFailure(closeTabFromOverview(tabId, () => leaveCard(tabId)))
}

/** A finger has thrown the card out of the window. */
export function closeThrownCard(tabId: string): Promise<boolean> {
  return sayFailure(closeTabFromOverview(tabId))
}

/** Its row stands right below the one that closes a single tab. */
export async function closeOthersFromScreen(tabId: string): Promise<boolean> {
  const count = (windowOfTab(store.get(workspaceGraphProvider), tabId)?.tabIds.length ?? 0) - 1
  const title = pair(
    `关闭其他 ${count} 个标签页？`,
    count === 1 ? 'Close the other tab?' : `Close ${count} other tabs?`,
  )
  const isMeant = await mayCloseMany(title, 'tab-close-others')
  return isMeant && sayFailure(closeWithCards((leave) => closeOtherTabs(tabId, leave)))
}

/** Its row stands among those that only copy or save. */
export async function closeAllFromScreen(windowId: string): Promise<boolean> {
  const count = store.get(browserWindowProvider(windowId))?.tabIds.length ?? 0
  const title = pair(`关闭全部 ${count} 个标签页？`, `Close all ${count} tabs?`)
  const isMeant = count < 2 || (await mayCloseMany(title, 'tab-close-all'))
  return isMeant && sayFailure(closeWithCards((leave) => closeAllTabs(windowId, leave)))
}

/** With its name, if it has one. */
export async function closeWindowFromScreen(windowId: string): Promise<boolean> {
  const count = store.get(browserWindowProvider(windowId))?.tabIds.length ?? 0
  const title = pair(`关闭此窗口和其中的 ${count} 个标签页？`, `Close this window and its ${count} tabs?`)
  const isMeant = count < 2 || (await mayCloseMany(title, 'window-close'))
  return isMeant && sayFailure(closeWholeWindow(windowId))
}

/** Closed tabs don't come back. */
function mayCloseMany(title: string, testId: string): Promise<boolean> {
  return showGlassConfirmDialog(() => ({
    title,
    cancel: { label: currentTranslations().dialog.cancel, testId: `${testId}-cancel` },
    confirm: { label: currentTranslations().app.close, isDestructive: true, testId: `${testId}-confirm` },
  }))
}

/** Of web pages, each once, in the order of the tabs: nobody else can open one of our own. */
export function linksOf(tabIds: readonly string[]): readonly string[] {
  const urls = tabIds.flatMap((tabId) => findTab(tabId) ?? []).map(({ state }) => shownUrl(state))
  return [...new Set(urls.filter((url) => resolveInternalPage(url) === 'webView'))]
}

/** One on each line. */
export async function copyLinks(links: readonly string[]): Promise<void> {
  await navigator.clipboard.writeText(links.join('\n'))
  showBrowserToast(Check, currentTranslations().browser.bookmarks.copied)
}

/** Back to the tab that was last in front in the window in view. */
export function openWindowInView(): void {
  const window = store.get(browserWindowProvider(chosenWindowId(windowPager.state) ?? ''))
  const tabId = window?.tabIds.find((id) => id === window.activeTabId) ?? window?.tabIds[0]
  if (tabId !== undefined) void openTab(tabId)
}

/** The name stays for another try when there is no window for it. */
export function createTabGroupFromOverview(name: string): Promise<void> {
  return windowPager.makeWindow(async () => {
    const windowId = await createTabGroup(name, { focus: false })
    if (windowId !== undefined) bringToFront(windowId)
    return windowId
  })
}
