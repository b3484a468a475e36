import type { CDPSession, Protocol } from 'puppeteer-core'
import type { LiveView } from '../views/live_view.ts'
import type { ExtensionRuntime } from './extension_runtime.ts'
import { isOpened } from './files_for_pages.ts'

type Paused = Protocol.Fetch.RequestPausedEvent

/**
 * A tab is led to a page of an extension, by a web page or by a rule in place of a site. The window shows it, as if the
 * extension had opened it: there it has its own address, which holds over restarts. False for every other request.
 */
export async function showPageInTab(
  engine: CDPSession,
  paused: Paused,
  view: LiveView | undefined,
  runtime: ExtensionRuntime,
): Promise<boolean> {
  const { requestId, resourceType, frameId, request, redirectedRequestId } = paused
  if (!view?.contentScripts || resourceType !== 'Document' || frameId !== view.targetId) return false
  const url = new URL(request.url + (request.urlFragment ?? ''))
  const extension = await runtime.files.extensionAt(url)
  if (!extension || (view.contentScripts.isPrivate && !extension.isAllowedInPrivate)) return false
  const pages = pagesThatAsk(view, paused)
  if (pages && !pages.some((page) => isOpened(extension, url, URL.parse(page)))) return false
  if (redirectedRequestId !== undefined || (await view.departures.mayLeave(frameId))) {
    const address = `chrome-extension://${extension.id}${url.pathname}${url.search}${url.hash}`
    await runtime.askWindow({ extension, url: address }, 'host.showPage', [view.id])
  }
  await engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  return true
}

/** None when the browser does, be it for the extension. A page may also ask for what a rule replaces. */
function pagesThatAsk(view: LiveView, { frameId, redirectedRequestId }: Paused): string[] | undefined {
  const { document, reason, aim = '' } = view.frames.get(frameId) ?? {}
  const hasPage = /^https?:/.test(document?.url ?? '')
  const before = hasPage ? document?.url : view.openerAddress
  const isByPage = reason !== undefined || redirectedRequestId !== undefined || (!hasPage && before)
  return isByPage ? [before ?? '', aim] : undefined
}
