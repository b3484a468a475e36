import type { FramedPdf, FramedText } from '../../protocol/framed_text.ts'
import { newOpeningAddress, openingAddressOfNoSite } from '../../protocol/opening_address.ts'
import {
  type CallAsyncJavaScriptResult,
  commandsForFirstPage,
  type FramePlace,
  type MatchMark,
  pageViewCommands,
  type SearchStart,
} from '../../protocol/page_views.ts'
import type { UserScriptEvent } from '../../protocol/user_script_world.ts'
import {
  type EdgeInsets,
  type SslCertificate,
  type URLRequest,
  type UserScript,
  type VexlanWebViewSettings,
  type VisitedHistoryUpdate,
  webViewSettings,
} from '../../protocol/web_view/web_view.ts'
import type { ChannelMethod } from '../../protocol/wire/wire.ts'
import { wordsToFind } from '../../protocol/words_to_find.ts'
import { callHost } from '../platform/host_channels.ts'
import { sendAtOnce } from '../platform/window_link.ts'
import { logError } from '../telemetry/app_logger.ts'
import { linkPage, unlinkPage } from './engine_link.ts'
import { EngineMenu } from './engine_menu.ts'
import { takeFirstView } from './first_view.ts'
import { forgetEarlierKeys } from './keys_for_page.ts'
import { isAbort } from './load_error_type.ts'
import { type OpenedWindow, takeOpenedWindow } from './new_windows.ts'
import { PageActivity } from './page_activity.ts'
import { PageClosing } from './page_closing.ts'
import { PageDeparture } from './page_departure.ts'
import { type HandlePageMessage, PageEvents } from './page_events.ts'
import { type PageElement, type PagePlace, pageLayer } from './page_layer.ts'
import { commonPartition, enterPrivateSession, enterUnseenSession } from './partitions.ts'
import { signInPartsToProxy } from './parts_behind_proxy.ts'
import { explainFailures, PageProtection } from './protection/page_protection.ts'
import { SentNames } from './sent_names.ts'
import type { WebViewEvents } from './web_view_events.ts'

export interface WebViewParams extends Partial<WebViewEvents> {
  /** A window that a page has opened, as `onCreateWindow` named it: the view shows that one. */
  readonly windowId?: number
  readonly initialUrlRequest?: URLRequest
  /** What will be loaded right after the opening, when it is known: the page is there sooner then. */
  readonly firstUrl?: string | undefined
  /** Whether the first page comes after another one, to which it can go back: `onWentBack` tells of that. */
  readonly isFollowing?: boolean
  readonly initialSettings?: VexlanWebViewSettings
  readonly initialUserScripts?: readonly UserScript[]
  /** It never gets a place, and begins as a stranger to every site. */
  readonly isUnseen?: boolean
  /** Whether the scripts that the person has installed run there. */
  readonly runsInstalledScripts?: boolean
  /** The tab, for extensions and scripts that run in one tab alone. */
  readonly tabId?: string | undefined
}

interface LoadOptions {
  readonly silenceMs?: number | undefined
  /** In the tab's history, for a page that has been there. */
  readonly place?: number | undefined
}

const confirmingMs = 100
const endingMs = 1000

/** Of the page that was seen last. */
let latestSize = { width: 0, height: 0 }

/** One live page: its element in the window and its target in the engine. It lives until it is closed. */
export class VexlanWebViewController {
  readonly id: number
  readonly protection: PageProtection
  readonly menu: EngineMenu
  readonly activity: PageActivity
  readonly departure: PageDeparture
  readonly sentNames: SentNames
  readonly closing: PageClosing
  readonly #element: PageElement
  readonly #events: PageEvents
  readonly #leavePartition: () => void
  #settings: VexlanWebViewSettings
  /** The engine knows of it, and may be asked for its first page before it is there. */
  readonly #isAnnounced: boolean
  /** Whether the person can see it in the window. */
  isShown = false
  /** The person has ended it. */
  isTerminated = false
  #size = { width: 0, height: 0 }
  #isClosed = false
  #standIn: { focus(): void } | undefined
  #printing: Promise<void> | undefined
  #isPicturing = false
  /** Where a finger has marked something, whose handles may still be there. */
  #markedFrameId: string | undefined

  constructor(
    id: number,
    {
      windowId,
      initialSettings,
      initialUrlRequest,
      initialUserScripts,
      isUnseen = false,
      runsInstalledScripts = false,
      tabId,
      firstUrl = initialUrlRequest?.url,
      isFollowing = false,
      ...callbacks
    }: WebViewParams,
  ) {
    this.id = id
    this.#settings = settingsFor(callbacks, initialSettings)
    const openedWindow = windowId === undefined ? undefined : takeOpenedWindow(windowId)
    const { partition, leave } = isUnseen
      ? enterUnseenSession()
      : this.#settings.incognito
        ? enterPrivateSession()
        : { partition: commonPartition, leave: () => {} }
    this.#leavePartition = leave
    // One that has begun already does not know what to go back to.
    const begun = openedWindow || isFollowing ? undefined : takeFirstView(partition)
    this.#element = begun
      ? pageLayer.adopt(begun.element)
      : pageLayer.open(openedWindow?.partition ?? partition)
    const userScripts = initialUserScripts ?? []
    const details = { viewId: id, settings: this.#settings, userScripts, runsInstalledScripts, tabId }
    const address = begun?.address ?? newOpeningAddress(firstUrl)
    this.#isAnnounced = !openedWindow
    const opening =
      windowId !== undefined && openedWindow
        ? this.#takeWindow(openedWindow, callHost(pageViewCommands.openNewWindow, { windowId, ...details }))
        : callHost(pageViewCommands.open, { ...details, address, isFollowing })
    // The engine prepares the view while the window does.
    sendAtOnce()
    this.menu = new EngineMenu(this.#element)
    this.protection = new PageProtection(this, this.#element)
    this.activity = new PageActivity(this, this.#element)
    signInPartsToProxy(this.#element)
    this.sentNames = new SentNames(this, this.#element, openedWindow?.openerCharset)
    this.#events = new PageEvents(this, this.#element, explainFailures(callbacks))
    this.departure = new PageDeparture(this, this.#events)
    this.closing = new PageClosing(this, this.#events)
    linkPage(id, this.#events)
    this.#events.onPageMessage('framesLeftOut', () => void this.#onPrinting().catch(this.ignoreIfClosed))
    if (!openedWindow) this.#begin(address, begun !== undefined)
    opening.catch(this.ignoreIfClosed)
    if (initialUrlRequest) void this.loadUrl(initialUrlRequest)
  }

  #begin(address: string, hasBegun: boolean): void {
    const element = this.#element
    const beginWithoutSite = (event: Event) => {
      // Where the engine refuses a site to page elements, it hears of the view in another way, and the page says why.
      if (!isAbort((event as Event & { readonly code: number }).code))
        element.src = openingAddressOfNoSite(address)
    }
    element.addEventListener('loadabort', beginWithoutSite, { once: true })
    if (!hasBegun) element.src = address
  }

  async #takeWindow(window: OpenedWindow, prepared: Promise<void>): Promise<void> {
    await prepared
    if (this.#isClosed) return window.discard()
    window.attach(this.#element)
    this.#events.tellOpened()
    // The engine gives no key to a window whose first page is still awaited.
    if (window.isBlank) this.#events.tellWritten()
    else this.#element.addEventListener('loadabort', () => void this.#hearIfWritten(), { once: true })
    await callHost(pageViewCommands.release, { viewId: this.id })
  }

  /** The page that has opened it may write something in place of what was awaited. */
  async #hearIfWritten(): Promise<void> {
    const isWritten = await this.evaluateJavascript('document.body?.hasChildNodes()').catch(() => false)
    if (isWritten === true && this.getUrl() === undefined) this.#events.tellWritten()
  }

  /** The back-forward list as the engine last told it. */
  get lastHistoryUpdate(): VisitedHistoryUpdate | undefined {
    return this.#events.lastHistoryUpdate
  }

  /** While the list lacks what the page shows, which has just come: ends when it has been told. */
  get historyReading(): Promise<void> | undefined {
    return this.#events.historyReading
  }

  /** Whether the entry's page leads forward again by itself, so that nobody wants to go back to it. */
  isPassedEntry(entryId: number | undefined): boolean {
    return this.#events.passedEntryIds.some((id) => id === entryId)
  }

  /** Where frames of the page are that the person has led on, as of its last step. */
  get framePlaces(): readonly FramePlace[] {
    return this.#events.framePlaces
  }

  /** Without a place the page is hidden; it lives on. */
  place(place: PagePlace | undefined): void {
    if (!place || place.frame) this.endHandles()
    pageLayer.place(this.#element, place)
    const isShown = place !== undefined && !place.isUnseen
    if (isShown !== this.isShown) this.#events.hangWatch.follow(isShown)
    this.isShown = isShown
    if (!place) return
    const { width, height } = place
    if (isShown) latestSize = { width, height }
    if (width === this.#size.width && height === this.#size.height) return
    this.#size = { width, height }
    this.#tellSize(false)
  }

  noteMarkedByFinger(frameId: string): void {
    this.#markedFrameId = frameId
  }

  /** The engine would leave them where they are, over whatever comes in the page's place. */
  endHandles(): void {
    const frameId = this.#markedFrameId
    if (frameId === undefined) return
    this.#markedFrameId = undefined
    void pageLayer.keepDrawn(this.#element, this.askPage('endHandles', null, frameId))
  }

  /** Behind others, its element has no size. The page is laid out as large as the one that was seen last. */
  layOutUnseen(): void {
    if (this.#size.width > 0 || latestSize.width === 0) return
    this.#tellSize(true)
  }

  #tellSize(isToCome: boolean): void {
    const size = { ...(isToCome ? latestSize : this.#size), isToCome }
    this.callEngine(pageViewCommands.resize, size, undefined).catch(this.ignoreIfClosed)
  }

  /** Whether it has told pages of this kind to come over safe connections alone, or the engine has always known it. */
  isStrictSite(host: string): Promise<boolean> {
    return this.callEngine(pageViewCommands.isStrictSite, { host }, true)
  }

  async endDialogs(): Promise<void> {
    await this.callEngine(pageViewCommands.endDialogs, {}, undefined)
  }

  /**
   * The page as it is drawn, also when it is hidden right after the call: the address of a private content that can be read
   * once, a PNG.
   */
  async takePicture(): Promise<string | undefined> {
    return pageLayer.takePicture(this.#element, () =>
      this.callEngine(pageViewCommands.takePicture, {}, undefined),
    )
  }

  /** Gives the picture to the core, which stores it under this name when it is told to. */
  async handPictureToCore(name: string): Promise<boolean> {
    const take = async () => {
      // Who asks hides the page now, and then it is drawn once more.
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
      return this.callEngine(pageViewCommands.handPictureToCore, { name }, false)
    }
    return (await pageLayer.takePicture(this.#element, take)) ?? false
  }

  /** The certificate of the server whose page is shown. */
  async getCertificate(): Promise<SslCertificate | undefined> {
    return this.callEngine(pageViewCommands.getCertificate, {}, undefined)
  }

  /** Pages themselves are not told that nobody vouches for their server. */
  async isSecureContext(): Promise<boolean> {
    const isSecure = (await this.evaluateJavascript('isSecureContext')) === true
    return isSecure && !this.isUnverified
  }

  /** The person wanted the page although nobody vouches for its server. */
  get isUnverified(): boolean {
    return this.#events.acceptedCertificates.have(this.getUrl())
  }

  /** Tells an installed script something, as long as the document is there that the script runs in. */
  async tellInstalledScript(news: {
    readonly documentId: string
    readonly scriptId: string
    readonly event: UserScriptEvent
    readonly data: unknown
  }): Promise<void> {
    await this.callEngine(pageViewCommands.tellInstalledScript, news, undefined)
  }

  /** Answers false when the page has to be loaded anew for what has changed. */
  renewInstalledScripts(): Promise<boolean> {
    return this.callEngine(pageViewCommands.renewScripts, {}, true)
  }

  getSettings(): VexlanWebViewSettings {
    return this.#settings
  }

  async setSettings(settings: VexlanWebViewSettings): Promise<void> {
    const { pageZoom: before = 1 } = this.#settings
    const { pageZoom = 1 } = settings
    this.#settings = settings
    const zooming = pageZoom === before || this.#isClosed ? undefined : this.#events.zoom.set(pageZoom)
    await Promise.all([this.callEngine(pageViewCommands.setSettings, { settings }, undefined), zooming])
  }

  /** The engine has given the page another size: that of its site. */
  tellZoomed(pageZoom: number): void {
    if (pageZoom === (this.#settings.pageZoom ?? 1)) return
    this.#settings = { ...this.#settings, pageZoom }
    const details = { settings: this.#settings }
    this.callEngine(pageViewCommands.setSettings, details, undefined).catch(this.ignoreIfClosed)
  }

  /** Gives the page the keyboard, as soon as it can hear it and is `ready`, or what covers it. */
  focus(ready?: Promise<unknown>): void {
    if (pageLayer.focusCover(this.#element)) return
    if (this.#standIn) this.#standIn.focus()
    else if (ready) this.#events.keyboard.giveWhen(ready)
    else this.#events.keyboard.give()
  }

  /** The same for the page that is on its way. */
  focusNext(): void {
    forgetEarlierKeys()
    void this.#events.keyboard.giveAfter(this.#events.untilNextIsSeen())
  }

  /** After a key that might have led to another tab. */
  giveKeyboardBack(): void {
    this.#events.keyboard.giveBack()
  }

  /** Another view of the same document lies over the page, and has the keyboard in its place. */
  set standIn(other: { focus(): void } | undefined) {
    this.#standIn = other
    pageLayer.setReplaced(this.#element, other !== undefined)
  }

  get hasKeyboard(): boolean {
    return document.activeElement === this.#element
  }

  /** Asks the person how. */
  async print(): Promise<void> {
    // A key that is held down asks again and again.
    this.#printing ??= this.#print().finally(() => {
      this.#printing = undefined
    })
    return this.#printing
  }

  async #print(): Promise<void> {
    let isOfWindow = false
    const note = () => {
      isOfWindow = true
    }
    addEventListener('beforeprint', note)
    const hasAsked = await this.#printByEngine()
    removeEventListener('beforeprint', note)
    // It asks about our window when it doesn't know yet that text is selected in the page.
    if (isOfWindow) await callHost(pageViewCommands.closePrintQuestion)
    if (isOfWindow || !hasAsked) this.#element.print()
  }

  async #printByEngine(): Promise<boolean> {
    if (await this.callEngine(pageViewCommands.printFrame, {}, true)) return true
    if (await this.callEngine(pageViewCommands.hasFramesFromElsewhere, {}, false)) await this.#pictureFrames()
    return this.callEngine(pageViewCommands.printWithSelection, {}, false)
  }

  /** Of what wouldn't come to paper by itself. */
  async #pictureFrames(): Promise<void> {
    const picture = await this.takePicture()
    const letGo = picture && (await pageLayer.holdStill(this.#element, picture))
    if (letGo) await this.callEngine(pageViewCommands.pictureFrames, {}, undefined).finally(letGo)
  }

  /** The page prints itself, and stands still until the person has answered how. Several of its frames may say so. */
  async #onPrinting(): Promise<void> {
    if (this.#isPicturing) return
    this.#isPicturing = true
    try {
      await this.#pictureFrames()
      await this.callEngine(pageViewCommands.renewPrintPreview, {}, undefined)
    } finally {
      this.#isPicturing = false
    }
  }

  /** To be told when Control is pressed elsewhere: the wheel means the size of the page then. */
  async takeZoomWheel(): Promise<void> {
    await this.callEngine(pageViewCommands.takeZoomWheel, {}, undefined)
  }

  /** Two fingers have moved apart by the factor, around a point of the window. */
  async pinch(factor: number, { x, y }: { readonly x: number; readonly y: number }): Promise<void> {
    const { left, top, width, height } = this.#element.getBoundingClientRect()
    const place = { x: (x - left) / width, y: (y - top) / height }
    await this.callEngine(pageViewCommands.pinch, { factor, ...place }, undefined)
  }

  /** In a window of their own. */
  async openDeveloperTools(): Promise<void> {
    await this.callEngine(pageViewCommands.openDeveloperTools, {}, undefined)
  }

  placeCover(place: PagePlace | undefined): void {
    pageLayer.placeCover(this.#element, place)
  }

  /** Lays an element with one child over the page and what may stand in its place. */
  cover(cover: HTMLElement | undefined): void {
    pageLayer.cover(this.#element, cover)
  }

  /** To be called when something to press comes over a page that can't answer. */
  drawAnew(): void {
    pageLayer.drawAnew(this.#element)
  }

  readonly setInert = (isInert: boolean): void => pageLayer.setInert(this.#element, isInert)

  getUrl(): string | undefined {
    return this.#events.loads.url
  }

  getTitle(): string | undefined {
    return this.#events.title
  }

  isLoading(): boolean {
    return this.#events.loads.isLoading
  }

  /**
   * Resolves when the load has been handed to the engine, not when the page is there. With a time for it, tells whether
   * the server was silent for so long.
   */
  async loadUrl(request: URLRequest, { silenceMs, place }: LoadOptions = {}): Promise<boolean> {
    if (!(await this.departure.toAddress(request.url))) return false
    return this.callEngine(pageViewCommands.load, { request, silenceMs, place }, false)
  }

  /** Where the page stands in its tab's history. One that has answered to a form is kept there. */
  async noteStep(step: {
    readonly url: string
    readonly place: number
    readonly isAnswer: boolean
  }): Promise<void> {
    await this.callEngine(pageViewCommands.noteStep, step, undefined)
  }

  // Not the protocol's Page.reload: sent to a page view, it reloads our whole window.
  async reload(): Promise<void> {
    if (await this.departure.toSameAddress()) this.#element.reload()
  }

  /** Asks every server anew, whatever the cache holds. */
  async reloadFromOrigin(): Promise<void> {
    await this.callEngine(pageViewCommands.skipCache, {}, undefined)
    await this.reload()
  }

  /** For a page that no longer responds. It counts as lost then, be its process gone or not. */
  async terminate(): Promise<void> {
    this.isTerminated = true
    // The engine spares a page that is about to leave, and one that hangs never does.
    this.stopLoading()
    // Other tabs of the site may live in its process: they are lost only where nothing else helps.
    const ending = { patienceMs: confirmingMs, sparesOthers: false }
    void this.callEngine(pageViewCommands.endBusyScript, ending, undefined).catch(this.ignoreIfClosed)
    const isFree = this.#events.hangWatch.untilAnswered().then(() => true)
    const isStuck = new Promise<boolean>((resolve) => setTimeout(resolve, endingMs, false))
    if (await Promise.race([isFree, isStuck])) this.#events.tellLost({ didCrash: true })
    else await this.callEngine(pageViewCommands.terminate, {}, undefined)
  }

  /** For a page that is about to be left: what it computes is not wanted any more. */
  async endOwnScript(): Promise<void> {
    await this.callEngine(
      pageViewCommands.endBusyScript,
      { patienceMs: confirmingMs, sparesOthers: true },
      undefined,
    )
  }

  stopLoading(): void {
    this.#events.loads.giveUp()
    this.#element.stop()
  }

  async goBack(): Promise<boolean> {
    const { currentIndex = 0, list } = this.lastHistoryUpdate?.history ?? {}
    return (await this.departure.toEntry(list?.[currentIndex - 1])) && this.#element.back()
  }

  /** `entryId` is one of `lastHistoryUpdate`. Unlike steps, it means the same entry whatever has happened since. */
  async goToHistoryEntry(entryId: number): Promise<void> {
    const entry = this.lastHistoryUpdate?.history.list?.find((each) => each.entryId === entryId)
    if (await this.departure.toEntry(entry))
      await this.callEngine(pageViewCommands.goToHistoryEntry, { entryId }, undefined)
  }

  canGoBack(): boolean {
    return (this.lastHistoryUpdate?.history.currentIndex ?? 0) > 0
  }

  /** Tells the page how much of it the window's own screens cover. */
  async setObscuredContentInsets(insets: EdgeInsets): Promise<void> {
    await this.callEngine(pageViewCommands.setObscuredContentInsets, { insets }, undefined)
  }

  /** Room below the end of the page, so that it can be scrolled out from under what covers it. */
  setContentPadding(bottom: number): void {
    this.#events.contentPadding = bottom
    pageLayer.pad(this.#element, bottom)
  }

  /** What sites have stored since then, sign-ins too. Of all pages that share the view's cookies. */
  clearSiteData(sinceMs: number): Promise<void> {
    const kinds = { cookies: true, fileSystems: true, indexedDB: true, localStorage: true } as const
    return this.#element.clearData({ since: sinceMs }, kinds)
  }

  /**
   * Marks all matches in the page and shows one of them, where possible above what is covered; `onFindResultReceived`
   * tells which of how many.
   */
  async findAll(
    find: string,
    { coveredBelow = 0, start = 'new' }: { coveredBelow?: number; start?: SearchStart } = {},
  ): Promise<void> {
    await this.callEngine(pageViewCommands.findAll, { find, coveredBelow, start }, undefined)
  }

  /** What the person has marked where they were last, if it is short enough to look for. */
  async selectedWords(): Promise<string> {
    return wordsToFind(await this.selectedText())
  }

  /** What the person has marked where they were last. */
  async selectedText(): Promise<string> {
    const answer = await this.askPage('selectedText', null, this.#events.keyboard.usedFrame?.frameId)
    return typeof answer === 'string' ? answer : ''
  }

  /** Where the active match stands in the page's place, when it has just been shown. */
  get activeMatch(): MatchMark | undefined {
    return this.#events.activeMatch
  }

  async findNext(forward = true): Promise<void> {
    await this.callEngine(pageViewCommands.findNext, { forward }, undefined)
  }

  async clearMatches(): Promise<void> {
    await this.callEngine(pageViewCommands.clearMatches, {}, undefined)
  }

  /** The match that the person has come to stays selected. */
  async finishFind(): Promise<void> {
    await this.callEngine(pageViewCommands.finishFind, {}, undefined)
  }

  /** Runs in our isolated world of the main frame. A script that fails gives null. */
  async evaluateJavascript(source: string): Promise<unknown> {
    return this.callEngine(pageViewCommands.evaluateJavascript, { source }, null)
  }

  /** Runs the body of an asynchronous function whose parameters are the names given. */
  async callAsyncJavaScript(
    functionBody: string,
    values: Readonly<Record<string, unknown>> = {},
  ): Promise<CallAsyncJavaScriptResult> {
    return this.callEngine(
      pageViewCommands.callAsyncJavaScript,
      { functionBody, arguments: values },
      { value: null },
    )
  }

  /** What the frames in sight say. */
  readFramedTexts(asShown: boolean): Promise<readonly (FramedPdf | FramedText)[]> {
    return this.callEngine(pageViewCommands.readFramedTexts, { asShown }, [])
  }

  /** Where such a PDF can be read, once. */
  openFramedPdf(frameId: string): Promise<string | undefined> {
    return this.callEngine(pageViewCommands.openFramedPdf, { frameId }, undefined)
  }

  /** How much larger or smaller than it takes itself to be the page is drawn: in its own pixels, its reports give places. */
  get drawnScale(): number {
    return this.#events.drawnScale
  }

  /** Answers what our scripts in the page say or ask. The answer of this function removes the handler. */
  onPageMessage(name: string, handle: HandlePageMessage): () => void {
    return this.#events.onPageMessage(name, handle)
  }

  /** Asks one of our scripts in a frame, the main one when none is named. */
  async askPage(name: string, value?: unknown, frameId?: string): Promise<unknown> {
    return this.callEngine(pageViewCommands.askPage, { name, value, frameId }, undefined)
  }

  /** The script runs from the next document on. */
  async addUserScript(userScript: UserScript): Promise<void> {
    await this.callEngine(pageViewCommands.addUserScript, { userScript }, undefined)
  }

  async removeUserScriptsByGroupName(groupName: string): Promise<void> {
    await this.callEngine(pageViewCommands.removeUserScriptsByGroupName, { groupName }, undefined)
  }

  /** Takes the page away for good. Whatever is still under way ends without a word. */
  close(): void {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#events.opened.resolve()
    this.#events.hangWatch.follow(false)
    this.protection.close()
    this.menu.close()
    this.#leavePartition()
    this.closing.end(() => this.#remove())
  }

  #remove(): void {
    this.#events.dialogs.end()
    this.#events.close()
    unlinkPage(this.id)
    pageLayer.close(this.#element)
    void callHost(pageViewCommands.close, { viewId: this.id })
  }

  /** A command that waits until the engine has the view. On a closed view it does nothing and gives the value given. */
  async callEngine<T extends { readonly viewId: number }, G>(
    command: ChannelMethod<T, G>,
    details: Omit<T, 'viewId'>,
    whenClosed: G,
  ): Promise<G> {
    if (!this.#isAnnounced || !commandsForFirstPage.has(command)) await this.#events.opened.promise
    if (this.#isClosed) return whenClosed
    try {
      return await callHost(command, { ...details, viewId: this.id } as T)
    } catch (error) {
      if (this.#isClosed) return whenClosed
      throw error
    }
  }

  /** For what was under way when the view closed. Every other failure is a fault of ours. */
  ignoreIfClosed = (error: unknown): void => {
    if (this.#isClosed) return
    // The text of an error may tell where a private page stands.
    logError('page_view_failed', this.#settings.incognito ? undefined : error, 'VexlanWebViewController')
  }
}

function settingsFor(
  callbacks: Partial<WebViewEvents>,
  initialSettings: VexlanWebViewSettings | undefined,
): VexlanWebViewSettings {
  const settings = webViewSettings(initialSettings)
  return {
    ...settings,
    // Whoever gives a callback wants it called, unless the settings say otherwise.
    useShouldOverrideUrlLoading:
      settings.useShouldOverrideUrlLoading ??
      !!(callbacks.shouldOverrideUrlLoading ?? callbacks.onNavigationRequest),
    useOnNavigationResponse: settings.useOnNavigationResponse ?? !!callbacks.onNavigationResponse,
    useOnDownloadStart: settings.useOnDownloadStart ?? !!callbacks.onDownloadStartRequest,
  }
}

// Numbers start anew with every document, so what an earlier one left behind never meets a new view.
let lastViewId = Math.floor(performance.timeOrigin)

export function openWebView(params: WebViewParams = {}): VexlanWebViewController {
  return new VexlanWebViewController(++lastViewId, params)
}
