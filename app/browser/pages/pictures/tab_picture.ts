/**
 * What tabs looked like when they were last seen. The core keeps the pictures; the window holds a file only until it is
 * stored, and again while somebody looks at it.
 */
import { getThumbnail } from '../../../../protocol/workspace/operations.ts'
import { persistThumbnail } from '../../../../protocol/workspace/record_operations.ts'
import { runWorkspaceAction } from '../../../core_bridge/workspace/workspace_action.ts'
import { requireNonBlank } from '../../../platform/misuse.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { type BrowserTabState, effectiveUrl } from '../../tabs/tab_state.ts'
import { parsePngChunks } from './png_chunks.ts'
import { embedSnapshotMetadata } from './snapshot_metadata.ts'

/** A page that is hidden right after its picture was taken needs no other one. */
const freshMs = 1000
const takenAtMs = new WeakMap<VexlanWebViewController, number>()

/** Takes a picture of a page that is about to be hidden: it stands for the tab until the page is seen again. */
export async function takeTabPicture(tab: BrowserTabRuntime, view: VexlanWebViewController): Promise<void> {
  if (performance.now() - (takenAtMs.get(view) ?? -freshMs) < freshMs) return
  const before = tab.state
  // Half a page, or one that has nothing to see yet, is worse than the picture from before.
  const isWorse = before.picture !== undefined && (before.isLoading || !before.isPainted)
  if (isWorse || before.error !== undefined || !view.getUrl()) return
  const taken = await view.takeScreenshot()
  if (!taken || tab.lifetime.aborted || !showsSame(tab.state, before)) return
  takenAtMs.set(view, performance.now())
  const id = crypto.randomUUID()
  const file = describePicture(taken, { id, tabId: tab.id })
  tab.update({ picture: { id, file } })
  const stored = await runWorkspaceAction('thumbnail.persist', persistThumbnail, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
    image: file,
    persistAllowed: true,
  }))
  if (stored.outcome !== 'success' || tab.state.picture?.id !== id) return
  tab.update({ picture: { id }, tab: { ...tab.state.tab, persistentThumbnailMeta: stored.value } })
}

/** The latest picture as a PNG file. None when the tab has never been seen, or its pictures were cleared. */
export async function readTabPicture(tab: BrowserTabRuntime): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const { picture } = tab.state
  if (!picture || picture.file) return picture?.file
  const stored = await runWorkspaceAction('thumbnail.get', getThumbnail, () => ({
    tabId: requireNonBlank(tab.id, 'tabId'),
  }))
  return stored.outcome === 'success' ? (stored.value as Uint8Array<ArrayBuffer> | undefined) : undefined
}

let pictureCount = 0

function describePicture(
  file: Uint8Array<ArrayBuffer>,
  { id, tabId }: { readonly id: string; readonly tabId: string },
): Uint8Array<ArrayBuffer> {
  const png = parsePngChunks(file)
  if (!png) return file
  const [width, height] = [png.width / devicePixelRatio, png.height / devicePixelRatio]
  const page = { left: 0, top: 0, width, height }
  return embedSnapshotMetadata(
    {
      frame: id,
      group: 0,
      source: { sourceId: ++pictureCount, sourceKey: tabId, sourceRevision: 0, sourceState: 0 },
      geometry: { epoch: 1, width, height, image: page, viewport: page, devicePixelRatio },
    },
    file,
  )
}

function showsSame(one: BrowserTabState, other: BrowserTabState): boolean {
  return effectiveUrl(one) === effectiveUrl(other) && one.picture === other.picture
}
