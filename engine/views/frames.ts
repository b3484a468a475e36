import type { CDPSession, Protocol } from 'puppeteer-core'
import { cutText, longest } from '../../protocol/page_lengths.ts'
import type { PageReports } from '../../protocol/page_reports.ts'
import type { FramePlace } from '../../protocol/page_views.ts'
import type { PageFrame } from '../../protocol/page_world.ts'
import type { LiveView } from './live_view.ts'
import type { ResponseHeaders } from './response_headers.ts'

type Reason = Protocol.Page.ClientNavigationReason
type NavigationKind = Protocol.Page.FrameStartedNavigatingEvent['navigationType']

/** One frame of a view, the main one included, whatever process shows it. */
export interface LiveFrame {
  /** The process that shows it now. */
  session: CDPSession
  document: PageFrame
  isPdf?: boolean
  /** The frame that holds it. */
  parentId?: string | undefined
  /** What the page has just asked for, and why; the engine begins it next. */
  asked?: Reason | undefined
  /** Why the navigation under way was begun; absent when the page didn't begin it. */
  reason?: Reason | undefined
  kind?: NavigationKind | undefined
  /** The address that it has begun with, before anything has led it on. */
  aim?: string | undefined
  /** What the page around it has named for its beginning. */
  source?: string
  /** Where it is to be found again, once it is elsewhere. */
  place?: string
  /** A person had just touched the page when it began. */
  hasGesture?: boolean
  /** What a server has answered last to a request for the frame, until it is shown or saved. */
  answer?: DocumentAnswer | undefined
  /** The one that is shown. */
  shown?: DocumentAnswer | undefined
  /** What the page has asked to save rather than show, with its names: one click may bring several files. */
  saving?: Map<string, string>
}

export interface DocumentAnswer {
  readonly url: string
  readonly method: string
  readonly headers: ResponseHeaders
  readonly isFramed: boolean
  /** Held for what can't be asked for once more. */
  content?: Uint8Array
}

const rememberedAddresses = 100

export class ViewFrames {
  /** Whether a person has touched the page that is there. */
  isTouched = false
  /** Goes on with everything that a person does with the view. */
  wish = 0
  /** Whether something stands in its fields that a person has entered, be it in an earlier copy of the page. */
  isFilled = false
  readonly #frames = new Map<string, LiveFrame>()
  /** What the page has asked for, with the wish of then: the person may have gone on before its file is there. */
  readonly #wishes = new Map<string, number>()

  constructor(view: LiveView) {
    view.onEachSession((session) => {
      const frameOf = (frameId: string): LiveFrame => {
        const known = this.#frames.get(frameId)
        if (known) return known
        const isMainFrame = frameId === view.targetId
        const frame = { session, document: { frameId, isMainFrame, url: '', origin: 'null' } }
        this.#frames.set(frameId, frame)
        return frame
      }
      // In a window that a page has opened, an answer may come before the engine tells of any frame.
      if (session === view.session) frameOf(view.targetId)
      session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
        frameOf(frameId).parentId = parentFrameId
      })
      session.on('Page.frameRequestedNavigation', ({ frameId, reason, disposition, url }) => {
        if (disposition !== 'currentTab') return
        frameOf(frameId).asked = reason
        if (reason === 'initialFrameNavigation') frameOf(frameId).source = url
      })
      session.on('Page.frameStartedNavigating', ({ frameId, navigationType, url }) => {
        const live = frameOf(frameId)
        // One that ends as a file brings no page, and says nothing about the next.
        Object.assign(live, { kind: navigationType, aim: url, reason: live.asked, asked: undefined })
      })
      session.on('Page.frameNavigated', ({ frame }) => {
        const live = frameOf(frame.id)
        const isFirst = live.document.url === ''
        if (frame.id === view.targetId && !isFirst) this.#forgetOthers(frame.id)
        live.session = session
        live.document = toPageFrame(frame, view)
        live.shown = live.answer?.url === live.document.url ? live.answer : undefined
        if (live.shown) live.answer = undefined
        // What has become a page brings no file.
        this.#wishes.delete(cutText(live.document.url, longest.address))
        live.isPdf = frame.mimeType === 'application/pdf'
        const isPost = live.shown ? live.shown.method !== 'GET' : live.reason === 'formSubmissionPost'
        const isMoved = isFirst ? live.kind?.startsWith('history') : this.isTouched
        if (!isPost && (isMoved || live.place !== undefined)) this.#notePlace(live)
        live.parentId ??= frame.parentId
        if (frame.id === view.targetId && !live.reason) this.wish++
        live.reason = undefined
        live.hasGesture = false
        if (frame.id === view.targetId) this.isTouched = this.isFilled = false
      })
      session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
        const live = frameOf(frameId)
        live.document = { ...live.document, url }
        if (this.isTouched && live.shown?.method !== 'POST') this.#notePlace(live)
      })
      session.on('Page.frameDetached', ({ frameId, reason }) => {
        // One that only moves to another process stays.
        if (reason === 'remove') this.#frames.delete(frameId)
      })
    })
  }

  /** Of the frames of a page whose process goes with it, the engine says nothing more. */
  #forgetOthers(mainFrameId: string): void {
    for (const frameId of this.#frames.keys()) if (frameId !== mainFrameId) this.#frames.delete(frameId)
  }

  /** A page that nobody has touched holds nothing of theirs. */
  get mayHoldChanges(): boolean {
    return this.isTouched || this.isFilled
  }

  noteNavigation(frameId: string, { url, hasGesture, downloadName }: PageReports['navigating']): void {
    const frame = this.#frames.get(frameId)
    if (!frame) return
    remember(this.#wishes, url, this.wish)
    if (downloadName === null) {
      frame.hasGesture = hasGesture && this.isTouched
      frame.saving?.delete(url)
    } else {
      frame.saving ??= new Map()
      remember(frame.saving, url, downloadName)
    }
  }

  /** What the person did to get the file. Asked for once more, it is another wish. */
  takeWishFor(url: string): number {
    const reported = cutText(url, longest.address)
    const wish = this.#wishes.get(reported) ?? this.wish
    this.#wishes.delete(reported)
    return wish
  }

  /** A frame shows it in the engine's viewer, and no page has asked for its file. */
  isSavedFromViewer(url: string): boolean {
    if (this.#wishes.has(cutText(url, longest.address))) return false
    return this.#frames.values().some(({ isPdf, document }) => isPdf && document.url === url)
  }

  /** It belongs to one file. Of the next one from there, the server may not even have heard yet. */
  takeAnswerFrom(url: string): DocumentAnswer | undefined {
    const frame = this.#frames.values().find(({ answer }) => answer?.url === url)
    const answer = frame?.answer
    if (frame) frame.answer = undefined
    return answer
  }

  /** The name that the page itself has for what it wants saved and not shown: empty when it leaves that to others. */
  suggestedName(url: string): string | undefined {
    const reported = cutText(url, longest.address)
    return this.#frames
      .values()
      .find(({ saving }) => saving?.has(reported))
      ?.saving?.get(reported)
  }

  #notePlace(frame: LiveFrame): void {
    const { url } = frame.document
    if (/^https?:/.test(url) && url.length <= longest.storedAddress) frame.place = url
  }

  /** Of several frames that begin alike, those that have stayed are told as well: only their order tells them apart. */
  places(): FramePlace[] {
    const inner = [...this.#frames.values()].flatMap(({ source, place = source }) =>
      source === undefined || place === undefined ? [] : [{ source, url: place }],
    )
    const moved = new Set(inner.filter(({ source, url }) => source !== url).map(({ source }) => source))
    return inner.filter(({ source }) => moved.has(source)).slice(0, longest.list)
  }

  /** The main frame comes first. */
  ids(): string[] {
    return [...this.#frames.keys()]
  }

  get(frameId: string): LiveFrame | undefined {
    return this.#frames.get(frameId)
  }
}

function remember<T>(known: Map<string, T>, url: string, value: T): void {
  known.delete(url)
  known.set(url, value)
  const [oldest = ''] = known.keys()
  if (known.size > rememberedAddresses) known.delete(oldest)
}

function toPageFrame(frame: Protocol.Page.Frame, view: LiveView): PageFrame {
  return {
    frameId: frame.id,
    isMainFrame: frame.id === view.targetId,
    url: frame.url + (frame.urlFragment ?? ''),
    // Frames without an origin of their own are told from all others, whoever made them.
    origin: frame.securityOrigin === '://' ? 'null' : frame.securityOrigin,
  }
}
