import { openingName } from '../../protocol/opening_address.ts'
import type { PageReports } from '../../protocol/page_reports.ts'
import {
  type FramePlace,
  type HttpAuthRequest,
  type HttpAuthResponse,
  type MatchMark,
  type PageMessage,
  pageViewCommands,
} from '../../protocol/page_views.ts'
import type { PageFrame } from '../../protocol/page_world.ts'
import type {
  ConsoleMessageLevel,
  JsConfirmResponse,
  NavigationAction,
  NavigationActionPolicy,
  NavigationResponse,
  NavigationResponsePolicy,
  RenderProcessGoneDetail,
  ServerTrustAuthResponse,
  ServerTrustChallenge,
  URLRequest,
  VisitedHistoryUpdate,
  WebResourceRequest,
  WebResourceResponse,
} from '../../protocol/web_view/web_view.ts'
import { noteFirstRequest } from '../platform/first_page.ts'
import { callHost } from '../platform/host_channels.ts'
import { AcceptedCertificates } from './accepted_certificates.ts'
import { HangWatch } from './hang_watch.ts'
import { forgetKeptKeys, isTextKept } from './keys_for_page.ts'
import type { MatchMarks } from './match_marks.ts'
import { type NewWindowEvent, offerNewWindow } from './new_windows.ts'
import { PageDialogs } from './page_dialogs.ts'
import { offerFile } from './page_files.ts'
import { PageKeyboard, typeIntoTab } from './page_keyboard.ts'
import { type PageElement, pageLayer } from './page_layer.ts'
import { PageLoads } from './page_loads.ts'
import {
  answerDialog,
  answerPermission,
  type DialogEvent,
  leavingQuestion,
  type PermissionEvent,
} from './page_prompts.ts'
import type { VexlanWebViewController } from './page_view.ts'
import { PageZoom } from './page_zoom.ts'
import { storeCookies } from './stored_cookies.ts'
import { typeAhead } from './typed_ahead.ts'
import type { WebViewEvents } from './web_view_events.ts'

interface FindResult {
  readonly activeMatchOrdinal: number
  readonly numberOfMatches: number
  readonly isDoneCounting: boolean
}

/** A server may take longer. Then the page that is still there has the keyboard again, unless text awaits the next one. */
const nextWithinMs = 5000

export type HandlePageMessage = (value: unknown, sender: PageFrame) => unknown

/** A title without any is none: the address takes its place. */
const seenLetter = /[^\s\p{Cc}\p{Cf}]/u

/** Everything that the element and the engine tell of one page, as calls to whoever has opened it. */
export class PageEvents {
  readonly loads: PageLoads
  readonly hangWatch: HangWatch
  readonly keyboard: PageKeyboard
  readonly zoom: PageZoom
  readonly dialogs = new PageDialogs()
  readonly acceptedCertificates: AcceptedCertificates
  /** Before this, the engine knows nothing of the view. */
  readonly opened = Promise.withResolvers<void>()
  title: string | undefined
  lastHistoryUpdate: VisitedHistoryUpdate | undefined
  /** Ends when `lastHistoryUpdate` has what the page shows; none when it has. */
  historyReading: Promise<void> | undefined
  #hasUntoldStep = false
  passedEntryIds: readonly number[] = []
  entryIdsInPage: readonly number[] = []
  framePlaces: readonly FramePlace[] = []
  /** Where it is marked, if it is in sight. */
  activeMatch: MatchMark | undefined
  /** Each document gets it anew. */
  contentPadding = 0
  /** Of what the page takes for a pixel, in the window's pixels. */
  drawnScale = 1
  readonly #view: VexlanWebViewController
  readonly #element: PageElement
  readonly #callbacks: Partial<WebViewEvents>
  readonly #messageHandlers = new Map<string, Set<HandlePageMessage>>()
  #earlyTitle: { readonly url: string; readonly title: string } | undefined
  #isFullscreen = false
  /** Says whether the page has come that somebody waits for; nothing when they go on waiting elsewhere. */
  #tellNext = (_hasCome?: boolean) => {}
  /** It may give the next page, and then no request tells of it. */
  hasServiceWorker = false
  /** Its process has gone, and nothing has come in its place yet. */
  #isLost = false
  #lastNavigation = 0
  /** Of the page that is on its way, or was the last. */
  #allowedMethod: string | undefined
  /** A script may store something when its page goes. */
  hasLastWords = false

  constructor(view: VexlanWebViewController, element: PageElement, callbacks: Partial<WebViewEvents>) {
    this.#view = view
    this.#element = element
    this.#callbacks = callbacks
    const returnKeyboard = async ({ frameId }: PageFrame, mayBeUsed: boolean) => {
      try {
        if (!mayBeUsed || (await view.askPage('hasUnusedKeyboard')))
          await view.askPage('takeKeyboardBack', null, frameId)
      } catch {
        // It may have gone meanwhile.
      }
    }
    const untilBegun = (isThere: boolean) => (isThere ? this.#untilSeen() : this.untilNextIsSeen())
    this.keyboard = new PageKeyboard(element, untilBegun, returnKeyboard)
    this.zoom = new PageZoom(element, view.getSettings(), (factor) => view.tellZoomed(factor))
    this.loads = this.#followLoads(element)
    this.acceptedCertificates = new AcceptedCertificates(element, () =>
      this.loads.refusal()('ERR_CERT_AUTHORITY_INVALID'),
    )
    const on = <E extends Event>(name: string, handle: (event: E) => unknown) =>
      element.addEventListener(name, (event) => {
        Promise.try(handle, event as E).catch(view.ignoreIfClosed)
      })
    on<NewWindowEvent>('newwindow', (event) => offerNewWindow(view, callbacks, event))
    on<DialogEvent>('dialog', (event) => {
      event.preventDefault()
      return this.dialogs.answer(event.dialog, () =>
        answerDialog(view, callbacks, event).catch(view.ignoreIfClosed),
      )
    })
    on<PermissionEvent>('permissionrequest', async (event) => {
      const isAllowed = await answerPermission(view, callbacks, event)
      if (isAllowed && event.permission === 'media') view.activity.mayCapture = true
    })
    // Two fingers on a touchpad come as a wheel with Control, and sometimes to our window instead of the page.
    element.addEventListener('wheel', (event) => {
      if (!event.ctrlKey) return
      const factor = Math.exp(-event.deltaY / 100)
      view.pinch(factor, { x: event.clientX, y: event.clientY }).catch(view.ignoreIfClosed)
    })
    on<Event & { url: string; isTopLevel: boolean }>('loadabort', async ({ url, isTopLevel }) => {
      // The first address of a view only opens it, and what it is opened for follows.
      if (!isTopLevel || openingName(url)) return
      // One may end for another.
      await pause(100)
      if (!this.loads.isNavigating) this.#tellNext(false)
    })
    on('close', () => {
      if (!view.departure.isAsked) callbacks.onCloseWindow?.(view)
    })
    on<Event & { audible: boolean }>('audiostatechanged', ({ audible }) =>
      callbacks.onAudioStateChanged?.(view, audible),
    )
    on<Event & { reason: string }>('exit', ({ reason }) => {
      const didCrash = reason !== 'killed' && reason !== 'normal' && !reason.startsWith('oom')
      this.tellLost({ didCrash })
    })
    this.onPageMessage('leavingQuestion', () => {
      this.hasServiceWorker = true
      return leavingQuestion
    })
    this.hangWatch = new HangWatch({
      ping: () => view.evaluateJavascript('0'),
      isThere: () => !this.#isLost && !this.loads.isNavigating && this.loads.url !== undefined,
      isAsking: () => this.dialogs.isAsking,
      endScript: () => view.endOwnScript().catch(view.ignoreIfClosed),
      tell: (isResponding) => {
        this.keyboard.follow(isResponding)
        const callback = isResponding ? 'onRenderProcessResponsive' : 'onRenderProcessUnresponsive'
        callbacks[callback]?.(view, this.loads.url)
      },
    })
    // Pages talk a lot to themselves: nobody listens unless somebody wants to know.
    if (callbacks.onConsoleMessage) {
      on<Event & { message: string; level: number }>('consolemessage', ({ message, level }) =>
        callbacks.onConsoleMessage?.(view, { message, messageLevel: consoleLevels[level + 1] ?? 'LOG' }),
      )
    }
  }

  /** Whoever was to answer a question of the engine has failed, and the engine goes on without an answer. */
  tellFailure(error: unknown): void {
    this.#view.ignoreIfClosed(error)
  }

  /** Answers what our scripts in the page say or ask. The answer of this function removes the handler. */
  onPageMessage(name: string, handle: HandlePageMessage): () => void {
    const handlers = this.#messageHandlers.getOrInsertComputed(name, () => new Set())
    handlers.add(handle)
    return () => void handlers.delete(handle)
  }

  /** For what one of our worlds in the page says when the page goes. */
  sendPort(name: string): void {
    this.hasLastWords = true
    const { port1: port, port2: sent } = new MessageChannel()
    port.onmessage = ({ data: [secret, message] }) => {
      if (message === undefined) port.close()
      const words = { viewId: this.#view.id, secret, message }
      callHost(pageViewCommands.hearLastWords, words).catch(this.#view.ignoreIfClosed)
    }
    this.#element.contentWindow?.postMessage(name, '*', [sent])
  }

  storeCookies(): void {
    void storeCookies(this.#element)
  }

  receiveMessage({ name, value, ...sender }: PageMessage): unknown {
    const tell = this.#reports[name as keyof PageReports] as HandlePageMessage | undefined
    tell?.(value, sender)
    let answer: unknown
    for (const handle of this.#messageHandlers.get(name) ?? []) answer = handle(value, sender) ?? answer
    return answer
  }

  async decideNavigation(action: NavigationAction): Promise<NavigationActionPolicy> {
    const number = action.isForMainFrame ? ++this.#lastNavigation : 0
    if (action.isForMainFrame) await this.#view.protection.ready
    this.#callbacks.onNavigationRequest?.(this.#view, action)
    const policy = (await this.#callbacks.shouldOverrideUrlLoading?.(this.#view, action)) ?? 'ALLOW'
    const { url = '' } = action.request
    if (
      action.isForMainFrame &&
      policy !== 'CANCEL' &&
      this.#view.protection.hasSlippedThrough(action.request)
    ) {
      // After the answer: the engine takes no second load of an address that is still on its way.
      setTimeout(() => this.#view.loadUrl({ url }).catch(this.#view.ignoreIfClosed))
      return 'CANCEL'
    }
    const isCurrent = number === this.#lastNavigation && policy !== 'CANCEL'
    if (action.isForMainFrame && isCurrent) {
      this.#allowedMethod = action.request.method
      if (!action.isRedirect) this.loads.allow(url)
    }
    noteFirstRequest()
    return policy
  }

  /** Ends when the page that is on its way can be seen, or when it doesn't come. */
  async untilNextIsSeen(): Promise<void> {
    this.#tellNext()
    const coming = Promise.withResolvers<boolean | undefined>()
    this.#tellNext = coming.resolve
    const hasPageBefore = this.keyboard.hasBegun
    const isLate = hasPageBefore && pause(nextWithinMs).then(() => (isTextKept() ? coming.promise : false))
    const hasCome = await (isLate ? Promise.race([coming.promise, isLate]) : coming.promise)
    // The page before it has nothing to do with them.
    if (hasCome === false) forgetKeptKeys()
    if (hasCome) await this.#untilSeen()
  }

  /** Nobody waits for a page any more. */
  close(): void {
    this.#tellNext()
    this.keyboard.close()
  }

  /** Another page writes this one, and nothing is awaited. */
  tellWritten(): void {
    this.keyboard.follow(true)
    this.#tellNext(true)
  }

  async #untilSeen(): Promise<void> {
    await this.#view.askPage('untilSeen').catch(() => {})
    this.keyboard.hasBegun = true
  }

  changesToFirst(request: URLRequest): Promise<URLRequest | undefined> {
    return this.#view.protection.changesToFirst(request)
  }

  async decideResponse(response: NavigationResponse): Promise<NavigationResponsePolicy | undefined> {
    return this.#callbacks.onNavigationResponse?.(this.#view, response)
  }

  /** The page holds something that would be lost. */
  async decideLeaving(url: string): Promise<JsConfirmResponse> {
    return (await this.#callbacks.onJsBeforeUnload?.(this.#view, { url })) ?? { action: 'CANCEL' }
  }

  async decideServerTrust(challenge: ServerTrustChallenge): Promise<ServerTrustAuthResponse> {
    // By the time of the answer another page may be on its way.
    const refuse = this.loads.refusal()
    // Also while nobody sees the page: what the person has accepted before is no question any more.
    const answer = await this.#callbacks.onReceivedServerTrustAuthRequest?.(this.#view, challenge)
    if (answer?.action === 'PROCEED') {
      this.acceptedCertificates.add(challenge)
      return answer
    }
    if (challenge.isForMainFrame) refuse(challenge.protectionSpace.sslError?.message ?? '')
    return { action: 'CANCEL' }
  }

  async signIn(request: HttpAuthRequest): Promise<HttpAuthResponse | undefined> {
    return this.#callbacks.onReceivedHttpAuthRequest?.(this.#view, request)
  }

  offerBegunFile(url: string): void {
    const offer = offerFile({ view: this.#view, events: this.#callbacks, url })
    this.#view.closing.keepForFile(offer)
    offer.catch(this.#view.ignoreIfClosed)
  }

  tellFindResult({ activeMatchOrdinal, numberOfMatches, isDoneCounting }: FindResult): void {
    this.#callbacks.onFindResultReceived?.(this.#view, activeMatchOrdinal, numberOfMatches, isDoneCounting)
  }

  drawAt(scale: number): void {
    this.drawnScale = scale
    pageLayer.drawAt(this.#element, scale)
  }

  markMatches(marks: MatchMarks): void {
    this.activeMatch = marks.active[0]
    pageLayer.markMatches(this.#element, marks)
  }

  tellHttpError(request: WebResourceRequest, response: WebResourceResponse): void {
    if (request.isForMainFrame && response.statusCode) this.loads.noteFailedStatus(response.statusCode)
    this.#callbacks.onReceivedHttpError?.(this.#view, request, response)
  }

  tellBack(): void {
    this.#callbacks.onWentBack?.(this.#view)
  }

  tellLeaving(): void {
    this.#callbacks.onLeaving?.(this.#view)
  }

  /** The engine has the view, with everything in place for its first request. */
  tellOpened(): void {
    this.opened.resolve()
    this.#callbacks.onWebViewCreated?.(this.#view)
  }

  /** What our scripts tell and a callback of its own passes on. */
  readonly #reports: {
    readonly [N in keyof PageReports]?: (value: PageReports[N], sender: PageFrame) => void
  } = {
    title: (title, { url }) => this.#tellTitle(url, title),
    icon: (url) => this.#callbacks.onFaviconChanged?.(this.#view, { url }),
    fullscreen: (isFullscreen) => this.#tellFullscreen(isFullscreen),
    scroll: ({ x, y }, { isMainFrame }) => {
      if (isMainFrame) this.#callbacks.onScrollChanged?.(this.#view, x, y)
    },
    overscroll: ({ x, y, clampedX, clampedY }) =>
      this.#callbacks.onOverScrolled?.(this.#view, x, y, clampedX, clampedY),
    contextMenu: (menu) => this.#callbacks.onCreateContextMenu?.(this.#view, menu),
    keyboardLost: (_, sender) => {
      this.keyboard.noteLostBy(sender)
      // Not to another window, or to the engine's bar at the handles.
      if (document.hasFocus()) this.#view.endHandles()
    },
    keyboardUsed: (_, sender) => this.keyboard.noteUsedBy(sender),
    markedByFinger: (_, { frameId }) => this.#view.noteMarkedByFinger(frameId),
    typedAhead: typeAhead,
    typedForTab: typeIntoTab,
    // The page has stopped it already, since the engine would show an error page in its place.
    externalLink: ({ url, userInitiated }, { isMainFrame }) =>
      void this.decideNavigation({
        hasGesture: userInitiated,
        isForMainFrame: isMainFrame,
        request: { url },
        sourceFrame: { isMainFrame },
      }),
  }

  #tellFullscreen(isFullscreen: boolean): void {
    if (isFullscreen === this.#isFullscreen) return
    this.#isFullscreen = isFullscreen
    if (isFullscreen) this.#callbacks.onEnterFullscreen?.(this.#view)
    else this.#callbacks.onExitFullscreen?.(this.#view)
  }

  /** The page and the engine's element tell of a new document apart, so its title may come first. */
  #tellTitle(url: string, said: string): void {
    const title = seenLetter.test(said) ? said : ''
    if (url !== this.loads.url) {
      this.#earlyTitle = { url, title }
      return
    }
    if ((this.title ?? '') === title) return
    this.title = title || undefined
    this.#callbacks.onTitleChanged?.(this.#view, this.title)
  }

  /** One list after the other: an older one must never follow a newer one, and quick steps are told together. */
  async #tellSteps(): Promise<void> {
    while (this.#hasUntoldStep) {
      this.#hasUntoldStep = false
      await this.#tellHistory().catch(this.#view.ignoreIfClosed)
    }
  }

  async #tellHistory(): Promise<void> {
    const read = await callHost(pageViewCommands.readHistory, { viewId: this.#view.id })
    const { url, title, isReload } = read
    this.lastHistoryUpdate = read.update
    this.passedEntryIds = read.passedEntryIds
    this.entryIdsInPage = read.entryIdsInPage
    this.framePlaces = read.framePlaces
    this.#callbacks.onUpdateVisitedHistory?.(this.#view, url, isReload)
    // Read before the page had one, it must not take away what the page has told since.
    if (title) this.#tellTitle(url || (this.loads.url ?? ''), title)
  }

  tellLost(detail: RenderProcessGoneDetail): void {
    // What was under way ends with the page, and the element does not say so.
    this.loads.end()
    this.#isLost = true
    this.keyboard.follow(false)
    this.hasServiceWorker = false
    this.markMatches({ others: [], active: [] })
    this.#callbacks.onRenderProcessGone?.(this.#view, detail)
  }

  #followLoads(element: PageElement): PageLoads {
    const view = this.#view
    const callbacks = this.#callbacks
    const isDecided = (url: string) =>
      !!view.getSettings().useShouldOverrideUrlLoading && /^https?:/.test(url)
    const tellHistory = () => {
      this.#hasUntoldStep = true
      this.historyReading ??= this.#tellSteps().finally(() => {
        this.historyReading = undefined
      })
    }
    return new PageLoads(element, isDecided, {
      started: (url) => callbacks.onLoadStart?.(view, url),
      committed: (url, what) => {
        this.#isLost = false
        this.keyboard.follow(true)
        if (what !== 'stepWithinPage') {
          this.title = undefined
          view.activity.mayCapture = false
          this.hasServiceWorker = false
          this.zoom.enterPage(url).catch(view.ignoreIfClosed)
        }
        if (this.#earlyTitle?.url === url) this.#tellTitle(url, this.#earlyTitle.title)
        if (what !== 'stepWithinPage') pageLayer.takePinches(element)
        if (what !== 'stepWithinPage' && this.contentPadding > 0) pageLayer.pad(element, this.contentPadding)
        if (what !== 'stepWithinPage') this.#tellNext(true)
        if (what === 'page') callbacks.onPageCommitVisible?.(view, url)
        tellHistory()
      },
      steppedInFrame: tellHistory,
      progressed: (percent) => callbacks.onProgressChanged?.(view, percent),
      failed: (url, error) => {
        const request = { url, method: this.#allowedMethod, isForMainFrame: true }
        callbacks.onReceivedError?.(view, request, error)
      },
      stopped: (url) => callbacks.onLoadStop?.(view, url),
    })
  }
}

/** From the engine's -1 on. */
const consoleLevels: readonly ConsoleMessageLevel[] = ['DEBUG', 'LOG', 'WARNING', 'ERROR']

function pause(durationMs: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, durationMs))
}
