import { pageHttp } from '../../../protocol/page_http.ts'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import { isPdfType } from '../../browser/reader/pdf/arriving_pdfs.ts'
import { callHost } from '../../platform/host_channels.ts'
import { within } from '../../platform/time_limit.ts'
import {
  configureUserScriptRuntime,
  detachUserScriptRuntime,
  pageScriptEvents,
} from '../../userscripts/runtime/configure_page.ts'
import { installedSnapshot } from '../../userscripts/runtime/injection_snapshot.ts'
import type { PageFile } from '../../webview/page_files.ts'
import { openWebView, type VexlanWebViewController } from '../../webview/page_view.ts'
import { resolvedWebViewSettings } from '../../webview/settings/web_view_settings.ts'
import type { WebViewEvents } from '../../webview/web_view_events.ts'

/** On a slow line it takes long until a server has been reached at all. */
const arrivalLimitMs = 30_000
/** What is there by then is read: some pages never end loading. */
const loadLimitMs = 15_000
/** Longer, and the engine would go on as if nobody had asked. */
const checkLimitMs = 5000

interface UnseenReader<T> {
  page(page: VexlanWebViewController): Promise<T>
  /** The address may lead to one instead. */
  file?(request: DownloadStartRequest, file: PageFile): Promise<T>
}

/**
 * Reads a page that nobody sees: it has no place, no cookies, no history, and closes with the answer. Neither it nor
 * what it leads to may lie on this machine or its network.
 */
export async function readUnseenPage<T>(url: string, signal: AbortSignal, read: UnseenReader<T>): Promise<T> {
  const arrived = Promise.withResolvers<void>()
  const loaded = Promise.withResolvers<void>()
  const failed = Promise.withResolvers<never>()
  failed.promise.catch(() => {})
  const refuse = (why: string) => failed.reject(new Error(why))
  const found = Promise.withResolvers<T>()
  found.promise.catch(() => {})
  let isFile = false
  const events: Partial<WebViewEvents> = {
    onLoadStart: pageScriptEvents.onLoadStart,
    onPageCommitVisible: (_, address) => {
      if (address && address !== 'about:blank') arrived.resolve()
    },
    onLoadStop: (page, address) => {
      pageScriptEvents.onLoadStop(page)
      if (address && address !== 'about:blank') loaded.resolve()
    },
    onReceivedError: (_, request, error) => {
      if (request.isForMainFrame && !isFile) refuse(`the page did not load: ${error.description}`)
    },
    onNavigationResponse: (_, { isForMainFrame, response }) =>
      isForMainFrame && isPdfType(response?.mimeType) ? 'DOWNLOAD' : 'ALLOW',
    onDownloadStartRequest: (_, request, file) => {
      isFile = read.file !== undefined
      read.file?.(request, file).then(found.resolve, found.reject)
      if (!read.file) refuse('this address leads to a file, not to a page')
      return read.file && { handled: true }
    },
    onRenderProcessGone: () => refuse('the page has ended'),
    shouldOverrideUrlLoading: async (_, { request, isForMainFrame }) => {
      if (await mayLoad(request.url)) return 'ALLOW'
      if (isForMainFrame) refuse('this address leads to this machine or its network, or to no page')
      return 'CANCEL'
    },
  }
  const page = openWebView({
    ...events,
    isUnseen: true,
    firstUrl: url,
    initialSettings: { ...resolvedWebViewSettings(), incognito: true },
    initialUserScripts: installedSnapshot().scripts,
  })
  const cancel = () => refuse('cancelled')
  signal.addEventListener('abort', cancel)
  try {
    signal.throwIfAborted()
    page.activity.setAudioPlaybackAllowed(false)
    configureUserScriptRuntime(page)
    page.activity.runUnseen().catch(page.ignoreIfClosed)
    page.loadUrl({ url }).catch(page.ignoreIfClosed)
    const reading = within(arrivalLimitMs, Promise.race([arrived.promise, loaded.promise]))
      .then(
        () => within(loadLimitMs, loaded.promise).catch(() => {}),
        () => {
          if (!isFile) throw new Error('the site does not answer')
        },
      )
      .then(() => (isFile ? found.promise : read.page(page)))
    return await Promise.race([failed.promise, found.promise, reading])
  } finally {
    signal.removeEventListener('abort', cancel)
    detachUserScriptRuntime(page)
    page.close()
  }
}

async function mayLoad(url: string | undefined): Promise<boolean> {
  if (!url || !/^https?:/i.test(url)) return url === 'about:blank' || url === 'about:srcdoc'
  const isLocal = await within(checkLimitMs, callHost(pageHttp.isLocal, url)).catch(() => true)
  return !isLocal
}
