import { siteForLog } from '../../../protocol/log/log_sites.ts'
import { longest } from '../../../protocol/page_lengths.ts'
import type {
  WebHistory,
  WebHistoryItem,
  WebResourceError,
  WebResourceRequest,
} from '../../../protocol/web_view/web_view.ts'
import { isWebAddress, isWebScheme } from '../../platform/link_checks.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { WebViewEvents } from '../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'
import { followEngine, type HistoryChange } from './engine_history.ts'
import { resolveInternalPage } from './internal_pages.ts'
import { failureAsleep, isUnanswered, otherWay, PageLoadFailure } from './load_failure.ts'
import {
  append,
  changeEntry,
  currentEntry,
  currentUrl,
  moveTo,
  type TabHistoryEntry,
  type TabNavigationHistory,
  withoutOldest,
} from './navigation_history.ts'
import { cleanNavigationText, isSameNavigationTarget } from './navigation_targets.ts'
import { ownPageLoads } from './own_page_loads.ts'
import { PageArrivals } from './page_arrivals.ts'
import { type Destination, PageErrand, type PageRequest } from './page_errand.ts'
import { StoredHistory } from './stored_history.ts'
import { logTabStep, logTabWarning } from './tab_log.ts'
import { type BrowserTabState, pageOf, shownUrl } from './tab_state.ts'

/**
 * Where a tab stands and how it gets elsewhere. The engine decides what is a step: the history changes when it tells
 * of one, and until then the tab's `url` says what is on its way.
 */
export class TabNavigation {
  readonly stored: StoredHistory
  readonly #tab: BrowserTabRuntime
  readonly #arrivals = new PageArrivals()
  /** The engine's list as it was told last; none of a page that has shown nothing yet. */
  #list: WebHistory | undefined
  readonly #errand = new PageErrand()
  /** The page that is there is that of a failed load. */
  #failure: PageLoadFailure | undefined
  /** It was opened by a page, which may have written something into it. */
  #isWindowOfPage = false
  /** What is on its way into such a window, which has been nowhere yet. */
  #firstUrl: string | undefined
  #wishes = 0

  constructor(tab: BrowserTabRuntime) {
    this.#tab = tab
    this.stored = new StoredHistory(tab)
  }

  /** The person has asked for another page than the one that is still there. */
  get isLeaving(): boolean {
    return this.#errand.isSent
  }

  /** Whether what the tab stands for is there, and not only on its way. */
  get hasArrived(): boolean {
    return !this.#errand.isAwaited
  }

  /** What was asked for and has not come yet. */
  get requested(): PageRequest | undefined {
    return this.#errand.requested
  }

  /** Goes where the person was going, should the page that is still there be lost. */
  get unfinishedWish(): (() => void) | undefined {
    const { requested, aim } = this.#errand
    if (requested) return () => void this.load(requested)
    const isElsewhere = aim !== undefined && aim !== this.#tab.state.history.currentIndex
    return isElsewhere ? () => this.goToEntry(aim) : undefined
  }

  /**
   * The window is about to go. What the person waits for, such as a page behind a sign-in, has not come yet and is no step
   * of the history, but it is where they want to find the tab.
   */
  async storeWish(): Promise<void> {
    const { requested, hasCommitted } = this.#errand
    const url = requested?.url ?? (this.#emptyUrl && !hasCommitted ? this.#firstUrl : undefined)
    const isRefused = this.#tab.state.error !== undefined
    if (url !== undefined && !isRefused) this.stored.write([{ kind: 'append', url }])
    await this.stored.written()
  }

  /** For a wish that takes its time: the answer tells whether the person has wanted nothing else of the tab since. */
  newWish(): () => boolean {
    this.#wishes++
    return this.sameWish()
  }

  /** For what comes of an earlier wish, or of a page: the answer tells the same. */
  sameWish(): () => boolean {
    const wish = this.#wishes
    return () => wish === this.#wishes && !this.#tab.lifetime.aborted
  }

  /** Loads a web page. Answers false for every other kind of address, whoever asks. */
  load(request: PageRequest): boolean {
    const url = URL.parse(request.url.trim())
    if (!url || !isWebScheme(url.protocol.slice(0, -1)) || url.hostname === '') return false
    this.#leave(url.href, () => {
      this.#tab.update({ url: url.href })
      this.#send({ requested: { ...request, url: url.href } }, url.href)
    })
    return true
  }

  /** One of our own pages may hold what the person has typed there. All others go at once. */
  #leave(url: string | undefined, go: () => void): void {
    const isWanted = this.newWish()
    const asking = ownPageLoads.get(pageOf(this.#tab.state))?.mayLeave?.(this.#tab, url)
    if (asking) void asking.then((isAgreed) => isAgreed && isWanted() && go())
    else go()
  }

  /** Says in the page's place why nothing can come of an address. Back leads to what was there. */
  refuse(request: PageRequest, error: WebResourceError): void {
    this.#leave(request.url, () => {
      this.#abandonErrand()
      this.#errand.begin({ requested: request })
      const failure = new PageLoadFailure({ url: request.url, isForMainFrame: true }, error)
      this.#tab.update({ ...atRest, url: request.url, error: failure })
    })
  }

  /** One of our own pages: a step of the tab that its live page knows nothing of. */
  showOwnPage(url: string): void {
    this.#leave(url, () => this.#enterOwnPage(url))
  }

  #enterOwnPage(url: string): void {
    this.#abandonErrand()
    const { history } = this.#tab.state
    if (currentUrl(history) !== url) this.#change(append(history, { url }), [{ kind: 'append', url }])
    this.#tab.update(atRest)
  }

  /**
   * Where in the history that will stand which the page was sent for; nothing for a new step. To be asked before it has
   * come.
   */
  get comingPlace(): number | undefined {
    // The page that is there is none that anybody could go back to.
    return this.#errand.aim ?? (this.#failure && this.#tab.state.history.currentIndex)
  }

  /** What the page was sent for has come, and one of our own pages shows it. The live page stays as it was. */
  showArrived(
    { url, title }: { readonly url: string; readonly title: string },
    place: number | undefined,
  ): void {
    this.newWish()
    this.#errand.end()
    this.#arrivals.onOwnPage()
    const { history } = this.#tab.state
    const isThere = place !== undefined && history.entries[place] !== undefined
    const entered = isThere
      ? changeEntry(moveTo(history, place), place, {
          url,
          engineId: undefined,
          isUnanswered: undefined,
          isAnswerLost: undefined,
        })
      : append(history, { url })
    const index = entered.currentIndex ?? 0
    const moved: HistoryChange[] = isThere
      ? [
          { kind: 'address', index, url },
          { kind: 'position', index },
        ]
      : [{ kind: 'append', url }]
    this.#change(changeEntry(entered, index, { title }), [
      ...moved,
      { kind: 'title', index, title },
      {
        kind: 'visit',
        index,
        navigation: this.#arrivals.navigation,
        isWaking: this.#arrivals.isWaking,
      },
    ])
    this.#tab.update(atRest)
  }

  /** The page of our own that the tab shows has gone on by itself. Back leads away from a new step only. */
  moveOwnPage(url: string, { isNewStep }: { readonly isNewStep: boolean }): void {
    if (isNewStep) {
      this.newWish()
      this.#enterOwnPage(url)
      return
    }
    const { history } = this.#tab.state
    const { currentIndex: index } = history
    if (index !== undefined)
      this.#change(changeEntry(history, index, { url }), [{ kind: 'address', index, url }])
  }

  /** The page of our own that the tab shows has found out what it is called. */
  nameOwnPage(title: string): void {
    const { history } = this.#tab.state
    const { currentIndex: index } = history
    const entry = index === undefined ? undefined : history.entries[index]
    const text = entry && cleanNavigationText(title, entry.url)
    if (index === undefined || !entry || text === undefined || text === entry.title) return
    this.#change(changeEntry(history, index, { title: text }), [{ kind: 'title', index, title: text }])
  }

  /** What has come for a step is not the answer to a form that was there, and that can't come again. */
  async loseAnswer({ place, url }: { readonly place: number; readonly url: string }): Promise<void> {
    await this.catchingUp
    const { history } = this.#tab.state
    const isLeft = this.#errand.isSent || history.currentIndex !== place
    if (isLeft || this.#isCovered) return
    this.#change(changeEntry(history, place, { url, isAnswerLost: true }), [
      { kind: 'address', index: place, url },
    ])
    this.#tab.putToSleep()
  }

  /** What the page of our own shows has been found, without the live page. */
  noteVisit(): void {
    const { currentIndex: index } = this.#tab.state.history
    this.#arrivals.onOwnPage()
    // What was deleted from the history doesn't come back with its tab.
    const visit = { kind: 'visit', navigation: this.#arrivals.navigation, isWaking: true } as const
    if (index !== undefined) this.stored.write([{ ...visit, index }])
  }

  /** What one of our own pages shows is fetched anew. A page that comes instead is seen in its place. */
  loadBehindOwnPage(url: string): void {
    const { currentIndex: index } = this.#tab.state.history
    if (index === undefined) return
    this.newWish()
    this.#send({ reopened: { index, url, hasCommitted: false, isBehind: true } }, url)
  }

  /** A page that has just been opened shows where the tab stands. */
  openCurrentEntry(): void {
    const { state } = this.#tab
    if (state.history.currentIndex !== undefined && pageOf(state) === 'webView') {
      this.#reopen(state.history.currentIndex)
    }
  }

  /** A window that a page has opened loads by itself what the tab was made for. */
  expectOpenedWindow(url: string): void {
    const { currentIndex: index } = this.#tab.state.history
    if (index !== undefined) this.#errand.begin({ reopened: { index, url, hasCommitted: false } })
    else this.#tab.update({ url })
    this.#isWindowOfPage = true
  }

  /** A page that has just come is no step of the history yet: whoever goes back waits until it is one. */
  get catchingUp(): Promise<void> | undefined {
    return this.#isCovered ? undefined : this.#tab.page?.historyReading
  }

  /** Whether the page that the tab gets next may want back to one of an extension. */
  get followsExtension(): boolean {
    const { entries, currentIndex = -1 } = this.#tab.state.history
    const before = entries[this.#errand.requested ? currentIndex : this.#aim - 1]
    return before !== undefined && resolveInternalPage(before.url) === 'extension'
  }

  /** All that lies on that side of where the tab stands, the nearest first. */
  stepsTowards(direction: -1 | 1): readonly TabHistoryEntry[] {
    const { entries } = this.#tab.state.history
    if (direction === 1) return entries.slice(this.#aim + 1)
    const wanted = entries
      .slice(0, this.#aim)
      .filter(({ engineId }) => !this.#tab.page?.isPassedEntry(engineId))
    return wanted.toReversed()
  }

  canGo(steps: -1 | 1): boolean {
    if (steps === -1 && this.#errand.requested) return true
    if (steps === -1 && this.#isOffRecord) return this.#tab.page?.canGoBack() ?? false
    return this.#tab.state.history.entries[this.#indexAfter(steps)] !== undefined
  }

  go(steps: -1 | 1): void {
    this.newWish()
    // The page that is still there is one step back from the one that was asked for.
    if (steps === -1 && this.#errand.requested) this.#stay()
    else if (this.catchingUp) void this.#goAfter(this.catchingUp, steps)
    else if (steps === -1 && this.#isOffRecord) void this.#tab.page?.goBack()
    else this.goToEntry(this.#indexAfter(steps))
  }

  async #goAfter(catchingUp: Promise<void>, steps: -1 | 1): Promise<void> {
    await catchingUp
    // Who has asked for something else meanwhile wants that.
    if (!this.#errand.requested && !this.#isCovered) this.go(steps)
  }

  goToEntry(index: number): void {
    const entry = this.#tab.state.history.entries[index]
    if (entry) this.#leave(entry.url, () => this.#goToEntry(index))
  }

  #goToEntry(index: number): void {
    const { page, state } = this.#tab
    const entry = state.history.entries[index]
    if (!entry || index === this.#aim) return
    const { engineId } = entry
    const isOwnPage = resolveInternalPage(entry.url) !== 'webView'
    const isLeft = this.#errand.isUnderWay && !this.#errand.isBehind
    const isThere = engineId !== undefined && engineId === this.#shown?.entryId && !isLeft
    if (this.#errand.isSent && index === state.history.currentIndex) {
      this.#stay()
    } else if (isOwnPage || isThere) {
      this.#abandonErrand()
      this.#change(moveTo(state.history, index), [{ kind: 'position', index }])
      this.#tab.update({ ...atRest, error: isOwnPage ? undefined : this.#problem })
    } else if (!page || engineId === undefined) {
      this.#reopen(index)
    } else {
      this.#errand.begin({ step: index })
      this.#tab.update({ url: entry.url, error: undefined })
      page.goToHistoryEntry(engineId).catch(() => {
        if (this.#errand.isStepTo(index)) this.#reopen(index)
      })
    }
  }

  async reload({ fromOrigin = false } = {}): Promise<void> {
    this.newWish()
    await this.catchingUp
    const { page, state } = this.#tab
    const ownPage = ownPageLoads.get(pageOf(state))
    if (ownPage) this.#leave(undefined, () => ownPage.reload(this.#tab))
    const isRefused = this.#errand.requested && state.error
    if (pageOf(state) !== 'webView' || isRefused) return
    const failed = this.#failure?.request
    const isFailedThere = !failed || isSameNavigationTarget(this.#shown?.url, failed.url)
    if (this.#unanswered) this.openCurrentEntry()
    else if (!page) this.#tab.openPage()
    // One that the person has refused, as its certificate was wrong, is none that the engine would reload.
    else if (!isFailedThere && (failed.method ?? 'GET') === 'GET') this.load({ url: failed.url })
    // Its first document has never come: the engine would reload nothing.
    else if (!this.#shown && this.#errand.requested) this.load(this.#errand.requested)
    else if (!this.#shown && state.history.currentIndex !== undefined) this.openCurrentEntry()
    else await (fromOrigin ? page.reloadFromOrigin() : page.reload())
  }

  /**
   * An address that failed with encryption gives no page without it either, but a file, say. The tab is again where the
   * person asked for it, and not at what the engine says of the failure. Answers whether it was so.
   */
  leaveFailedWay(): boolean {
    const { reopened } = this.#errand
    const before = reopened?.isFallback && !reopened.hasCommitted ? reopened.index - 1 : -1
    if (before < 0) return false
    this.#errand.end()
    this.#goToEntry(before)
    return true
  }

  stop(): void {
    ownPageLoads.get(pageOf(this.#tab.state))?.stop(this.#tab)
    this.#tab.page?.stopLoading()
    this.#settle()
  }

  /** Where the tab stands, and not where its page has been sent. */
  #stay(): void {
    const { history } = this.#tab.state
    const isLacking = !this.#shown && resolveInternalPage(currentUrl(history)) === 'webView'
    // A tab that has just woken has had no time for its page.
    if (isLacking && history.currentIndex !== undefined) this.#reopen(history.currentIndex)
    else this.stop()
  }

  /** A navigation was refused before it began. */
  onRefused(): void {
    if (this.#errand.isUnderWay) this.stop()
  }

  /** The page has gone, and with it all that the engine knew. */
  forgetPage(): void {
    this.#list = undefined
    this.#arrivals.onPageGone()
    this.#errand.end()
    this.#failure = undefined
    this.#isWindowOfPage = false
    const { history } = this.#tab.state
    const entries = history.entries.map(({ engineId: _, ...entry }) => entry)
    const asleep = { ...history, entries }
    this.#tab.update({ ...atRest, history: asleep, error: failureAsleep(asleep) })
  }

  get events(): Partial<WebViewEvents> {
    return {
      onLoadStart: (_, url = '') => this.#onLoadStart(url),
      onPageCommitVisible: (_, url = '') => {
        this.#arrivals.onPage()
        this.#uncover(url)
        this.#failure = undefined
        // The one before may still come after another has been asked for.
        if (this.#errand.isUnbegun) return
        this.#onCommit()
        this.#showNewPage(url)
      },
      onProgressChanged: (_, progress) => {
        if (this.#tab.state.isLoading) this.#tab.update({ progress })
      },
      onLoadStop: (_, url) => this.#onLoadStop(url),
      onReceivedError: (_, request, error) => this.#onLoadFailure(request, error),
      onReceivedHttpError: (_, { url, isForMainFrame }, { statusCode }) => {
        if (isForMainFrame) this.#log(`http_response_kept_in_webview statusCode=${statusCode}`, url)
      },
      onWentBack: () => void this.#goOutOfEngine(),
      onTitleChanged: (page, title) => this.#onTitle(page, title),
      onUpdateVisitedHistory: (page) => this.#onHistory(page),
    }
  }

  /** Its page has gone back to what was there before it. */
  async #goOutOfEngine(): Promise<void> {
    await this.catchingUp
    this.goToEntry(this.#tab.state.history.entries.findIndex(isInEngine) - 1)
  }

  #send(destination: Destination, url: string): void {
    this.#errand.begin(destination)
    this.#tab.update(loadBegins)
    const { requested, reopened } = this.#errand
    const { referrer } = requested ?? {}
    const headers = referrer === undefined ? {} : { headers: { Referer: referrer } }
    const insecureUrl = url.startsWith('https:') ? requested?.fallbackUrl : undefined
    const place = reopened?.isBehind || reopened?.isFallback ? undefined : reopened?.index
    const loading = this.#tab
      .ensurePage(url)
      .loadUrl({ url, ...headers }, { place, silenceMs: insecureUrl === undefined ? undefined : silenceMs })
    const isStillWanted = () => requested !== undefined && this.#errand.requested === requested
    loading
      .then((isSilent) => {
        if (!isSilent || insecureUrl === undefined || !isStillWanted()) return
        this.#send({ requested: { ...requested, url: insecureUrl, fallbackUrl: url } }, insecureUrl)
      })
      .catch((error) => {
        logTabWarning(this.#tab, `load_refused tabId=${this.#tab.id}`, error)
        if (requested && isStillWanted()) this.refuse(requested, { type: 'BAD_URL', description: '' })
        else this.stop()
      })
  }

  #reopen(index: number): void {
    const { history } = this.#tab.state
    const { url, isUnanswered, isAnswerLost } = history.entries[index] ?? {}
    if (url === undefined) return
    if (isUnanswered || isAnswerLost) {
      this.#abandonErrand()
      const left = changeEntry(moveTo(history, index), index, { engineId: undefined })
      this.#change(left, [{ kind: 'position', index }])
      this.#tab.update({ ...atRest, error: failureAsleep(left) })
      return
    }
    this.#tab.update({ url })
    this.#send({ reopened: { index, url, hasCommitted: false } }, url)
  }

  #onLoadStart(url: string): void {
    this.#arrivals.onLoadStart()
    if (this.#isCovered || isBlank(url)) return
    this.#errand.hasCommitted = false
    if (this.#emptyUrl && isWebAddress(url)) this.#firstUrl = url
    this.#log('load_start', url)
    // No address: until the new page is there, only the person can have another one shown than that of the old.
    this.#tab.update(loadBegins)
  }

  #onCommit(): void {
    this.#failure = undefined
    this.#errand.onCommit()
  }

  #showNewPage(url: string): void {
    if (this.#isCovered || isBlank(url)) return
    this.#tab.update({ url, favicon: undefined, faviconUrl: undefined })
  }

  #onLoadStop(url: string | undefined): void {
    this.#arrivals.onLoadStop()
    // No page has come, be it that there is a file.
    if (this.#errand.isBehind) this.#settle()
    if (this.#errand.fallback) return
    this.#log('load_stop', url)
    if (!this.#errand.hasCommitted && this.#errand.requested) this.#stay()
    else if (!this.#errand.hasCommitted) this.#settle()
    if (this.#isCovered || this.#errand.isSent) return
    this.#tab.update({ isLoading: false, progress: this.#failure ? 0 : 100, error: this.#problem })
  }

  /** What was fetched behind one of our own pages is a page itself. */
  #uncover(url: string): void {
    if (this.#errand.isBehind) this.#tab.update({ url })
  }

  #onLoadFailure(request: WebResourceRequest, error: WebResourceError): void {
    if (!request.isForMainFrame) return
    this.#uncover(request.url)
    this.#arrivals.onFailure()
    this.#log(`load_failed type=${error.type}`, request.url)
    const { requested } = this.#errand
    const url = requested && otherWay(requested, request, error)
    this.#onCommit()
    if (url !== undefined) {
      this.#errand.fallback = { failedUrl: request.url, url }
      return
    }
    this.#failure = new PageLoadFailure(request, error)
    if (this.#isCovered) return
    this.#showNewPage(request.url)
    this.#tab.update({ isLoading: false, progress: 0, error: this.#failure })
  }

  #onTitle(page: VexlanWebViewController, title: string | undefined): void {
    const { history } = this.#tab.state
    if (this.#emptyUrl) this.#tab.update({ firstTitle: cleanNavigationText(title, this.#emptyUrl) })
    const index = history.entries.findIndex(({ engineId }) => engineId === this.#shown?.entryId)
    const entry = history.entries[index]
    if (!entry || entry.engineId === undefined || entry.url !== page.getUrl()) return
    const text = cleanNavigationText(title, entry.url)
    if (text === undefined || text === entry.title) return
    this.#change(changeEntry(history, index, { title: text }), [{ kind: 'title', index, title: text }])
  }

  #onHistory(page: VexlanWebViewController): void {
    const now = page.lastHistoryUpdate?.history
    if (!now) return
    const wanted = this.#errand.requested?.url ?? this.#errand.reopened?.url
    this.#follow(now)
    // It may have come while nobody knew the entry yet.
    this.#onTitle(page, page.getTitle())
    // Another place in the same page: nothing else will tell that it was reached.
    if (this.#errand.isSent && !page.isLoading() && this.#engineAddress === wanted) {
      this.#onCommit()
      this.#onLoadStop(wanted)
    }
    this.#showEngineAddress()
    this.#loadFallback()
  }

  #follow(now: WebHistory): void {
    const { comingEntry: reopened, aim } = this.#errand
    const { navigation, isWaking, latest: arrival } = this.#arrivals
    const isCovered = this.#isCovered
    const report = { before: this.#list, now, navigation, isWaking, arrival, reopened, aim, isCovered }
    const { history, changes, hasReopened } = followEngine(this.#tab.state.history, report)
    this.#list = now
    if (arrival === 'page') this.#arrivals.latest = undefined
    this.#errand.onListed({ hasReopened })
    const isNewStep = changes.some(({ kind }) => kind === 'append')
    this.#change(this.#noteAnswer(history, isNewStep), changes)
  }

  /** An answer from the form's own address takes the form's place: that may be asked for anew. */
  #noteAnswer(history: TabNavigationHistory, isNewStep: boolean): TabNavigationHistory {
    const shown = this.#shown?.entryId
    const index = history.entries.findIndex(({ engineId }) => engineId !== undefined && engineId === shown)
    const { isUnanswered: wasMissing = false } = history.entries[index] ?? {}
    // A window that was opened for the answer has a step for it from the beginning.
    const isFirst = this.#tab.state.history.entries[index]?.engineId === undefined
    const isOwnStep = isNewStep || isFirst || wasMissing
    const isMissing = this.#failure !== undefined && isUnanswered(this.#failure) && isOwnStep
    return isMissing === wasMissing
      ? history
      : changeEntry(history, index, { isUnanswered: isMissing || undefined })
  }

  /** The answer to a form for which the live page has no place any more. */
  get #unanswered(): PageLoadFailure | undefined {
    const { history } = this.#tab.state
    // Until the page that has come is listed, the tab still stands at the answer that it has left.
    if (this.catchingUp) return undefined
    return currentEntry(history)?.engineId === undefined ? failureAsleep(history) : undefined
  }

  /** Why there is nothing to see where the tab stands. */
  get #problem(): PageLoadFailure | undefined {
    return this.#unanswered ?? this.#failure
  }

  /** The current entry says it, but for pages that no history takes, such as those that a script has made up. */
  #showEngineAddress(): void {
    if (this.#isCovered || this.#errand.isSent || !this.#errand.hasCommitted) return
    const isUnlisted = this.#isOffRecord || this.#shown?.url === ''
    const url = isUnlisted ? this.#engineAddress : this.#emptyUrl
    const isTransient = isBlank(url) && this.#tab.state.history.entries.length > 0
    this.#tab.update({ url: isTransient ? undefined : url })
  }

  get #emptyUrl(): string | undefined {
    return this.#isWindowOfPage && this.#tab.state.history.entries.length === 0 ? 'about:blank' : undefined
  }

  /** In the place of the address that failed. */
  #loadFallback(): void {
    const { currentIndex: index } = this.#tab.state.history
    const { fallback } = this.#errand
    if (!fallback || index === undefined) return
    const { failedUrl, url } = fallback
    if (isSameNavigationTarget(this.#shown?.url, failedUrl))
      this.#send({ reopened: { index, url, hasCommitted: false, isFallback: true } }, url)
  }

  /** What was on its way has not come: the tab stands where its page stands. */
  #settle(): void {
    if (this.leaveFailedWay()) return
    this.#errand.end()
    // A page that has just come is no step yet: without its address, the step before it would be shown for good.
    const url = this.catchingUp && this.#tab.page?.getUrl()
    this.#tab.update({ ...atRest, url: url ?? this.#emptyUrl })
    if (!this.#isCovered) this.#tab.update({ error: this.#problem })
    if (!url) this.#showEngineAddress()
  }

  /** What was on its way is not wanted any more. */
  #abandonErrand(): void {
    if (this.#errand.isSent || !this.#errand.hasCommitted) this.#tab.page?.stopLoading()
    this.#errand.end()
  }

  #change(history: BrowserTabState['history'], changes: readonly HistoryChange[]): void {
    const count = history.entries.length - longest.tabHistory
    if (count <= 0) {
      this.#tab.update({ history })
      this.stored.write(changes)
      return
    }
    this.#tab.update({ history: withoutOldest(history, count) })
    this.stored.write([...changes, { kind: 'forgetOldest', count }])
    this.#errand.forgetOldest(count)
  }

  /** One of our own pages is shown in place of the live one. */
  get #isCovered(): boolean {
    return pageOf(this.#tab.state) !== 'webView'
  }

  /** The index of the entry that the tab stands at, or will in a moment. */
  get #aim(): number {
    return this.#errand.aim ?? this.#tab.state.history.currentIndex ?? 0
  }

  #indexAfter(steps: -1 | 1): number {
    const { page, state } = this.#tab
    let index = this.#aim + steps
    while (steps === -1 && page?.isPassedEntry(state.history.entries[index]?.engineId)) index--
    return index
  }

  /** The page shows what no history takes. */
  get #isOffRecord(): boolean {
    const { entries } = this.#tab.state.history
    const shown = this.#shown
    return !!shown && !this.#isCovered && !entries.some(({ engineId }) => engineId === shown.entryId)
  }

  /** The list lacks an address that is too long for it. */
  get #engineAddress(): string | undefined {
    return this.#shown?.url || this.#tab.page?.getUrl()
  }

  get #shown(): WebHistoryItem | undefined {
    return this.#list?.list?.[this.#list.currentIndex ?? -1]
  }

  #log(event: string, url: string | undefined): void {
    const { id, page, state } = this.#tab
    const view = `tabId=${id} viewId=${page?.id ?? '<none>'}`
    logTabStep(this.#tab, `${event} ${view} url=${siteForLog(url)} shown=${siteForLog(shownUrl(state))}`)
  }
}

/** A server that takes the call and says nothing mostly speaks no encryption. */
const silenceMs = 3000
const loadBegins = { isLoading: true, progress: 0, error: undefined } as const
const atRest = { url: undefined, isLoading: false, progress: 0, error: undefined } as const

function isInEngine({ engineId }: TabHistoryEntry): boolean {
  return engineId !== undefined
}

function isBlank(url: string | undefined): boolean {
  return url === 'about:blank'
}
