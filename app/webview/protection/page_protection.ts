import { openingName } from '../../../protocol/opening_address.ts'
import type { URLRequest, WebResourceError } from '../../../protocol/web_view/web_view.ts'
import { pair } from '../../l10n/l10n.ts'
import { preferenceStore } from '../../settings/preferences/preference_store.ts'
import type { PageElement } from '../page_layer.ts'
import type { VexlanWebViewController } from '../page_view.ts'
import type { WebViewEvents } from '../web_view_events.ts'
import { recordBlockedTracker } from './blocked_tracker_history.ts'
import { ExtensionRequests } from './extension_requests.ts'
import { loadPageRules } from './filter_rules/page_rules.ts'
import { loadProtectionLists, protectionLists } from './load_protection_lists.ts'
import { isLastWord, PageDocuments } from './page_documents.ts'
import { type PageRequestEvent, type RequestHeadersEvent, requestsOf } from './page_requests.ts'

/** What a page has tried to load from trackers. */
export interface ContentBlockingStats {
  /** Names the view whose count it is. */
  readonly sourceId: string
  readonly enabled: boolean
  /** Since the view was opened. */
  readonly totalBlocked: number
  /** The latest ones of the page that is there now. */
  readonly events: readonly { readonly uri: string }[]
}

const maxEvents = 100

/** Keeps trackers out of the pages of one view, and the view away from harmful sites. */
export class PageProtection {
  /** The first page waits for it. */
  readonly ready = Promise.all([loadProtectionLists(), loadPageRules()])
  readonly #view: VexlanWebViewController
  readonly #documents: PageDocuments
  readonly #extensions: ExtensionRequests
  readonly #trackerRequests
  #isListening = false
  /** Whether the page that is there now is protected. */
  #isOn = false
  /** The first page can be on its way before the lists are there, or before the engine asks us about requests. */
  #maySlipThrough = true
  #events: { readonly uri: string }[] = []
  #totalBlocked = 0

  constructor(view: VexlanWebViewController, element: PageElement) {
    this.#view = view
    this.#documents = new PageDocuments(element, () => this.#onNewPage())
    this.#extensions = new ExtensionRequests(
      element,
      this.#documents,
      () => view.getSettings().incognito === true,
    )
    requestsOf(element, ['main-frame', 'sub-frame']).addEventListener('beforesendheaders', (event) => {
      this.#documents.onDocumentRequest(event)
      if (isHarmful(event.request.url, view) || this.#extensions.blocksPage(event)) refuse(event)
    })
    // Style sheets, fonts and media tell nobody of the person, and pages wait for them.
    this.#trackerRequests = requestsOf(element, [
      'sub-frame',
      'script',
      'image',
      'object',
      'xmlhttprequest',
      'ping',
      'websocket',
      'other',
    ])
    // The engine needs a moment to begin, which a page takes to arrive.
    element.addEventListener('loadstart', () => {
      if (isTrackerProtectionOn()) this.#listen(true)
    })
  }

  close(): void {
    this.#extensions.close()
  }

  get blockedTrackers(): ContentBlockingStats {
    return {
      sourceId: String(this.#view.id),
      enabled: this.#isOn,
      totalBlocked: this.#totalBlocked,
      events: this.#events,
    }
  }

  /** Whether to ask for the page anew, so that it is refused like any other that must not come. */
  hasSlippedThrough(request: URLRequest): boolean {
    if (!this.#maySlipThrough || isRefusedAlready(request)) return false
    const isRefused = isHarmful(request.url ?? '', this.#view) || this.isBlocked(request)
    if (isRefused) this.#maySlipThrough = false
    return isRefused
  }

  /** What extensions change about the request for a page that has slipped through. */
  async changesToFirst(request: URLRequest): Promise<URLRequest | undefined> {
    await this.ready
    return this.#maySlipThrough ? this.#extensions.changesToPage(request) : undefined
  }

  /** Whether a content blocker of an extension blocks the request. */
  isBlocked(request: URLRequest): boolean {
    return this.#extensions.decidePage(request) === 'block'
  }

  /** What the person has switched since the last page holds from now on. */
  #onNewPage(): void {
    const { pageUrl } = this.#documents
    if (/^https?:/.test(pageUrl) && !openingName(pageUrl)) this.#maySlipThrough = false
    this.#isOn = isTrackerProtectionOn()
    this.#events = []
    this.#listen(this.#isOn)
  }

  #listen(isListening: boolean): void {
    if (isListening === this.#isListening) return
    this.#isListening = isListening
    if (isListening) this.#trackerRequests.addEventListener('beforerequest', this.#filter)
    else this.#trackerRequests.removeEventListener('beforerequest', this.#filter)
  }

  readonly #filter = (event: PageRequestEvent): void => {
    const { url, type } = event.request
    const documentUrl = this.#documents.sourceOf(event)
    const { pageUrl } = this.#documents
    if (!this.#isOn || !protectionLists?.trackers.isTracker({ url, type, documentUrl, pageUrl })) return
    event.preventDefault()
    this.#totalBlocked++
    if (!isLastWord(event)) this.#events = [...this.#events, { uri: url }].slice(-maxEvents)
    // Private pages leave no record.
    if (!this.#view.getSettings().incognito) recordBlockedTracker()
  }
}

function isTrackerProtectionOn(): boolean {
  return preferenceStore.read('webviewTrackingProtectionEnabled')
}

function isHarmful(url: string, view: VexlanWebViewController): boolean {
  return view.getSettings().safeBrowsingEnabled !== false && protectionLists?.harmfulSites.has(url) === true
}

/**
 * A request that is merely refused leaves the page from before in place, and nothing says why. With a header that no
 * request may have it fails like any other: the engine lists the address, sends nothing, and one can go back.
 */
function refuse(event: RequestHeadersEvent): void {
  event.setRequestHeaders(new Headers({ Trailer: 'refused' }))
}

function isRefusedAlready({ headers }: URLRequest): boolean {
  return new Headers(headers).has('Trailer')
}

/** Whoever hears of a failed load learns it when it was Safe Browsing or an extension that has stopped it. */
export function explainFailures(callbacks: Partial<WebViewEvents>): Partial<WebViewEvents> {
  const { onReceivedError } = callbacks
  if (!onReceivedError) return callbacks
  const explained: WebViewEvents['onReceivedError'] = (view, request, error) => {
    const { url, method, isForMainFrame } = request
    if (isHarmful(url, view)) onReceivedError(view, request, harmfulSiteError())
    else if (isForMainFrame && view.protection.isBlocked({ url, method }))
      onReceivedError(view, request, blockedPageError())
    else onReceivedError(view, request, error)
  }
  return { ...callbacks, onReceivedError: explained }
}

function blockedPageError(): WebResourceError {
  const description = pair('扩展已阻止打开此页面。', 'An extension has blocked this page.')
  return { description, type: 'UNSAFE_RESOURCE' }
}

function harmfulSiteError(): WebResourceError {
  const description = pair(
    '“安全浏览”已阻止打开此网站：它是已知的危险网站。',
    'Safe Browsing has blocked this site. It is known to be dangerous.',
  )
  return { description, type: 'UNSAFE_RESOURCE' }
}
