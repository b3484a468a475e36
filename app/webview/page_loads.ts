import { openingName } from '../../protocol/opening_address.ts'
import type { WebResourceError } from '../../protocol/web_view/web_view.ts'
import { isAbort, loadErrorType } from './load_error_type.ts'
import type { PageElement } from './page_layer.ts'

interface LoadEvent extends Event {
  readonly url: string
  readonly isTopLevel: boolean
}
interface RedirectEvent extends Event {
  readonly newUrl: string
  readonly isTopLevel: boolean
}
interface AbortEvent extends LoadEvent {
  readonly code: number
  readonly reason: string
}

interface LoadReports {
  started(url: string): void
  committed(url: string, what: 'page' | 'stepWithinPage' | 'errorPage'): void
  /** A frame inside the page shows another document. That can be a step in the page's history. */
  steppedInFrame(): void
  progressed(percent: number): void
  failed(url: string, error: WebResourceError): void
  stopped(url: string | undefined): void
}

/**
 * Tells the loads of a page from its element's events. A load that the window may still refuse starts only when it
 * has been allowed, so that a refused one is never seen to begin.
 */
export class PageLoads {
  /** What the page shows, or the address that failed. */
  url: string | undefined
  isLoading = false
  readonly #report: LoadReports
  readonly #isDecided: (url: string) => boolean
  /** The navigation under way, until its document is there. */
  #navigation: { url: string; hasFailed?: boolean; refusal?: string; failedStatus?: number } | undefined
  #hasStarted = false
  /** Allowed before the element told of its beginning. */
  #allowedUrl: string | undefined
  /** The person may have gone on in them meanwhile. */
  #hasNewFrames = false
  /** Nobody wants the rest of it. */
  #isGivenUp = false

  constructor(element: PageElement, isDecided: (url: string) => boolean, report: LoadReports) {
    this.#isDecided = isDecided
    this.#report = report
    const onTopLevel = <E extends LoadEvent>(name: string, handle: (event: E) => void) =>
      element.addEventListener(name, (event) => {
        const load = event as E
        if (load.isTopLevel && !openingName(load.url)) handle(load)
      })
    onTopLevel('loadstart', ({ url }) => this.#onStart(url))
    onTopLevel<AbortEvent>('loadabort', (event) => this.#onAbort(event))
    // Else the engine writes the address on the window's console.
    element.addEventListener('loadabort', (event) => event.preventDefault())
    onTopLevel('loadcommit', ({ url }) => {
      this.#onCommit(url)
    })
    element.addEventListener('loadredirect', (event) => {
      const { newUrl, isTopLevel } = event as RedirectEvent
      if (isTopLevel && this.#navigation) this.#navigation.url = newUrl
    })
    element.addEventListener('loadcommit', (event) => {
      if ((event as LoadEvent).isTopLevel) return
      // Frames that come with their page are no steps.
      if (this.isLoading) this.#hasNewFrames = true
      else report.steppedInFrame()
    })
    element.addEventListener('loadstop', () => this.#onStop())
    element.addEventListener('loadprogress', (event) => {
      const { progress } = event as Event & { progress: number }
      if (this.isLoading) report.progressed(Math.round(progress * 100))
    })
  }

  /** Another document is on its way. Until it is there, the page answers nothing. */
  get isNavigating(): boolean {
    return this.#navigation !== undefined
  }

  /** The window lets a navigation go on. */
  allow(url: string): void {
    if (this.#navigation?.url === url) this.#start()
    else this.#allowedUrl = url
  }

  /** Tells why the navigation that is under way now ends, where the engine itself says only that it was given up. */
  refusal(): (reason: string) => void {
    const navigation = this.#navigation
    return (reason) => {
      if (navigation) navigation.refusal = reason
    }
  }

  /** The server has answered so. What it gives with that is shown, unless there is nothing. */
  noteFailedStatus(statusCode: number): void {
    if (this.#navigation) this.#navigation.failedStatus = statusCode
  }

  giveUp(): void {
    this.#isGivenUp = true
  }

  /** The document has come, and its connection was lost before anything could be seen of it. */
  breakOff(url: string): void {
    if (this.#navigation || this.#isGivenUp) return
    const reason = 'ERR_CONNECTION_CLOSED'
    this.#report.failed(url, { description: reason, type: loadErrorType(reason) })
  }

  /** The page's process has gone, and with it all that was loading. */
  end(): void {
    this.isLoading = false
    this.#navigation = undefined
  }

  #onStart(url: string): void {
    this.#navigation = { url }
    this.#isGivenUp = false
    this.#hasStarted = false
    if (!this.#isDecided(url) || this.#allowedUrl === url) this.#start()
  }

  #start(): void {
    const { url } = this.#navigation ?? {}
    if (this.#hasStarted || url === undefined) return
    this.#hasStarted = true
    this.#allowedUrl = undefined
    this.isLoading = true
    this.#report.started(url)
    // The element tells of the first tenth before it tells of the load, and of the next when a server has answered.
    this.#report.progressed(10)
  }

  #onAbort({ url, code, reason }: AbortEvent): void {
    this.#allowedUrl = undefined
    const refusal = this.#navigation?.refusal
    if (isAbort(code) || refusal) {
      this.#navigation = undefined
      if (refusal) this.#report.failed(url, { description: refusal, type: loadErrorType(refusal) })
      return
    }
    // A page of the engine's own follows, which is none of the site's.
    this.#start()
    if (this.#navigation) this.#navigation.hasFailed = true
    const status = reason === 'ERR_HTTP_RESPONSE_CODE_FAILURE' ? this.#navigation?.failedStatus : undefined
    const description = status === undefined ? reason : `HTTP ${status}`
    this.#report.failed(url, { description, type: loadErrorType(reason) })
  }

  #onCommit(url: string): void {
    const navigation = this.#navigation
    // The page that is still there may change its own address meanwhile, within its site.
    const isStepMeanwhile = navigation && navigation.url !== url && isSameOrigin(url, this.url)
    this.url = url
    if (isStepMeanwhile) {
      this.#report.committed(url, 'stepWithinPage')
      return
    }
    // Nobody asks about a document that a service worker gives.
    this.#start()
    this.#navigation = undefined
    this.#report.committed(url, !navigation ? 'stepWithinPage' : navigation.hasFailed ? 'errorPage' : 'page')
  }

  #onStop(): void {
    if (!this.isLoading || this.#navigation) return
    this.isLoading = false
    if (this.#hasNewFrames) this.#report.steppedInFrame()
    this.#hasNewFrames = false
    this.#report.stopped(this.url)
  }
}

function isSameOrigin(url: string, other: string | undefined): boolean {
  return URL.parse(url)?.origin === URL.parse(other ?? '')?.origin
}
