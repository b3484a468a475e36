import { siteForLog } from '../../../../protocol/log/log_sites.ts'
import { longest } from '../../../../protocol/page_lengths.ts'
import type { DocumentState } from '../../../../protocol/page_reports.ts'
import type { NavigationAction } from '../../../../protocol/web_view/web_view.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import { within } from '../../../userscripts/runtime/time_limit.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { currentEntry } from '../../tabs/navigation_history.ts'
import { pageOf } from '../../tabs/tab_state.ts'
import type { Clock } from './clock.ts'
import { readDeviceEnvironment } from './device_environment.ts'
import { type PageState, pageStateClient } from './page_state_client.ts'
import type { RestoredDocuments } from './restored_documents.ts'

/** One document of a page: the page's own or that of a frame. */
export interface KeptDocument extends DocumentState {
  readonly url: string
  readonly isMainFrame: boolean
}

/** Changes come in crowds. What was typed can't be had again, so it is stored soon; the rest can wait a second. */
const storingDelayMs = { typed: 300, other: 1000 }
const answerLimitMs = 2000
/** Whatever fails may do so only now. The page says nothing more until it has been asked. */
const mostRetries = 5

/** What lies over the page may add what it wants to find again itself. */
export function encodePageState(
  sourceUrl: string,
  content: { readonly documents: readonly KeptDocument[]; readonly [other: string]: unknown },
): PageState {
  return {
    platform: 'android',
    schemaVersion: 1,
    stateKind: 'vexlan_webview_state',
    stateEncoding: 'raw_bytes',
    stateBytes: new TextEncoder().encode(JSON.stringify(content)),
    sourceUrl,
    persistAllowed: true,
  }
}

export function decodePageState({ stateBytes }: PageState): readonly KeptDocument[] {
  const { documents } = JSON.parse(new TextDecoder().decode(stateBytes)) as { documents: KeptDocument[] }
  return documents
}

export function hasContent({ scrollPlaces, fields }: KeptDocument): boolean {
  return scrollPlaces.length > 0 || fields.length > 0
}

/** Keeps in the core where the documents of a live page are scrolled and what was entered into them. */
export class KeptPageState {
  readonly #tab: BrowserTabRuntime
  readonly #view: VexlanWebViewController
  readonly #clock: Clock
  /** Those that have told of a change, by frame. */
  readonly #innerDocuments = new Map<string, string>()
  readonly #restored: RestoredDocuments
  #isFirstDocument = true
  #callOff: (() => void) | undefined
  #dueAtMs = Number.POSITIVE_INFINITY
  #isPostUnderWay = false
  #isAnswerToForm = false
  #retries = 0
  #stored: PageState | undefined
  /** An earlier page of the tab may have left something. */
  #isAnythingStored = true
  #lastStoring: Promise<unknown> = Promise.resolve()

  constructor(
    tab: BrowserTabRuntime,
    view: VexlanWebViewController,
    { clock, restored }: { readonly clock: Clock; readonly restored: RestoredDocuments },
  ) {
    this.#tab = tab
    this.#view = view
    this.#clock = clock
    this.#restored = restored
    view.onPageMessage('stateChanged', (isTyped, { frameId, isMainFrame, url }) => {
      if (!isMainFrame) this.#innerDocuments.set(frameId, url)
      this.storeSoon(isTyped ? storingDelayMs.typed : storingDelayMs.other)
    })
    tab.pageLifetime.addEventListener('abort', () => this.#callOff?.())
  }

  /** What answers to a form can't be loaded again: the server would be told everything twice, or not at all. */
  onNavigation({ isForMainFrame, request }: NavigationAction): void {
    if (isForMainFrame) this.#isPostUnderWay = (request.method ?? 'GET') !== 'GET'
  }

  onNewDocument(): void {
    this.#isAnswerToForm = this.#isPostUnderWay
    this.#innerDocuments.clear()
    if (!this.#isFirstDocument) this.#forgetLastDocument()
    this.#isFirstDocument = false
    this.#retries = 0
    this.storeSoon()
  }

  #retryLater(): void {
    if (this.#retries++ < mostRetries) this.storeSoon()
  }

  /** A start takes what is stored for that of the document it finds, whatever address that has by then. */
  #forgetLastDocument(): void {
    const { id } = this.#tab
    this.#lastStoring = this.#lastStoring.then(async () => {
      if (!this.#isAnythingStored) return
      this.#stored = undefined
      this.#isAnythingStored = (await pageStateClient.clear(id)).outcome !== 'success'
    })
  }

  /** Answers whether the page could go now and come back as it is, but for what its scripts hold. */
  store(): Promise<boolean> {
    this.#callOff?.()
    this.#callOff = undefined
    this.#dueAtMs = Number.POSITIVE_INFINITY
    const storing = this.#lastStoring.then(() => this.#store())
    this.#lastStoring = storing.catch(() => {})
    return storing
  }

  /** The window is about to go, and what would be stored soon with it. */
  async storeNowIfDue(): Promise<void> {
    if (this.#callOff) await this.store()
  }

  storeSoon(delayMs = storingDelayMs.other): void {
    const dueAtMs = this.#clock.nowMs() + delayMs
    if (dueAtMs >= this.#dueAtMs || this.#tab.pageLifetime.aborted) return
    this.#callOff?.()
    this.#dueAtMs = dueAtMs
    this.#callOff = this.#clock.callAfter(delayMs, () => void this.store())
  }

  async #store(): Promise<boolean> {
    const { id, state, pageLifetime } = this.#tab
    // The way back from a page of an extension leads to it; under others, nothing of it is seen again.
    const isBehindExtension = pageOf(state) === 'extension'
    if ((pageOf(state) !== 'webView' && !isBehindExtension) || state.error !== undefined) return true
    const url = isBehindExtension ? this.#view.getUrl() : currentEntry(state.history)?.url
    if (!url || url !== this.#view.getUrl()) return false
    const documents = await this.#readDocuments(url)
    if (!documents || pageLifetime.aborted || this.#view.getUrl() !== url) return false
    if (!this.#isAnythingStored && !documents.some(hasContent)) return !this.#isAnswerToForm
    const { osVersion } = await readDeviceEnvironment()
    const pageState = { ...encodePageState(url, { documents }), captureOsVersion: osVersion }
    if (pageState.stateBytes.length > longest.pageState) return false
    if (isSame(this.#stored, pageState)) return !this.#isAnswerToForm
    this.#isAnythingStored = true
    const result = await pageStateClient.persist(id, pageState)
    if (result.outcome === 'success') {
      this.#stored = pageState
      this.#retries = 0
    } else this.#retryLater()
    this.#log(pageState, result)
    return result.outcome === 'success' && !this.#isAnswerToForm
  }

  /** None when the page does not answer. */
  async #readDocuments(url: string): Promise<readonly KeptDocument[] | undefined> {
    const read = async (frameId?: string) => {
      const asked = this.#restored.given.then(() => this.#view.askPage('documentState', undefined, frameId))
      try {
        return (await within(answerLimitMs, asked)) as DocumentState
      } catch (error) {
        // It was busy, and does not tell again of a change that it has answered with.
        asked.then(
          () => this.storeSoon(storingDelayMs.typed),
          () => {
            if (frameId === undefined) this.#retryLater()
          },
        )
        throw error
      }
    }
    const inner = [...this.#innerDocuments].map(async ([frameId, frameUrl]) => {
      // The frame may have gone.
      const state = await read(frameId).catch(() => undefined)
      return state ? [{ url: frameUrl, isMainFrame: false, ...state }] : []
    })
    try {
      const main = await read()
      const others = [...(await Promise.all(inner)).flat(), ...this.#restored.missing()]
      return main && [{ url, isMainFrame: true, ...main }, ...others]
    } catch {
      return undefined
    }
  }

  #log(
    { stateBytes, sourceUrl }: PageState,
    { outcome, error }: { readonly outcome: string; readonly error?: unknown },
  ): void {
    const { id, isPrivate, isPageShown } = this.#tab
    if (isPrivate) return
    const scope = 'TabSessionPersistence'
    const tabAndView = `tabId=${id} viewId=${this.#view.id}`
    if (outcome === 'failure') {
      AppLogger.log('warning', `tab_webview_state_persist_failed ${tabAndView}`, { scope, error })
    } else if (!isPageShown) {
      const details = `bytes=${stateBytes.length} sourceUrl=${siteForLog(sourceUrl)}`
      AppLogger.log('info', `tab_webview_state_persisted ${tabAndView} ${details}`, { scope })
    }
  }
}

function isSame(one: PageState | undefined, other: PageState): boolean {
  if (!one || one.sourceUrl !== other.sourceUrl || one.stateBytes.length !== other.stateBytes.length)
    return false
  return one.stateBytes.every((byte, index) => byte === other.stateBytes[index])
}
