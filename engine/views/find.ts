import { inTime } from '../../host/time_limit.ts'
import type { DocumentLayout } from '../../protocol/framed_document.ts'
import type { MatchPiece, MatchPlaces, SelectionAmongMatches } from '../../protocol/page_reports.ts'
import { type MatchMark, pageViewEvents, type SearchStart } from '../../protocol/page_views.ts'
import { isDocumentViewer } from './document_texts.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'

interface FoundInFrame {
  readonly frameId: string
  readonly count: number
  /** The first match that the person has not scrolled past. */
  readonly first: number
  /** The one that the person has come to, if it is there. */
  readonly active?: number | undefined
  readonly selection?: SelectionAmongMatches | undefined
}

interface Wanted {
  readonly text: string
  readonly coveredBelow: number
  readonly start: SearchStart
}

/** Frames that hang hold nobody up who is done. */
const answersWithinMs = 1000

const nothing: MatchPlaces = { others: [], active: [], isAskedFor: false }

/**
 * Find in page. The engine has none for page views, so a script of ours looks in every frame. It leaves nothing there
 * by which a page could learn what is searched for: the window draws the marks.
 */
export class ViewFind {
  readonly #view: LiveView
  #found: readonly FoundInFrame[] = []
  /** The chosen match, counted through all frames. */
  #active = 0
  /** Marked without being brought into sight. Somebody who only opens a search may want something else. */
  #isToBeShown = false
  #lastSearch = 0
  #searching: Promise<void> | undefined
  #wanted: Wanted | undefined
  /** Where the whole page has matches, in its main frame's pixels; nothing when nobody searches. */
  #places: MatchPlaces | undefined
  /** The latest frame around the active match that has been told to bring it into sight. The next one follows. */
  #comingIntoSight: Promise<unknown> | undefined

  constructor(view: LiveView) {
    this.#view = view
    view.onEachSession((session) => {
      session.on('Page.frameNavigated', ({ frame }) => this.#leaveDocument(frame.id))
    })
  }

  all(wanted: Wanted): Promise<void> {
    this.#places ??= nothing
    this.#wanted = wanted
    this.#searching = this.#search(this.#wanted, ++this.#lastSearch)
    return this.#searching
  }

  /** Goes on from the match in sight, in the page as it is now. */
  next(forward: boolean): Promise<void> {
    this.#searching = this.#step(forward, this.#searching)
    return this.#searching
  }

  async #step(forward: boolean, earlier: Promise<void> | undefined): Promise<void> {
    const search = this.#lastSearch
    await earlier
    const wanted = this.#wanted
    if (!wanted || search !== this.#lastSearch) return
    const before = this.#activeFrame()
    const isWaiting = this.#isOutOfSight
    const frameIds = this.#view.frames.ids()
    const found = await Promise.all(frameIds.map((frameId) => this.#findIn(frameId, wanted, 'findAgain')))
    if (search !== this.#lastSearch) return
    this.#found = found.filter(({ count }) => count > 0)
    const count = this.#count()
    const known = this.#indexOf(found.find(({ frameId }) => frameId === before?.frameId))
    if (known === undefined) this.#active = this.#found[0]?.first ?? 0
    else if (count > 0) this.#active = (known + (forward ? Number(!isWaiting) : count - 1)) % count
    this.#isToBeShown = false
    const now = this.#activeFrame()
    if (before && before.frameId !== now?.frameId) await this.#ask(before.frameId, 'showMatch', null)
    await this.#showActive()
  }

  /** Nobody has come to the match yet. */
  get #isOutOfSight(): boolean {
    return this.#isToBeShown && this.#places?.active.length === 0
  }

  /** Of a frame's active match, among those of all frames. */
  #indexOf(frame: FoundInFrame | undefined, index = frame?.active): number | undefined {
    if (!frame || index === undefined || frame.count === 0) return undefined
    const earlier = this.#found.slice(0, this.#found.indexOf(frame))
    return earlier.reduce((sum, { count }) => sum + count, index)
  }

  /** Answers whether the frame has a PDF without its text, and waits for it. */
  async beginDocumentText(frameId: string, layout: DocumentLayout): Promise<boolean> {
    await this.#install(frameId)
    return (await this.#ask(frameId, 'beginDocumentText', layout)) === true
  }

  async clear(): Promise<void> {
    if (!this.#places) return
    this.#end()
    await this.#forgetMatches()
  }

  /** The person has what they looked for: it stays selected, unless they have gone on in the page already. */
  async finish(): Promise<void> {
    const search = this.#lastSearch
    // Whoever types fast is done before anything is found.
    if (this.#searching) await inTime(answersWithinMs, this.#searching)
    if (!this.#places || search !== this.#lastSearch) return
    const active = this.#isOutOfSight ? undefined : this.#activeFrame()
    this.#end()
    const ended = this.#lastSearch
    const isUsed = (frameId: string) => inTime(answersWithinMs, this.#ask(frameId, 'isUsedSinceFound', null))
    const used = active ? await Promise.all(this.#view.frames.ids().map(isUsed)) : []
    // Another search may have begun.
    if (ended !== this.#lastSearch) return
    if (active && !used.includes(true)) {
      await this.#ask(active.frameId, 'selectMatch', null)
      // Whoever was typing elsewhere in the page would get the keyboard back there.
      await this.#ask(active.frameId, 'goOnFromHere', null)
    }
    if (ended === this.#lastSearch) await this.#forgetMatches()
  }

  /** Each frame tells of its own matches and of those in the frames that it holds. */
  place(frameId: string, places: MatchPlaces): void {
    // The last words of a search that has ended.
    if (!this.#places) return
    if (frameId === this.#view.targetId) {
      this.#places = places
      this.drawMarks()
    } else {
      const told = this.#view.worlds.tellAround(frameId, 'placeFrameMatches', { frameId, places })
      const placed = told.catch(ignoreIfGone)
      if (places.isAskedFor) this.#comingIntoSight = placed
    }
  }

  /** Also when the page is drawn at another scale. */
  drawMarks(): void {
    if (!this.#places) return
    const { scale } = this.#view.settings
    const toMark = (piece: MatchPiece): MatchMark => {
      const [left, top, width, height] = piece.map((value) => value * scale) as unknown as MatchPiece
      return { left, top, width, height }
    }
    const { others, active } = this.#places
    this.#view.tell(pageViewEvents.matchesPlaced, { others: others.map(toMark), active: active.map(toMark) })
  }

  #end(): void {
    this.#lastSearch++
    this.#wanted = undefined
    this.#found = []
    if (!this.#places) return
    this.#places = nothing
    this.drawMarks()
    this.#places = undefined
  }

  #leaveDocument(frameId: string): void {
    if (frameId === this.#view.targetId) this.#end()
    else if (this.#found.some((found) => found.frameId === frameId)) this.place(frameId, nothing)
  }

  async #search(wanted: Wanted, search: number): Promise<void> {
    const frameIds = this.#view.frames.ids()
    const found = await Promise.all(frameIds.map((frameId) => this.#findIn(frameId, wanted)))
    // Some frames may have begun only after the search was over.
    if (!this.#places) return this.#forgetMatches()
    if (search !== this.#lastSearch) return
    this.#found = found.filter(({ count }) => count > 0)
    this.#active = this.#firstOf(wanted)
    const active = this.#activeFrame()?.frameId
    const others = frameIds.filter((frameId) => frameId !== active)
    this.#isToBeShown = wanted.start === 'reopened'
    await Promise.all([this.#showActive(), ...others.map((frameId) => this.#ask(frameId, 'showMatch', null))])
  }

  #firstOf({ start }: Wanted): number {
    const count = this.#count()
    if (count === 0) return 0
    const inSight = this.#found[0]?.first ?? 0
    const frame = this.#found.find(({ selection }) => selection)
    const isMatch = frame?.selection?.isMatch === true
    const goesOn = start === 'next' || start === 'previous'
    if (!goesOn && !isMatch) return inSight
    const from = this.#indexOf(frame, frame?.selection?.index) ?? inSight
    const step = start === 'previous' ? -1 : Number(isMatch && start === 'next')
    return (from + step + count) % count
  }

  async #forgetMatches(): Promise<void> {
    await Promise.all(this.#view.frames.ids().map((frameId) => this.#ask(frameId, 'clearMatches', null)))
  }

  async #findIn(
    frameId: string,
    { text, coveredBelow }: Wanted,
    question: 'findAll' | 'findAgain' = 'findAll',
  ): Promise<FoundInFrame> {
    await this.#install(frameId)
    const wanted = {
      text: isDocumentViewer(this.#view, frameId) ? '' : text,
      coveredBelow: coveredBelow / this.#view.settings.scale,
    }
    const found = (await this.#ask(frameId, question, wanted)) as Omit<FoundInFrame, 'frameId'> | undefined
    return { count: 0, first: 0, ...found, frameId }
  }

  #install(frameId: string): Promise<void> {
    return this.#view.worlds.installOnce('find_in_page', () => readPageScript('find_in_page'), frameId)
  }

  /** Less of the page is in sight than before. */
  async showAgain(): Promise<void> {
    if (!this.#wanted) return
    this.#isToBeShown = false
    await this.#showActive()
  }

  async #showActive(): Promise<void> {
    const search = this.#lastSearch
    const frame = this.#activeFrame()
    if (frame) await this.#ask(frame.frameId, this.#isToBeShown ? 'markMatch' : 'showMatch', frame.index)
    // The bar makes way for it, and has to know where it is.
    let latest: unknown
    while (latest !== this.#comingIntoSight) {
      latest = this.#comingIntoSight
      await latest
    }
    if (search !== this.#lastSearch) return
    this.#view.tell(pageViewEvents.findResultReceived, {
      activeMatchOrdinal: this.#active,
      numberOfMatches: this.#count(),
      isDoneCounting: true,
    })
  }

  #count(): number {
    return this.#found.reduce((sum, { count }) => sum + count, 0)
  }

  #activeFrame(): { readonly frameId: string; readonly index: number } | undefined {
    let index = this.#active
    for (const { frameId, count } of this.#found) {
      if (index < count) return { frameId, index }
      index -= count
    }
    return undefined
  }

  /** A frame may go while it is asked. */
  #ask(frameId: string, name: string, value: unknown): Promise<unknown> {
    return this.#view.worlds.ask(name, value, frameId).catch(() => undefined)
  }
}
