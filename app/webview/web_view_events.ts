import type { WantedMenu } from '../../protocol/page_reports.ts'
import type { HttpAuthRequest, HttpAuthResponse } from '../../protocol/page_views.ts'
import type {
  ConsoleMessage,
  CreateWindowAction,
  DownloadStartRequest,
  DownloadStartResponse,
  FaviconChangedRequest,
  GeolocationPermissionShowPromptResponse,
  JsAlertRequest,
  JsAlertResponse,
  JsConfirmRequest,
  JsConfirmResponse,
  JsPromptRequest,
  JsPromptResponse,
  NavigationAction,
  NavigationActionPolicy,
  NavigationResponse,
  NavigationResponsePolicy,
  PermissionRequest,
  PermissionResponse,
  RenderProcessGoneDetail,
  ServerTrustAuthResponse,
  ServerTrustChallenge,
  WebResourceError,
  WebResourceRequest,
  WebResourceResponse,
} from '../../protocol/web_view/web_view.ts'
import type { WindowManner } from './new_windows.ts'
import type { PageFile } from './page_files.ts'
import type { VexlanWebViewController } from './page_view.ts'

type Answer<T> = T | undefined | Promise<T | undefined>

/** What happens to a page. Each callback is given the view that raised it. */
export interface WebViewNews {
  onWebViewCreated(view: VexlanWebViewController): void
  /** Somebody wants to go elsewhere. `shouldOverrideUrlLoading` decides about it. */
  onNavigationRequest(view: VexlanWebViewController, action: NavigationAction): void
  /** The person wants another page in this one's place, or the same one anew. */
  onLeaving(view: VexlanWebViewController): void
  /** The page wants back to what was there before the view's first one. */
  onWentBack(view: VexlanWebViewController): void
  onLoadStart(view: VexlanWebViewController, url?: string): void
  onPageCommitVisible(view: VexlanWebViewController, url?: string): void
  onLoadStop(view: VexlanWebViewController, url?: string): void
  /** From 0 to 100. */
  onProgressChanged(view: VexlanWebViewController, progress: number): void
  onReceivedError(view: VexlanWebViewController, request: WebResourceRequest, error: WebResourceError): void
  onReceivedHttpError(
    view: VexlanWebViewController,
    request: WebResourceRequest,
    response: WebResourceResponse,
  ): void
  /** A part of the page covers the whole screen, or no longer does. */
  onEnterFullscreen(view: VexlanWebViewController): void
  onExitFullscreen(view: VexlanWebViewController): void
  /** The page's process has ended, and with it every page that it showed. */
  onRenderProcessGone(view: VexlanWebViewController, detail: RenderProcessGoneDetail): void
  onRenderProcessUnresponsive(view: VexlanWebViewController, url?: string): void
  onRenderProcessResponsive(view: VexlanWebViewController, url?: string): void
  onConsoleMessage(view: VexlanWebViewController, message: ConsoleMessage): void
  /** Where the page is scrolled to. */
  onScrollChanged(view: VexlanWebViewController, x: number, y: number): void
  /** The person pushes on where the page ends. */
  onOverScrolled(
    view: VexlanWebViewController,
    x: number,
    y: number,
    clampedX: boolean,
    clampedY: boolean,
  ): void
  /** A menu is wanted on a link, or on the page itself. */
  onCreateContextMenu(view: VexlanWebViewController, menu: WantedMenu): void
  /** The page closes its own window. */
  onCloseWindow(view: VexlanWebViewController): void
  /** What `findAll` and `findNext` of the view have found; the active match counts from zero. */
  onFindResultReceived(
    view: VexlanWebViewController,
    activeMatchOrdinal: number,
    numberOfMatches: number,
    isDoneCounting: boolean,
  ): void
  onFaviconChanged(view: VexlanWebViewController, icon: FaviconChangedRequest): void
  onTitleChanged(view: VexlanWebViewController, title?: string): void
  /** The page has begun to be heard, or has fallen silent. */
  onAudioStateChanged(view: VexlanWebViewController, isAudible: boolean): void
  /** `lastHistoryUpdate` of the view already holds the new list. */
  onUpdateVisitedHistory(view: VexlanWebViewController, url?: string, isReload?: boolean): void
}

/** What a page, or the engine for it, wants to know. Where nobody answers, it takes the safe course. */
export interface WebViewQuestions {
  /** Nothing is shown or sent until the answer. Without one the navigation goes on. */
  shouldOverrideUrlLoading(
    view: VexlanWebViewController,
    action: NavigationAction,
  ): Answer<NavigationActionPolicy>
  /** The server's answer to a navigation, before any of it is shown. */
  onNavigationResponse(
    view: VexlanWebViewController,
    response: NavigationResponse,
  ): Answer<NavigationResponsePolicy>
  /** The page has a file for the person. Whoever wants it takes it before the answer; else it is dropped. */
  onDownloadStartRequest(
    view: VexlanWebViewController,
    request: DownloadStartRequest,
    file: PageFile,
  ): Answer<DownloadStartResponse>
  /**
   * A page opens a window. True says that a view made with the action's `windowId` shows it, now or later; else the
   * page sees it closed at once.
   */
  onCreateWindow(
    view: VexlanWebViewController,
    action: CreateWindowAction,
    manner: WindowManner,
  ): Answer<boolean>
  /** The page stands still until a dialog is answered. Without an answer it is dismissed. */
  onJsAlert(view: VexlanWebViewController, request: JsAlertRequest): Answer<JsAlertResponse>
  onJsConfirm(view: VexlanWebViewController, request: JsConfirmRequest): Answer<JsConfirmResponse>
  onJsPrompt(view: VexlanWebViewController, request: JsPromptRequest): Answer<JsPromptResponse>
  /** Without an answer the page is refused. */
  onGeolocationPermissionsShowPrompt(
    view: VexlanWebViewController,
    origin: string,
  ): Answer<GeolocationPermissionShowPromptResponse>
  onPermissionRequest(view: VexlanWebViewController, request: PermissionRequest): Answer<PermissionResponse>
  /** The engine does not trust the page's server. Without an answer the page does not load. */
  onReceivedServerTrustAuthRequest(
    view: VexlanWebViewController,
    challenge: ServerTrustChallenge,
  ): Answer<ServerTrustAuthResponse>
  /** The page wants a name and a password. Without an answer the server shows what it has for strangers. */
  onReceivedHttpAuthRequest(view: VexlanWebViewController, request: HttpAuthRequest): Answer<HttpAuthResponse>
  /** The page holds something that would be lost. Without an answer it stays, and the navigation ends. */
  onJsBeforeUnload(
    view: VexlanWebViewController,
    request: { readonly url: string },
  ): Answer<JsConfirmResponse>
}

export interface WebViewEvents extends WebViewNews, WebViewQuestions {}
