/**
 * What tabs looked like when they were last seen. The core has the pictures; the window only knows which is the latest, and
 * reads one when somebody is about to see it.
 */
import {
  getThumbnailMetadata,
  offerThumbnail,
  persistHandedThumbnail,
} from '../../../../protocol/workspace/record_operations.ts'
import { runWorkspaceAction } from '../../../core_bridge/workspace/workspace_action.ts'
import { requireNonBlank } from '../../../platform/misuse.ts'
import { onImageCacheCleared } from '../../../settings/storage/storage_repository.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'
import { type BrowserTabState, effectiveUrl } from '../../tabs/tab_state.ts'

onImageCacheCleared(() => {
  for (const tab of allOpenTabs()) tab.update({ picture: undefined })
})

/** Takes a picture of a page that is about to be hidden: it stands for the tab until the page is seen again. */
export async function keepTabPicture(tab: BrowserTabRuntime, view: VexlanWebViewController): Promise<void> {
  const before = tab.state
  if (!isWorthAPicture(before, view)) return
  const id = crypto.randomUUID()
  const isTaken = await view.handPictureToCore(id)
  if (!isTaken || tab.lifetime.aborted || !showsSame(tab.state, before)) return
  const stored = await runWorkspaceAction('thumbnail.persist', persistHandedThumbnail, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
    name: id,
    devicePixelRatio,
  }))
  if (stored.outcome !== 'success' || tab.state.picture !== before.picture) return
  const picture = { id, isPartial: before.isLoading }
  tab.update({ picture, tab: { ...tab.state.tab, persistentThumbnailMeta: stored.value } })
}

/** A picture of a page that still stands in its tab's card, so that the page can go from there. */
export async function takeCardPicture(tab: BrowserTabRuntime, view: VexlanWebViewController): Promise<void> {
  const before = tab.state
  if (!isWorthAPicture(before, view)) return
  const address = await view.takePicture()
  if (address === undefined || tab.lifetime.aborted || !showsSame(tab.state, before)) return
  tab.update({ picture: { id: crypto.randomUUID(), address } })
}

/** Where the latest picture can be read, once. None when the tab has never been seen, or its pictures were cleared. */
export async function findTabPicture(tab: BrowserTabRuntime): Promise<string | undefined> {
  const { picture } = tab.state
  if (!picture || picture.address) return picture?.address
  const stored = await runWorkspaceAction('thumbnail.get', offerThumbnail, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
  }))
  return stored.outcome === 'success' ? stored.value : undefined
}

/** Half a page, or one that has nothing to see yet, is worse than the picture from before. */
function isWorthAPicture(state: BrowserTabState, view: VexlanWebViewController): boolean {
  const isWhole = !state.isLoading && state.isPainted
  const hasWhole = state.picture !== undefined && !state.picture.isPartial
  return (isWhole || !hasWhole) && state.error === undefined && view.getUrl() !== undefined
}

function showsSame(one: BrowserTabState, other: BrowserTabState): boolean {
  return effectiveUrl(one) === effectiveUrl(other) && one.picture === other.picture
}

/** For a picture that somebody else has given to the core. */
export async function refreshTabPicture(tab: BrowserTabRuntime): Promise<void> {
  const before = tab.state.picture
  const stored = await runWorkspaceAction('thumbnail.getMetadata', getThumbnailMetadata, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
  }))
  if (stored.outcome !== 'success' || !stored.value || tab.state.picture !== before) return
  const known = tab.state.tab.persistentThumbnailMeta
  if (stored.value.updatedAtMs === known?.updatedAtMs) return
  const picture = stored.value.persistAllowed ? { id: `stored ${stored.value.updatedAtMs}` } : undefined
  tab.update({ picture, tab: { ...tab.state.tab, persistentThumbnailMeta: stored.value } })
}
