import { siteForLog } from '../../../../protocol/log/log_sites.ts'
import { longest } from '../../../../protocol/page_lengths.ts'
import type {
  DocumentState,
  GivenDocumentState,
  LastDocumentState,
} from '../../../../protocol/page_reports.ts'
import type { NavigationAction, WebResourceRequest } from '../../../../protocol/web_view/web_view.ts'
import { within } from '../../../platform/time_limit.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { currentEntry, lostAnswer, unansweredForm } from '../../tabs/navigation_history.ts'
import { pageOf } from '../../tabs/tab_state.ts'
import type { Clock } from './clock.ts'
import { readDeviceEnvironment } from './device_environment.ts'
import { FramePlaces } from './frame_places.ts'
import { encodePageState, isSamePageState } from './kept_content.ts'
import {
  hasContent,
  isSameStep,
  isWorthKeeping,
  type KeptDocument,
  type LeftPage,
  LeftPages,
  withoutSent,
} from './left_pages.ts'
import { findLostAnswer } from './lost_answer.ts'
import { type PageState, pageStateClient } from './page_state_client.ts'
import type { RestoredDocuments } from './restored_documents.ts'
import { ReturningFrames } from './returning_frames.ts'
import { ShownPage } from './shown_page.ts'

/** Changes come in crowds. What was typed can't be had again, so it is stored soon; the rest can wait a second. */
const storingDelayMs = { typed: 300, other: 1000 }
const answerLimitMs = 2000
/** Whatever fails may do so only now. The page says nothing more until it has been asked. */
const mostRetries = 5

/** Keeps in the core where the documents of a live page are scrolled and what was entered into them. */
export class KeptPageState {
  readonly #tab: BrowserTabRuntime
  readonly #view: VexlanWebViewController
  readonly #clock: Clock
  /** Those that have told of a change, by frame. */
  readonly #innerDocuments = new Map<string, string>()
  readonly #restored: RestoredDocuments
  readonly #frames: ReturningFrames
  readonly #framePlaces: FramePlaces
  /** Where the page that is there stands, which may be one of several steps within it. */
  #step: { readonly document: number; readonly page: LeftPage } | undefined
  readonly #shown = new ShownPage()
  /** How many have come. */
  #documents = 0
  #callOff: (() => void) | undefined
  #dueAtMs = Number.POSITIVE_INFINITY
  #isPostUnderWay = false
  #isAnswerToForm = false
  /** Of this page or one before it. */
  #keepsAnswers = false
  #isRefused = false
  /** In the tab's history, where the person has gone to a step of it. */
  #place: number | undefined
  #isFetchedAnew = false
  #retries = 0
  #stored: PageState | undefined
  readonly #left = new LeftPages()
  /** An earlier page of the tab may have left something. */
  #isAnythingStored = true
  #lastStoring: Promise<unknown>

  constructor(
    tab: BrowserTabRuntime,
    view: VexlanWebViewController,
    { clock, restored }: { readonly clock: Clock; readonly restored: RestoredDocuments },
  ) {
    this.#tab = tab
    this.#view = view
    this.#clock = clock
    this.#restored = restored
    this.#frames = new ReturningFrames(view)
    this.#framePlaces = new FramePlaces(view)
    this.#lastStoring = restored.left.then((pages) => this.#left.add(...pages))
    this.#expectFrames(restored.place)
    view.onPageMessage('stateChanged', (isTyped, { frameId, isMainFrame, url }) => {
      if (!isMainFrame) this.#innerDocuments.set(frameId, url)
      this.storeSoon(isTyped ? storingDelayMs.typed : storingDelayMs.other)
    })
    view.onPageMessage('lastState', (state, { isMainFrame, url }) => {
      const { currentIndex: place } = tab.state.history
      if (!isMainFrame || place === undefined || currentEntry(tab.state.history)?.url !== url) return
      const page = { place, url, frames: this.#framePlaces.all, isAnswer: this.#isAnswerToForm }
      this.#shown.noteLast(page, state as LastDocumentState)
    })
    tab.pageLifetime.addEventListener('abort', () => this.#callOff?.())
  }

  /** Nobody can ask for it once more. */
  get isAnswerToForm(): boolean {
    return this.#isAnswerToForm || this.#isPostUnderWay
  }

  /** What answers to a form can't be loaded again: the server would be told everything twice, or not at all. */
  onNavigation({ isForMainFrame, navigationType, request, sourceFrame }: NavigationAction): void {
    if (!isForMainFrame) return
    // Some pages don't trust what the engine brings back. For the person that is still the same step.
    this.#isFetchedAnew = navigationType === 'RELOAD' && !!sourceFrame && this.#tab.state.isLoading
    this.#isPostUnderWay = (request.method ?? 'GET') !== 'GET'
    this.#expectFrames(this.#tab.navigation.comingPlace)
    if (this.#isPostUnderWay || navigationType === 'FORM_SUBMITTED') this.#shown.noteSent()
    else void this.storeNowIfDue()
  }

  onHttpError({ isForMainFrame }: WebResourceRequest): void {
    if (isForMainFrame) this.#isRefused = this.#documents === 0
  }

  onNewDocument(): void {
    this.#documents++
    this.#isAnswerToForm = this.#isPostUnderWay
    this.#innerDocuments.clear()
    this.#frames.expect([])
    this.#enterDocument()
    this.#retries = 0
    this.storeSoon()
  }

  /** To be called before the page of that place is there. */
  #expectFrames(place: number | undefined): void {
    const url = this.#tab.state.history.entries[place ?? -1]?.url
    const findFrames = () => this.#left.all.find((left) => left.place === place && left.url === url)?.frames
    const known = this.#lastStoring.catch(() => {}).then(() => findFrames() ?? [])
    this.#framePlaces.expect(known)
  }

  onStep(): void {
    if (!this.#view.isLoading()) this.#framePlaces.end()
    this.#leaveStep()
    void this.#keepAnswer()
    // The core has the step already, and a start would load its address as if the form had been sent.
    if (currentEntry(this.#tab.state.history)?.isUnanswered) void this.store()
    else this.storeSoon()
  }

  /** In a frame the person may have gone on. Nobody else tells how the page was before. */
  #leaveStep(): void {
    const { index: place, url } = currentEntry(this.#tab.state.history) ?? {}
    const document = this.#documents
    const before = this.#step
    const frames = this.#framePlaces.all
    this.#step =
      place === undefined || !url ? undefined : { document, page: { place, url, documents: [], frames } }
    if (before?.document !== document || before.page.place === place || before.page.url !== url) return
    const isKnown = this.#shown.content?.place === before.page.place
    this.addLeft({ ...before.page, documents: isKnown ? this.#shown.frames : [] })
  }

  /** The page itself, as nobody may ask for it once more. What takes its place ends that. */
  async #keepAnswer(): Promise<void> {
    const { isPrivate, navigation } = this.#tab
    const isAnswer = this.#isAnswerToForm
    const document = this.#documents
    this.#keepsAnswers ||= isAnswer
    if (!this.#keepsAnswers || isPrivate) return
    // The tab may still stand at the page before it.
    await navigation.catchingUp
    // The core keeps it with the step.
    await navigation.stored.written()
    const { history } = this.#tab.state
    const { index: place, url } = currentEntry(history) ?? {}
    if (document !== this.#documents || place === undefined || !url || url !== this.#view.getUrl()) return
    await this.#view.noteStep({ url, place, isAnswer }).catch(this.#view.ignoreIfClosed)
  }

  #retryLater(): void {
    if (this.#retries++ < mostRetries) this.storeSoon()
  }

  #enterDocument(): void {
    const isFirst = this.#documents === 1
    const isAnswerToForm = this.#isAnswerToForm
    const isFetchedAnew = this.#isFetchedAnew && this.#place !== undefined
    const place = isFetchedAnew ? this.#place : this.#tab.navigation.comingPlace
    // Once only: it may do so without end.
    this.#place = isFetchedAnew ? undefined : place
    this.#isFetchedAnew = false
    const { entries } = this.#tab.state.history
    const engineId = isFetchedAnew ? undefined : entries[place ?? -1]?.engineId
    const url = this.#view.getUrl() ?? ''
    const isStepBefore = place !== undefined && entries[place - 1]?.url === url
    this.#lastStoring = this.#lastStoring.then(async () => {
      const before = this.#shown.content
      if (before) this.#left.add({ ...before, isSent: isAnswerToForm })
      // What was begun behind a form is wanted again when that is sent anew, but never what has been sent itself.
      const isBegun = (left: LeftPage) =>
        isAnswerToForm && !left.isSent && before !== undefined && left.place > before.place
      const found = this.#left.take((left) => left.url === url && (left.place === place || isBegun(left)))
      const page = found?.place === place ? found : found && withoutSent(found)
      if (before && place === undefined) this.#left.forgetBehind(before.place)
      this.#shown.know(page)
      // The first that was asked for is given what is its own when it opens.
      if (isFirst && (!page || page.place === this.#restored.place)) {
        const isRefused = this.#isRefused
        const lost = findLostAnswer({ place, page, isStepBefore, isRefused, left: this.#left.all })
        // One that answers to a form is what was kept.
        if (lost && !isAnswerToForm) await this.#loseAnswer(lost)
        return
      }
      const give = (documents: readonly KeptDocument[], isKnownToEngine: boolean) => {
        for (const { scrollPlaces, fields } of documents) {
          const places = place === undefined || isKnownToEngine ? [] : scrollPlaces
          const state: GivenDocumentState = { scrollPlaces: places, fields, isKnownToEngine }
          // The document may have gone again.
          this.#view.askPage('restoreDocumentState', state).catch(() => {})
        }
      }
      const kept = page?.documents.filter((each) => each.isMainFrame) ?? []
      // At once: scripts that take over a field look into it only while they set themselves up.
      if (engineId !== undefined) give(kept, true)
      await this.#view.historyReading
      // Where the engine begins a page with nothing of what it was, it gives its entry a new number.
      const now = this.#tab.state.history.entries[place ?? -1]
      const isKnownToEngine = engineId !== undefined && now?.engineId === engineId
      const inner = page?.documents.filter((each) => !each.isMainFrame && hasContent(each)) ?? []
      this.#frames.expect(inner, { isKnownToEngine })
      const documents = isKnownToEngine ? [] : kept
      give(documents, false)
      await this.#forgetLastDocument(url, { documents, frames: page?.frames })
    })
  }

  /** A start takes what is stored for that of the document it finds, whatever address that has by then. */
  async #forgetLastDocument(
    url: string,
    { documents, frames = [] }: Pick<LeftPage, 'documents' | 'frames'>,
  ): Promise<void> {
    const { id } = this.#tab
    this.#stored = undefined
    if (documents.length > 0 || frames.length > 0 || this.#left.all.length > 0) {
      this.#isAnythingStored = true
      await pageStateClient.persist(id, encodePageState(url, { documents, frames, left: this.#left.all }))
    } else if (this.#isAnythingStored) {
      this.#isAnythingStored = (await pageStateClient.clear(id)).outcome !== 'success'
    }
  }

  /** One of our own pages lies over it, and will have been left once this one stores something again. */
  addLeft(page: LeftPage): void {
    this.#lastStoring = this.#lastStoring.then(() => this.#left.add(page))
  }

  /** Answers whether the page could go now and come back as it is, but for what its scripts hold. */
  store(): Promise<boolean> {
    this.#callOff?.()
    this.#callOff = undefined
    this.#dueAtMs = Number.POSITIVE_INFINITY
    const document = this.#documents
    // The next one may have come meanwhile, and is still without what is kept of it.
    const storing = this.#lastStoring.then(() => document === this.#documents && this.#store())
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
    if (pageOf(state) !== 'webView' && !isBehindExtension) return true
    if (state.error !== undefined) return this.#storeUnanswered()
    const url = isBehindExtension ? this.#view.getUrl() : currentEntry(state.history)?.url
    if (!url || url !== this.#view.getUrl()) return false
    const document = this.#documents
    const documents = await this.#readDocuments(url)
    if (!documents || pageLifetime.aborted || this.#view.getUrl() !== url) return false
    if (document !== this.#documents) return false
    const place = state.history.currentIndex ?? 0
    const isAnswer = this.#isAnswerToForm
    const frames = this.#framePlaces.all
    const shown: LeftPage = { place, url, documents, frames, isAnswer }
    this.#shown.know(shown)
    this.#left.take((left) => isSameStep(left, shown))
    // That it has answered to a form is worth knowing, though there is nothing to it.
    if (!this.#isAnythingStored && !isWorthKeeping(shown)) return true
    const { osVersion } = await readDeviceEnvironment()
    const encode = () => ({
      ...encodePageState(url, { documents, frames, isAnswer, left: this.#left.all }),
      captureOsVersion: osVersion,
    })
    const pageState = encodeWithin(this.#left, encode)
    if (!pageState) return false
    if (isSamePageState(this.#stored, pageState)) return !this.#isAnswerToForm
    this.#isAnythingStored = true
    const result = await pageStateClient.persist(id, pageState)
    if (result.outcome === 'success') {
      this.#stored = pageState
      this.#retries = 0
    } else this.#retryLater()
    this.#log(pageState, result)
    return result.outcome === 'success' && !this.#isAnswerToForm
  }

  /** Whoever finds the tab again must not take the form for sent. It is one step back, with what was typed. */
  async #storeUnanswered(): Promise<boolean> {
    const entry = currentEntry(this.#tab.state.history)
    if (!entry?.isUnanswered) return true
    const form = this.#shown.content
    return this.#storeWithoutPage(unansweredForm, entry.url, form ? [form] : [])
  }

  /** Nor for one that is still to be sent. */
  async #loseAnswer(answer: LeftPage): Promise<void> {
    // Until then, what is stored may still be forgotten for the page that has come instead.
    await this.#restored.given
    await this.#storeWithoutPage(lostAnswer, answer.url, [answer])
    await this.#tab.navigation.loseAnswer(answer)
  }

  async #storeWithoutPage(stateKind: string, url: string, pages: readonly LeftPage[]): Promise<boolean> {
    const left = new LeftPages()
    left.add(...this.#left.all, ...pages)
    const pageState = encodeWithin(left, () => encodePageState(url, { documents: [], left: left.all }))
    if (!pageState) return false
    this.#isAnythingStored = true
    this.#stored = undefined
    const result = await pageStateClient.persist(this.#tab.id, { ...pageState, stateKind })
    return result.outcome === 'success'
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
      const frames = (await Promise.all(inner)).flat()
      // Those of a page that is being left may be gone already.
      const isTorn = frames.length < inner.length && this.#shown.isBeingLeft
      const others = isTorn
        ? this.#shown.frames
        : [...frames, ...this.#restored.missing(), ...this.#frames.missing]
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

/** What was left longest ago goes when it is too much. */
function encodeWithin(left: LeftPages, encode: () => PageState): PageState | undefined {
  let pageState = encode()
  while (pageState.stateBytes.length > longest.pageState && left.all.length > 0) {
    left.forgetOldest()
    pageState = encode()
  }
  return pageState.stateBytes.length > longest.pageState ? undefined : pageState
}
