import type { MatchPiece, MatchPlaces } from '../../../protocol/page_reports.ts'
import { isScriptless } from '../is_scriptless.ts'
import { report } from '../world.ts'
import { type Box, canBeSeen, commonPart, viewportBox } from './box.ts'
import { isDrawnIn } from './drawn_parent.ts'
import { type Marked, MarkedFrame, type MarkedWords } from './marked.ts'
import { NearElements } from './near_elements.ts'
import { Sight } from './sight.ts'

const waitMs = { moving: 100, resting: 250 }
/** So many matches before and after one that was scrolled to may have come into sight with it. */
const neighbours = 300
/** After a look, so many times as long as it took is left to the page. */
const restAfterLook = 19

type Marks = ReturnType<Marked['marksAt']>

/**
 * Tells where marks are to be drawn over the frame. Drawn from outside, they would lag behind what moves: so they go
 * when it begins to move and come back when it rests.
 */
export class MarkWatch {
  #texts: readonly MarkedWords[] = []
  readonly #frames = new Map<string, MarkedFrame>()
  #near = new NearElements([])
  #listeners = new AbortController()
  /** Where each stood when last looked at. */
  #places = new Map<Marked, string>()
  #drawn = new Map<Marked, Marks>()
  #told = nothing
  #timer: ReturnType<typeof setTimeout> | undefined
  #nextLookMs = Number.POSITIVE_INFINITY
  #mayLookMs = 0

  /** For a new search. What was drawn stays until the first look. */
  begin(texts: readonly MarkedWords[]): void {
    const hadMarks = this.#told !== nothing
    this.end()
    // Whatever lies around this frame begins anew too, and has to be told again.
    if (hadMarks) this.#told = ''
    this.#texts = texts
    this.#near = new NearElements(texts.map(({ element }) => element))
    this.#listeners = new AbortController()
    const options = { capture: true, passive: true, signal: this.#listeners.signal }
    for (const type of ['scroll', 'resize']) {
      addEventListener(type, this.#onMove, options)
      visualViewport?.addEventListener(type, this.#onMove, options)
    }
    // Where no timer of ours runs, nothing else would bring the marks back.
    if (isScriptless())
      for (const type of ['scrollend', 'resize']) addEventListener(type, () => this.lookNow(), options)
  }

  end(): void {
    this.#listeners.abort()
    this.#near.end()
    clearTimeout(this.#timer)
    this.#nextLookMs = Number.POSITIVE_INFINITY
    this.#texts = []
    this.#frames.clear()
    this.#places.clear()
    this.#drawn.clear()
    this.#told = nothing
  }

  get showsActive(): boolean {
    return [...this.#drawn.values()].some(({ active }) => active.length > 0)
  }

  /** Takes everything to rest where it stands. */
  lookNow(near?: Marked, isAskedFor = near !== undefined): void {
    const index = this.#texts.indexOf(near as MarkedWords)
    // To locate tens of thousands takes a second. Those that are in sight all the same come with the next look.
    const isTold = this.#near.isKnown || isScriptless()
    const isNear = ({ element }: Marked, at: number) =>
      index < 0 || Math.abs(at - index) <= neighbours || (isTold && this.#near.has(element))
    this.#look([...this.#texts.filter(isNear), ...this.#frames.values()], true)
    this.#tell(isAskedFor)
  }

  /** A frame in this one has other marks. */
  placeFrame(frameId: string, element: HTMLElement, places: MatchPlaces): MarkedFrame | undefined {
    const known = this.#frames.get(frameId)
    this.#frames.delete(frameId)
    if (known) this.#drawn.delete(known)
    if (places.others.length + places.active.length === 0) {
      this.#tell()
      return undefined
    }
    const frame = new MarkedFrame(element, places)
    this.#frames.set(frameId, frame)
    // It comes at once, unless it is moving.
    this.#places.set(frame, (known && this.#places.get(known)) ?? placeOf(frame))
    this.#look([...this.#drawn.keys(), frame])
    this.#tell()
    return frame
  }

  #look(looked: Iterable<Marked>, isResting = false): void {
    const begunMs = performance.now()
    const sight = new Sight()
    const places = new Map<Marked, string>()
    this.#drawn.clear()
    let isMoving = false
    for (const marked of looked) {
      const boxes = marked.locate()
      if (!boxes.some((box) => canBeSeen(commonPart(box, sight.viewport)))) continue
      const place = toText(sight.viewport, boxes)
      places.set(marked, place)
      if (isResting || place === this.#places.get(marked))
        this.#drawn.set(marked, visibleMarks(marked, boxes, sight))
      else isMoving = true
    }
    this.#places = places
    const endedMs = performance.now()
    this.#mayLookMs = endedMs + (endedMs - begunMs) * restAfterLook
    this.#lookWithin(isMoving ? waitMs.moving : waitMs.resting)
  }

  readonly #lookAgain = () => {
    this.#nextLookMs = Number.POSITIVE_INFINITY
    if (document.hidden) return this.#lookWithin(waitMs.resting)
    const near = this.#texts.filter(({ element }) => this.#near.has(element))
    this.#look([...near, ...this.#frames.values()])
    this.#tell()
  }

  #lookWithin(ms: number): void {
    if (this.#texts.length + this.#frames.size === 0) return
    const now = performance.now()
    const next = Math.max(now + ms, this.#mayLookMs)
    if (next >= this.#nextLookMs) return
    this.#nextLookMs = next
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.#lookAgain, next - now)
  }

  readonly #onMove = ({ target, isTrusted }: Event) => {
    // By the time that one of its own events takes, a page could tell that there are marks.
    if (!isTrusted) return
    const inside = [...this.#drawn.keys()].filter(
      ({ element }) => !(target instanceof Element) || isDrawnIn(element, target),
    )
    // Scrolling to a match is told of when its marks are there already.
    if (inside.some((marked) => placeOf(marked) !== this.#places.get(marked))) {
      for (const marked of inside) this.#drawn.delete(marked)
      this.#tell()
    }
    this.#lookWithin(waitMs.moving)
  }

  #tell(isAskedFor = false): void {
    const places = toPlaces([...this.#drawn.values()])
    const text = JSON.stringify(places)
    if (text === this.#told && !isAskedFor) return
    this.#told = text
    report('matches', { ...places, isAskedFor })
  }
}

const nothing = JSON.stringify(toPlaces([]))

function visibleMarks(marked: Marked, boxes: readonly Box[], sight: Sight): Marks {
  const { others, active } = marked.marksAt(boxes)
  const visible = (each: readonly Box[]) =>
    each.map((box) => sight.visiblePart(box, marked.element)).filter((box) => box !== undefined)
  return { others: visible(others), active: visible(active) }
}

function placeOf(marked: Marked): string {
  return toText(viewportBox(), marked.locate())
}

function toText(...[viewport, boxes]: [Box, readonly Box[]]): string {
  return [viewport, ...boxes].map(({ left, top, right, bottom }) => [left, top, right, bottom]).join()
}

function toPlaces(marks: readonly Marks[]): Omit<MatchPlaces, 'isAskedFor'> {
  const { offsetLeft, offsetTop, scale } = visualViewport as VisualViewport
  const toPiece = ({ left, top, right, bottom }: Box): MatchPiece => {
    const piece = [left - offsetLeft, top - offsetTop, right - left, bottom - top] as const
    return piece.map((value) => Math.round(value * scale * 100) / 100) as unknown as MatchPiece
  }
  return {
    others: marks.flatMap(({ others }) => others.map(toPiece)),
    active: marks.flatMap(({ active }) => active.map(toPiece)),
  }
}
