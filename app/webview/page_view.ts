import type { PageReports } from '../../protocol/page_reports.ts'
import {
  type CallAsyncJavaScriptResult,
  type HttpAuthRequest,
  type HttpAuthResponse,
  type PageMessage,
  type PageQuestion,
  pageViewCommands,
  pageViewEvents,
  pageViewQuestions,
} from '../../protocol/page_views.ts'
import type { PageFrame } from '../../protocol/page_world.ts'
import {
  type CreateWindowAction,
  type NavigationAction,
  type NavigationActionPolicy,
  type NavigationResponse,
  type NavigationResponsePolicy,
  type ServerTrustAuthResponse,
  type ServerTrustChallenge,
  type SslCertificate,
  type URLRequest,
  type UserScript,
  type VexlanWebViewSettings,
  type VisitedHistoryUpdate,
  type WebResourceRequest,
  type WebResourceResponse,
  webViewSettings,
} from '../../protocol/web_view/web_view.ts'
import type { ChannelMethod } from '../../protocol/wire/wire.ts'
import { callHost, serveHost } from '../shell/host_channels.ts'
import { logError } from '../telemetry/app_logger.ts'
import {
  discardOpenedWindow,
  keepOpenedWindow,
  type NewWindowEvent,
  type OpenedWindow,
  takeOpenedWindow,
} from './new_windows.ts'
import { type PageElement, type PagePlace, pageLayer } from './page_layer.ts'
import { PageLoads } from './page_loads.ts'
import { answerDialog, answerPermission, type DialogEvent, type PermissionEvent } from './page_prompts.ts'
import { commonPartition, enterPrivateSession } from './partitions.ts'
import type { WebViewEvents } from './web_view_events.ts'

export interface WebViewParams extends Partial<WebViewEvents> {
  /** A window that a page has opened, as `onCreateWindow` named it: the view shows that one. */
  readonly windowId?: number
  readonly initialUrlRequest?: URLRequest
  readonly initialSettings?: VexlanWebViewSettings
  readonly initialUserScripts?: readonly UserScript[]
}

/** One live page: its element in the window and its target in the engine. It lives until it is closed. */
export class VexlanWebViewController {
  readonly id: number
  /** The back-forward list as the engine last told it. */
  lastHistoryUpdate: VisitedHistoryUpdate | undefined
  readonly #element: PageElement
  readonly #events: Partial<WebViewEvents>
  readonly #leavePartition: () => void
  readonly #pageMessageHandlers = new Map<string, (value: unknown, sender: PageFrame) => unknown>()
  #settings: VexlanWebViewSettings
  readonly #loads: PageLoads
  #title: string | undefined
  #earlyTitle: { readonly url: string; readonly title: string } | undefined
  #isFullscreen = false
  /** Whether it has a place in the window. */
  isShown = false
  #size = { width: 0, height: 0 }
  #lastNavigation = 0
  #isClosed = false

  constructor(
    id: number,
    { windowId, initialSettings, initialUrlRequest, initialUserScripts, ...events }: WebViewParams,
  ) {
    this.id = id
    this.#events = events
    const settings = webViewSettings(initialSettings)
    this.#settings = {
      ...settings,
      // Whoever gives a callback wants it called, unless the settings say otherwise.
      useShouldOverrideUrlLoading: settings.useShouldOverrideUrlLoading ?? !!events.shouldOverrideUrlLoading,
      useOnNavigationResponse: settings.useOnNavigationResponse ?? !!events.onNavigationResponse,
      useOnDownloadStart: settings.useOnDownloadStart ?? !!events.onDownloadStartRequest,
    }
    const openedWindow = windowId === undefined ? undefined : takeOpenedWindow(windowId)
    const { partition, leave } = this.#settings.incognito
      ? enterPrivateSession()
      : { partition: commonPartition, leave: () => {} }
    this.#leavePartition = leave
    this.#element = pageLayer.open(openedWindow?.partition ?? partition)
    this.#loads = this.#followLoads()
    this.#element.addEventListener('newwindow', (event) => void this.#onNewWindow(event as NewWindowEvent))
    this.#element.addEventListener('dialog', (event) => {
      answerDialog(this, this.#events, event as DialogEvent).catch(this.#ignoreIfClosed)
    })
    this.#element.addEventListener('permissionrequest', (event) => {
      answerPermission(this, this.#events, event as PermissionEvent).catch(this.#ignoreIfClosed)
    })
    this.#element.addEventListener('close', () => this.#events.onCloseWindow?.(this))
    const details = { viewId: id, settings: this.#settings, userScripts: initialUserScripts ?? [] }
    const opening =
      windowId !== undefined && openedWindow
        ? this.#takeWindow(openedWindow, callHost(pageViewCommands.openNewWindow, { windowId, ...details }))
        : this.#begin(callHost(pageViewCommands.open, details))
    opening.catch(this.#ignoreIfClosed)
    if (initialUrlRequest) void this.loadUrl(initialUrlRequest)
  }

  readonly #opened = Promise.withResolvers<void>()

  async #begin(openingAddress: Promise<string>): Promise<void> {
    const address = await openingAddress
    if (!this.#isClosed) this.#element.src = address
  }

  async #takeWindow(window: OpenedWindow, prepared: Promise<void>): Promise<void> {
    await prepared
    if (this.#isClosed) return window.discard()
    window.attach(this.#element)
    this.onOpened()
    await callHost(pageViewCommands.release, { viewId: this.id })
  }

  async #onNewWindow(event: NewWindowEvent): Promise<void> {
    // Else the engine closes the new window at the end of this turn.
    event.preventDefault()
    const { windowId, targetUrl, initialWidth, initialHeight, windowOpenDisposition } = event
    const newWindow = { windowId, url: targetUrl }
    const details = callHost(pageViewCommands.describeNewWindow, { viewId: this.id, newWindow })
    const { hasGesture } = await details.catch(() => ({ hasGesture: false }))
    const { supportMultipleWindows, javaScriptCanOpenWindowsAutomatically } = this.#settings
    if (this.#isClosed || (!hasGesture && !javaScriptCanOpenWindowsAutomatically))
      return event.window.discard()
    if (!supportMultipleWindows) {
      event.window.discard()
      return this.loadUrl({ url: targetUrl })
    }
    const action: CreateWindowAction = {
      hasGesture,
      isDialog: windowOpenDisposition === 'new_popup',
      isForMainFrame: true,
      request: { url: targetUrl },
      windowFeatures: { width: initialWidth, height: initialHeight },
      windowId,
    }
    keepOpenedWindow(event)
    const isTaken = await this.#events.onCreateWindow?.(this, action, windowOpenDisposition)
    if (!isTaken) discardOpenedWindow(windowId)
  }

  /** The engine has the view, with everything in place for its first request. */
  onOpened(): void {
    this.#opened.resolve()
    this.#events.onWebViewCreated?.(this)
  }

  /** Without a place the page is hidden; it lives on. */
  place(place: PagePlace | undefined): void {
    pageLayer.place(this.#element, place)
    this.isShown = place !== undefined
    if (!place || (place.width === this.#size.width && place.height === this.#size.height)) return
    const { width, height } = place
    this.#size = { width, height }
    this.#call(pageViewCommands.resize, this.#size, undefined).catch(this.#ignoreIfClosed)
  }

  /** Of the server whose page is shown. */
  async getCertificate(): Promise<SslCertificate | undefined> {
    return this.#call(pageViewCommands.getCertificate, {}, undefined)
  }

  async isSecureContext(): Promise<boolean> {
    return (await this.evaluateJavascript('isSecureContext')) === true
  }

  getSettings(): VexlanWebViewSettings {
    return this.#settings
  }

  async setSettings(settings: VexlanWebViewSettings): Promise<void> {
    this.#settings = settings
    await this.#call(pageViewCommands.setSettings, { settings }, undefined)
  }

  /** Gives the page the keyboard. */
  focus(): void {
    this.#element.focus()
  }

  getUrl(): string | undefined {
    return this.#loads.url
  }

  getTitle(): string | undefined {
    return this.#title
  }

  isLoading(): boolean {
    return this.#loads.isLoading
  }

  /** Resolves when the load has been handed to the engine, not when the page is there. */
  async loadUrl(request: URLRequest): Promise<void> {
    await this.#call(pageViewCommands.load, { request }, undefined)
  }

  // Not the protocol's Page.reload: sent to a page view, it reloads our whole window.
  async reload(): Promise<void> {
    this.#element.reload()
  }

  /** Asks every server anew, whatever the cache holds. */
  async reloadFromOrigin(): Promise<void> {
    await this.#call(pageViewCommands.skipCache, {}, undefined)
    await this.reload()
  }

  stopLoading(): void {
    this.#element.stop()
  }

  goBack(): Promise<boolean> {
    return this.#element.back()
  }

  goForward(): Promise<boolean> {
    return this.#element.forward()
  }

  /** `entryId` is one of `lastHistoryUpdate`. Unlike steps, it means the same entry whatever has happened since. */
  async goToHistoryEntry(entryId: number): Promise<void> {
    await this.#call(pageViewCommands.goToHistoryEntry, { entryId }, undefined)
  }

  canGoBack(): boolean {
    return (this.lastHistoryUpdate?.history.currentIndex ?? 0) > 0
  }

  canGoForward(): boolean {
    const { currentIndex = 0, list = [] } = this.lastHistoryUpdate?.history ?? {}
    return currentIndex < list.length - 1
  }

  /** Runs in our isolated world of the main frame. A script that fails gives null. */
  async evaluateJavascript(source: string): Promise<unknown> {
    return this.#call(pageViewCommands.evaluateJavascript, { source }, null)
  }

  /** Runs the body of an asynchronous function whose parameters are the names given. */
  async callAsyncJavaScript(
    functionBody: string,
    values: Readonly<Record<string, unknown>> = {},
  ): Promise<CallAsyncJavaScriptResult> {
    return this.#call(
      pageViewCommands.callAsyncJavaScript,
      { functionBody, arguments: values },
      { value: null },
    )
  }

  /** Answers what our scripts in the page say or ask. One handler a name; the answer removes it. */
  onPageMessage(name: string, handle: (value: unknown, sender: PageFrame) => unknown): () => void {
    this.#pageMessageHandlers.set(name, handle)
    return () => {
      if (this.#pageMessageHandlers.get(name) === handle) this.#pageMessageHandlers.delete(name)
    }
  }

  /** Asks one of our scripts in a frame, the main one when none is named. */
  async askPage(name: string, value?: unknown, frameId?: string): Promise<unknown> {
    return this.#call(pageViewCommands.askPage, { name, value, frameId }, undefined)
  }

  /** The script runs from the next document on. */
  async addUserScript(userScript: UserScript): Promise<void> {
    await this.#call(pageViewCommands.addUserScript, { userScript }, undefined)
  }

  async removeUserScriptsByGroupName(groupName: string): Promise<void> {
    await this.#call(pageViewCommands.removeUserScriptsByGroupName, { groupName }, undefined)
  }

  /** Takes the page away for good. Whatever is still under way ends without a word. */
  close(): void {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#opened.resolve()
    views.delete(this.id)
    pageLayer.close(this.#element)
    this.#leavePartition()
    void callHost(pageViewCommands.close, { viewId: this.id })
  }

  onMessage({ name, value, ...sender }: PageMessage): unknown {
    if (name === 'title') return this.#onTitle(sender.url, value as string)
    if (name === 'fullscreen') return this.#onFullscreen(value === true)
    if (name === 'externalLink')
      this.#onExternalLink(value as PageReports['externalLink'], sender.isMainFrame)
    return this.#pageMessageHandlers.get(name)?.(value, sender)
  }

  #onFullscreen(isFullscreen: boolean): void {
    if (isFullscreen === this.#isFullscreen) return
    this.#isFullscreen = isFullscreen
    if (isFullscreen) this.#events.onEnterFullscreen?.(this)
    else this.#events.onExitFullscreen?.(this)
  }

  async onNavigation(action: NavigationAction): Promise<NavigationActionPolicy> {
    const number = action.isForMainFrame ? ++this.#lastNavigation : 0
    const policy = (await this.#events.shouldOverrideUrlLoading?.(this, action)) ?? 'ALLOW'
    const isCurrent = number === this.#lastNavigation && !action.isRedirect
    if (action.isForMainFrame && isCurrent && policy !== 'CANCEL') this.#loads.allow(action.request.url ?? '')
    return policy
  }

  /** The page has stopped it already, since the engine would show an error page in its place. */
  #onExternalLink({ url, userInitiated }: PageReports['externalLink'], isForMainFrame: boolean): void {
    void this.onNavigation({ hasGesture: userInitiated, isForMainFrame, request: { url } })
  }

  async onServerTrust(challenge: ServerTrustChallenge): Promise<ServerTrustAuthResponse> {
    const answer = this.isShown && (await this.#events.onReceivedServerTrustAuthRequest?.(this, challenge))
    if (answer && answer.action === 'PROCEED') return answer
    this.#loads.refuseServer(challenge.protectionSpace.sslError?.message ?? '')
    return { action: 'CANCEL' }
  }

  async onHttpAuth(request: HttpAuthRequest): Promise<HttpAuthResponse | undefined> {
    return this.isShown ? this.#events.onReceivedHttpAuthRequest?.(this, request) : undefined
  }

  async onResponse(response: NavigationResponse): Promise<NavigationResponsePolicy | undefined> {
    return this.#events.onNavigationResponse?.(this, response)
  }

  onHttpError(request: WebResourceRequest, response: WebResourceResponse): void {
    this.#events.onReceivedHttpError?.(this, request, response)
  }

  /** The page and the engine's element tell of a new document apart, so its title may come first. */
  #onTitle(url: string, title: string): void {
    if (url !== this.#loads.url) {
      this.#earlyTitle = { url, title }
      return
    }
    if ((this.#title ?? '') === title) return
    this.#title = title || undefined
    this.#events.onTitleChanged?.(this, this.#title)
  }

  /** A command that waits until the engine has the view. On a closed view it does nothing and gives the value given. */
  async #call<T extends { readonly viewId: number }, G>(
    command: ChannelMethod<T, G>,
    details: Omit<T, 'viewId'>,
    whenClosed: G,
  ): Promise<G> {
    await this.#opened.promise
    if (this.#isClosed) return whenClosed
    try {
      return await callHost(command, { ...details, viewId: this.id } as T)
    } catch (error) {
      if (this.#isClosed) return whenClosed
      throw error
    }
  }

  async #readHistory(): Promise<void> {
    const { url, title, isReload, update } = await callHost(pageViewCommands.readHistory, { viewId: this.id })
    if (this.#isClosed) return
    this.lastHistoryUpdate = update
    this.#events.onUpdateVisitedHistory?.(this, url, isReload)
    this.#onTitle(url, title)
  }

  #ignoreIfClosed = (error: unknown): void => {
    if (!this.#isClosed) logError('page_view_failed', error, 'VexlanWebViewController')
  }

  #followLoads(): PageLoads {
    const isDecided = (url: string) => !!this.#settings.useShouldOverrideUrlLoading && /^https?:/.test(url)
    return new PageLoads(this.#element, isDecided, {
      started: (url) => this.#events.onLoadStart?.(this, url),
      committed: (url, what) => {
        if (what !== 'stepWithinPage') this.#title = undefined
        if (this.#earlyTitle?.url === url) this.#onTitle(url, this.#earlyTitle.title)
        if (what === 'page') this.#events.onPageCommitVisible?.(this, url)
        this.#readHistory().catch(this.#ignoreIfClosed)
      },
      steppedInFrame: () => void this.#readHistory().catch(this.#ignoreIfClosed),
      progressed: (percent) => this.#events.onProgressChanged?.(this, percent),
      failed: (url, error) => this.#events.onReceivedError?.(this, { url, isForMainFrame: true }, error),
      stopped: (url) => this.#events.onLoadStop?.(this, url),
    })
  }
}

const views = new Map<number, VexlanWebViewController>()
// Numbers start anew with every document, so what an earlier one left behind never meets a new view.
let lastViewId = Math.floor(performance.timeOrigin)

export function openWebView(params: WebViewParams = {}): VexlanWebViewController {
  const view = new VexlanWebViewController(++lastViewId, params)
  views.set(view.id, view)
  return view
}

function follow<T extends { readonly viewId: number }>(
  event: ChannelMethod<T, void>,
  handle: (view: VexlanWebViewController, argument: T) => void,
): void {
  serveHost(event, (argument) => {
    const view = views.get(argument.viewId)
    if (view) handle(view, argument)
  })
}

follow(pageViewEvents.opened, (view) => view.onOpened())
follow(pageViewEvents.receivedHttpError, (view, { request, response }) => view.onHttpError(request, response))
follow(pageViewEvents.pageMessage, (view, { message }) => void view.onMessage(message))

function answer<T, G>(
  { asked, answered }: PageQuestion<T, G>,
  respond: (view: VexlanWebViewController, value: T) => G | undefined | Promise<G | undefined>,
): void {
  serveHost(asked, async ({ viewId, question, value }) => {
    const view = views.get(viewId)
    try {
      await callHost(answered, { question, ...(view && { answer: await respond(view, value) }) })
    } catch (error) {
      await callHost(answered, { question, error: String((error as Error).message) })
    }
  })
}

answer(pageViewQuestions.pageAsk, (view, message) => view.onMessage(message))
answer(pageViewQuestions.shouldOverrideUrlLoading, (view, action) => view.onNavigation(action))
answer(pageViewQuestions.onReceivedServerTrustAuthRequest, (view, challenge) => view.onServerTrust(challenge))
answer(pageViewQuestions.onReceivedHttpAuthRequest, (view, request) => view.onHttpAuth(request))
answer(pageViewQuestions.onNavigationResponse, (view, response) => view.onResponse(response))
