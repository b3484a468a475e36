import { getThumbnail } from '../../../../protocol/workspace/operations.ts'
import { persistThumbnail } from '../../../../protocol/workspace/record_operations.ts'
import { runWorkspaceAction } from '../../../core_bridge/workspace/workspace_action.ts'
import { requireNonBlank } from '../../../platform/misuse.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { type BrowserTabState, effectiveUrl } from '../../tabs/tab_state.ts'

/** Takes a picture of a page that is about to be hidden: it stands for the tab until the page is seen again. */
export async function takeTabPicture(tab: BrowserTabRuntime, view: VexlanWebViewController): Promise<void> {
  const before = tab.state
  // Half a page is worse than the picture from before.
  const isHalf = before.isLoading && before.picture !== undefined
  if (isHalf || before.error !== undefined || !view.getUrl()) return
  const picture = await view.takeScreenshot()
  if (!picture || tab.lifetime.aborted || !showsSame(tab.state, before)) return
  tab.update({ picture })
  const stored = await runWorkspaceAction('thumbnail.persist', persistThumbnail, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
    image: picture,
    persistAllowed: true,
  }))
  if (stored.outcome === 'success' && tab.state.picture === picture) {
    tab.update({ tab: { ...tab.state.tab, persistentThumbnailMeta: stored.value } })
  }
}

/** Shows the picture that an earlier run has stored, unless the tab has moved on while it was read. */
export async function loadTabPicture(tab: BrowserTabRuntime): Promise<void> {
  const before = tab.state
  if (before.picture || !before.tab.persistentThumbnailMeta?.persistAllowed) return
  const stored = await runWorkspaceAction('thumbnail.get', getThumbnail, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
  }))
  if (stored.outcome === 'success' && !tab.lifetime.aborted && showsSame(tab.state, before)) {
    tab.update({ picture: stored.value })
  }
}

function showsSame(one: BrowserTabState, other: BrowserTabState): boolean {
  return effectiveUrl(one) === effectiveUrl(other) && one.picture === other.picture
}
