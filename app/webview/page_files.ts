import type { SavedFile } from '../../protocol/page_files.ts'
import { pageViewCommands } from '../../protocol/page_views.ts'
import type { DownloadStartRequest } from '../../protocol/web_view/web_view.ts'
import { callHost } from '../platform/host_channels.ts'
import type { VexlanWebViewController } from './page_view.ts'
import type { WebViewEvents } from './web_view_events.ts'

/** A file that a page gives. Its server waits until somebody takes it, or everybody has declined. */
export interface PageFile {
  /** The page wants this without a person having touched it. */
  readonly isUnasked: boolean
  /** Lets the engine save it, with the request that the page has made. Nothing comes back when it doesn't arrive. */
  take(): Promise<SavedFile | undefined>
  /** Takes it for the window itself, and resolves with its path once it is whole. It goes when the browser ends. */
  takeWhole(): Promise<string | undefined>
}

interface EnginePermission {
  allow(): void
  deny(): void
}

/** Whatever nobody takes is dropped. Answers whether the file was taken. */
export async function offerFile(
  view: VexlanWebViewController,
  events: Partial<WebViewEvents>,
  url: string,
  permission: EnginePermission,
): Promise<boolean> {
  const viewId = view.id
  if (view.getSettings().useOnDownloadStart !== true || !events.onDownloadStartRequest) {
    permission.deny()
    return false
  }
  const { request, canWait, isWanted } = await callHost(pageViewCommands.describeFile, { viewId, url })
  let taking: Promise<SavedFile | undefined> | undefined
  const take = () => {
    taking ??= callHost(pageViewCommands.takeFile, { viewId, url })
    permission.allow()
    return taking
  }
  let offered: DownloadStartRequest = request
  if (!canWait) {
    if (!isWanted) {
      permission.deny()
      return false
    }
    const saved = await take()
    if (!saved) return false
    offered = {
      ...request,
      suggestedFilename: request.suggestedFilename || saved.name,
      contentLength: saved.totalBytes,
    }
  }
  let isTaken = false
  const file: PageFile = {
    isUnasked: !isWanted,
    take() {
      isTaken = true
      return taking ?? take()
    },
    async takeWhole() {
      const saved = await this.take()
      const isWhole = saved && (await callHost(pageViewCommands.keepFile, saved.file))
      return isWhole ? saved.file : undefined
    },
  }
  await events.onDownloadStartRequest(view, offered, file)
  const saved = await taking
  if (isTaken) return true
  if (saved) await callHost(pageViewCommands.dropFile, saved.file)
  else permission.deny()
  return false
}
