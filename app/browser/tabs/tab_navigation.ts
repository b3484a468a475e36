import type { WebHistory, WebResourceError, WebResourceRequest } from '../../../protocol/web_view/web_view.ts'
import { isWebScheme } from '../../shell/link_checks.ts'
import { reportUiError } from '../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { WebViewEvents } from '../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'
import { followEngine, type HistoryChange, type ReopenedEntry } from './engine_history.ts'
import { resolveInternalPage } from './internal_pages.ts'
import { insecureFallback, PageLoadFailure } from './load_failure.ts'
import { append, canStep, changeEntry, currentUrl, moveTo } from './navigation_history.ts'
import { cleanNavigationText } from './navigation_targets.ts'
import { StoredHistory } from './stored_history.ts'
import { logTabStep, siteForLog } from './tab_log.ts'
import { type BrowserTabState, pageOf, shownUrl } from './tab_state.ts'

/** What a tab is asked to show. */
export interface PageRequest {
  readonly url: string
  /** The same page without encryption, for a host that was typed without a scheme and does not answer otherwise. */
  readonly fallbackUrl?: string | undefined
}

/**
 * Where a tab stands and how it gets elsewhere. The engine decides what is a step: the history changes when it tells
 * of one, and until then the tab's `url` says what is on its way.
 */
export class TabNavigation {
  readonly stored: StoredHistory
  readonly #tab: BrowserTabRuntime
  /** The engine's list as it was told last; none of a page that has shown nothing yet. */
  #list: WebHistory | undefined
  #reopened: ReopenedEntry | undefined
  /** The engine's number of the entry that a step under way leaves. */
  #leaving: number | undefined
  /** What the window itself has asked for and what has not come yet. */
  #requested: PageRequest | undefined
  /** Whether the load under way has given a document, be it only that of an error. */
  #hasCommitted = true
  /** The page that is there is that of a failed load. */
  #failure: PageLoadFailure | undefined

  /** To be loaded once the engine has listed the address that failed. */
  #fallbackUrl: string | undefined

  constructor(tab: BrowserTabRuntime) {
    this.#tab = tab
    this.stored = new StoredHistory(tab)
  }

  /** Loads a web page. Answers false for every other kind of address, whoever asks. */
  load(request: PageRequest): boolean {
    const url = URL.parse(request.url.trim())
    if (!url || !isWebScheme(url.protocol.slice(0, -1)) || url.hostname === '') return false
    this.#requested = { ...request, url: url.href }
    this.#tab.update({ ...loadBegins, url: url.href })
    this.#startLoad(url.href)
    return true
  }

  /** One of our own pages: a step of the tab that its live page knows nothing of. */
  showOwnPage(url: string): void {
    this.#abandonLoad()
    const { history } = this.#tab.state
    if (currentUrl(history) !== url) this.#change(append(history, { url }), [{ kind: 'append', url }])
    this.#tab.update(atRest)
  }

  /** A page that has just been opened shows where the tab stands. */
  openCurrentEntry(): void {
    const { state } = this.#tab
    const { currentIndex } = state.history
    if (currentIndex === undefined || pageOf(state) !== 'webView') return
    this.#reopen(currentIndex)
  }

  /** A window that a page has opened loads by itself what the tab was made for. */
  expectOpenedWindow(url: string): void {
    const { currentIndex: index } = this.#tab.state.history
    if (index === undefined) this.#tab.update({ url })
    else this.#reopened = { index, url }
  }

  canGo(steps: -1 | 1): boolean {
    return canStep(this.#tab.state.history, steps)
  }

  go(steps: -1 | 1): void {
    const { currentIndex = 0 } = this.#tab.state.history
    // What was typed last has not come: the page from before is a step back.
    if (steps === -1 && this.#requested && !this.#hasCommitted) this.stop()
    else this.goToEntry(currentIndex + steps)
  }

  goToEntry(index: number): void {
    const { history } = this.#tab.state
    const entry = history.entries[index]
    if (!entry || index === history.currentIndex) return
    this.#abandonLoad()
    const shown = this.#shownEngineId
    this.#change(moveTo(history, index), [{ kind: 'position', index }])
    this.#tab.update(atRest)
    if (resolveInternalPage(entry.url) === 'webView') this.#showEntry(index, shown)
  }

  #showEntry(index: number, shown: number | undefined): void {
    const { page, state } = this.#tab
    const engineId = state.history.entries[index]?.engineId
    if (!page || engineId === undefined) {
      this.#reopen(index)
    } else if (engineId === shown) {
      // One of our own pages lay over it.
      this.#tab.update({ error: this.#failure })
    } else {
      this.#leaving = shown
      page.goToHistoryEntry(engineId).catch(() => {
        if (this.#tab.state.history.currentIndex === index) this.#reopen(index)
      })
    }
  }

  async reload({ fromOrigin = false } = {}): Promise<void> {
    const { page, state } = this.#tab
    if (pageOf(state) !== 'webView') return
    if (!page) return void this.#tab.openPage()
    await (fromOrigin ? page.reloadFromOrigin() : page.reload())
  }

  stop(): void {
    this.#tab.page?.stopLoading()
    this.#tab.update({ isLoading: false, progress: 0 })
    this.#settle()
  }

  /** The page has gone, and with it all that the engine knew. */
  forgetPage(): void {
    this.#list = undefined
    this.#reopened = undefined
    this.#leaving = undefined
    this.#requested = undefined
    this.#failure = undefined
    this.#hasCommitted = true
    const { history } = this.#tab.state
    const entries = history.entries.map(({ engineId: _, ...entry }) => entry)
    this.#tab.update({ ...atRest, history: { ...history, entries } })
  }

  get events(): Partial<WebViewEvents> {
    return {
      onLoadStart: (_, url = '') => this.#onLoadStart(url),
      onPageCommitVisible: () => this.#onCommit(),
      onProgressChanged: (_, progress) => {
        if (this.#tab.state.isLoading) this.#tab.update({ progress })
      },
      onLoadStop: (_, url) => this.#onLoadStop(url),
      onReceivedError: (_, request, error) => this.#onLoadFailure(request, error),
      onReceivedHttpError: (_, { url, isForMainFrame }, { statusCode }) => {
        if (isForMainFrame)
          this.#log('http_response_kept_in_webview', `${siteForLog(url)} statusCode=${statusCode}`)
      },
      onTitleChanged: (page, title) => this.#onTitle(page, title),
      onUpdateVisitedHistory: (page) => this.#followEngine(page.lastHistoryUpdate?.history),
    }
  }

  /** A navigation was refused before it began. */
  onRefused(): void {
    if (!this.#tab.state.isLoading || this.#requested) this.#settle()
  }

  #startLoad(url: string): void {
    this.#hasCommitted = false
    this.#tab
      .ensurePage()
      .loadUrl({ url })
      .catch((error) => {
        reportUiError(error)
        this.stop()
      })
  }

  #reopen(index: number): void {
    const url = this.#tab.state.history.entries[index]?.url
    if (url === undefined) return
    this.#reopened = { index, url }
    this.#tab.update(loadBegins)
    this.#startLoad(url)
  }

  #onLoadStart(url: string): void {
    if (this.#isCovered || isBlank(url)) return
    this.#hasCommitted = false
    this.#log('load_start', siteForLog(url))
    const { faviconRevision } = this.#tab.state
    this.#tab.update({ ...loadBegins, url, favicon: undefined, faviconRevision: faviconRevision + 1 })
  }

  #onCommit(): void {
    this.#hasCommitted = true
    this.#failure = undefined
    this.#requested = undefined
    if (this.#reopened) this.#reopened = { ...this.#reopened, hasCommitted: true }
  }

  #onLoadStop(url: string | undefined): void {
    if (this.#fallbackUrl !== undefined) return
    this.#log('load_stop', siteForLog(url))
    if (!this.#hasCommitted) this.#settle()
    if (this.#isCovered) return
    this.#tab.update({ isLoading: false, progress: this.#failure ? 0 : 100, error: this.#failure })
  }

  #onLoadFailure(request: WebResourceRequest, error: WebResourceError): void {
    if (!request.isForMainFrame) return
    this.#fallbackUrl = this.#requested && insecureFallback(this.#requested, request, error)
    this.#onCommit()
    this.#log('load_failed', `${siteForLog(request.url)} type=${error.type}`)
    if (this.#fallbackUrl !== undefined) return
    this.#failure = new PageLoadFailure(request, error)
    if (this.#isCovered) return
    this.#tab.update({ url: request.url, isLoading: false, progress: 0, error: this.#failure })
  }

  #onTitle(page: VexlanWebViewController, title: string | undefined): void {
    const { history } = this.#tab.state
    const index = history.entries.findIndex(({ engineId }) => engineId === this.#shownEngineId)
    const entry = history.entries[index]
    if (!entry || entry.engineId === undefined || entry.url !== page.getUrl()) return
    const text = cleanNavigationText(title, entry.url)
    if (text === undefined || text === entry.title) return
    this.#change(changeEntry(history, index, { title: text }), [{ kind: 'title', index, title: text }])
  }

  #followEngine(now: WebHistory | undefined): void {
    if (!now) return
    const { state } = this.#tab
    const followed = followEngine(state.history, {
      before: this.#list,
      now,
      reopened: this.#reopened,
      leaving: this.#leaving,
      isCovered: this.#isCovered,
    })
    this.#list = now
    if (followed.hasReopened) this.#reopened = undefined
    if (this.#shownEngineId !== this.#leaving) this.#leaving = undefined
    if (followed.changes.length > 0)
      this.#log('history_followed', followed.changes.map(({ kind }) => kind).join())
    this.#change(followed.history, followed.changes)
    this.#showEngineAddress()
    this.#loadFallback()
  }

  /** The current entry says it, but for pages that no history takes, such as those that a script has made up. */
  #showEngineAddress(): void {
    if (this.#isCovered || !this.#hasCommitted) return
    const { history } = this.#tab.state
    const shown = this.#list?.list?.[this.#list.currentIndex ?? -1]
    const isListed = history.entries.some(({ engineId }) => engineId === shown?.entryId)
    const isTransient = isBlank(shown?.url) && history.entries.length > 0
    this.#tab.update({ url: isListed || isTransient ? undefined : shown?.url })
  }

  /** The engine has listed the failed address by now, so the other one takes its entry. */
  #loadFallback(): void {
    const url = this.#fallbackUrl
    const { currentIndex } = this.#tab.state.history
    if (url === undefined || currentIndex === undefined) return
    this.#fallbackUrl = undefined
    this.#reopened = { index: currentIndex, url }
    this.#tab.update({ ...loadBegins, url })
    this.#startLoad(url)
  }

  /** What was on its way has not come: the tab stands where its page stands. */
  #settle(): void {
    this.#requested = undefined
    this.#reopened = undefined
    this.#leaving = undefined
    this.#hasCommitted = true
    this.#tab.update({ url: undefined, error: this.#failure })
    if (this.#list) this.#followEngine(this.#list)
  }

  /** Something else is wanted now. */
  #abandonLoad(): void {
    if (!this.#hasCommitted) this.#tab.page?.stopLoading()
    this.#requested = undefined
    this.#reopened = undefined
    this.#leaving = undefined
    this.#fallbackUrl = undefined
    this.#hasCommitted = true
  }

  #change(history: BrowserTabState['history'], changes: readonly HistoryChange[]): void {
    this.#tab.update({ history })
    this.stored.write(changes)
  }

  /** One of our own pages is shown in place of the live one. */
  get #isCovered(): boolean {
    return pageOf(this.#tab.state) !== 'webView'
  }

  get #shownEngineId(): number | undefined {
    return this.#list?.list?.[this.#list.currentIndex ?? -1]?.entryId
  }

  #log(event: string, details: string): void {
    const { id, page, state } = this.#tab
    logTabStep(
      this.#tab,
      `${event} tabId=${id} viewId=${page?.id ?? '<none>'} ${details} at=${siteForLog(shownUrl(state))}`,
    )
  }
}

const loadBegins = { isLoading: true, progress: 0, error: undefined } as const
const atRest = { url: undefined, isLoading: false, progress: 0, error: undefined } as const

function isBlank(url: string | undefined): boolean {
  return url === 'about:blank'
}
