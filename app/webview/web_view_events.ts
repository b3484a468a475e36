import type { WebResourceError, WebResourceRequest } from '../../protocol/web_view/web_view.ts'
import type { VexlanWebViewController } from './page_view.ts'

/** What a page does and asks. Each callback is given the view that raised it. */
export interface WebViewEvents {
  onWebViewCreated(view: VexlanWebViewController): void
  onLoadStart(view: VexlanWebViewController, url?: string): void
  onPageCommitVisible(view: VexlanWebViewController, url?: string): void
  onLoadStop(view: VexlanWebViewController, url?: string): void
  /** From 0 to 100. */
  onProgressChanged(view: VexlanWebViewController, progress: number): void
  onReceivedError(view: VexlanWebViewController, request: WebResourceRequest, error: WebResourceError): void
  onTitleChanged(view: VexlanWebViewController, title?: string): void
  /** `lastHistoryUpdate` of the view already holds the new list. */
  onUpdateVisitedHistory(view: VexlanWebViewController, url?: string, isReload?: boolean): void
}
