import type { Protocol } from 'puppeteer-core'
import type { PersonAct } from '../../protocol/page_reports.ts'
import type { NewWindow, NewWindowDetails } from '../../protocol/page_views.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

type TargetInfo = Protocol.Target.TargetInfo
type Paused = Protocol.Fetch.RequestPausedEvent

interface OpenedTarget {
  readonly targetId: string
  /** The view that has opened it, unless the two were parted from the start. */
  readonly openerId: string | undefined
  readonly createdAtMs: number
  /** Whether the opener can write into the new window. */
  readonly hasOpener: boolean
}

interface OpenedLink {
  readonly url: string
  readonly timeMs: number
}

interface TakenWindow {
  readonly targetId: string
  readonly opener: LiveView
  /** The page that has opened it. */
  readonly openerAddress: string
}

/** A page may take its time to open what a person has clicked for. */
const actCountsMs = 5000
/** Time enough for the window of a click, before the next one counts in its place. */
const windowOpensMs = 1000
/** On a busy machine the windows of many links come late. Each counts for its own address alone. */
const linkCountsMs = 60_000
/** Each window takes the engine some time, in which the page that opens it does nothing else, and hears no click. */
const mostWithoutAct = 10

/**
 * Windows that pages open, from the engine's first sign of them until the window has made a view for each. The
 * engine tells of the target, the element tells of the window, and nothing but their order joins the two.
 */
export class NewWindows {
  readonly #opened: OpenedTarget[] = []
  readonly #taken = new Map<number, TakenWindow>()
  /** Those into which a page can write. */
  readonly #reachable = new Set<number>()
  /** A new window may send its first request before anybody knows of it. */
  readonly #held = new Map<string, Paused[]>()
  readonly #calls = new Map<LiveView, Protocol.Page.WindowOpenEvent[]>()
  /** What people have done in pages and no window has been opened for yet. */
  readonly #actTimesMs = new Map<LiveView, number[]>()
  /** Those that people have opened beside a page, and whose windows are still to come. */
  readonly #links = new Map<LiveView, OpenedLink[]>()
  /** How many windows a page has opened since somebody has done something there. */
  readonly #countsWithoutAct = new Map<LiveView, number>()

  onTargetCreated({ targetId, type, url, openerId, canAccessOpener: hasOpener }: TargetInfo): void {
    // Until a page element has it, a target is of no type.
    if (type !== 'other' || url !== '') return
    this.#opened.push({ targetId, openerId, hasOpener, createdAtMs: performance.now() })
    this.#held.set(targetId, [])
  }

  forgetTarget(targetId: string): void {
    const index = this.#opened.findIndex((opened) => opened.targetId === targetId)
    if (index >= 0) this.#opened.splice(index, 1)
    this.#held.delete(targetId)
  }

  followCalls(view: LiveView): void {
    const calls: Protocol.Page.WindowOpenEvent[] = []
    this.#calls.set(view, calls)
    view.onEachSession((session) =>
      session.on('Page.windowOpen', (call) => {
        calls.push(call)
        const count = (this.#countsWithoutAct.get(view) ?? 0) + 1
        this.#countsWithoutAct.set(view, count)
        // As long as the page is held: later, this could end a script of ours.
        if (count > mostWithoutAct) void session.send('Runtime.terminateExecution').catch(ignoreIfGone)
        // The protocol holds the new window, and with it the page that opens it, until a debugger lets go.
        void session.send('Runtime.runIfWaitingForDebugger').catch(ignoreIfGone)
      }),
    )
  }

  forgetView(view: LiveView): void {
    this.#calls.delete(view)
    this.#actTimesMs.delete(view)
    this.#links.delete(view)
    this.#countsWithoutAct.delete(view)
  }

  noteAct(view: LiveView, act: PersonAct): void {
    const nowMs = performance.now()
    this.#countsWithoutAct.delete(view)
    // Several links may be clicked in a row. Whoever types wants many letters, not many windows.
    const others = act === 'press' ? this.#actsSince(view, nowMs - windowOpensMs) : []
    this.#actTimesMs.set(view, [...others, nowMs])
  }

  noteLink(view: LiveView, url: string): void {
    const timeMs = performance.now()
    const others = this.#links.get(view)?.filter((link) => link.timeMs > timeMs - linkCountsMs) ?? []
    this.#links.set(view, [...others, { url, timeMs }])
  }

  /** Whether the request now waits for the view that its window will get. */
  hold(paused: Paused): boolean {
    const held = this.#held.get(paused.frameId)
    held?.push(paused)
    return held !== undefined
  }

  /** Gives the requests that have waited; later ones don't wait. */
  heldRequests(targetId: string): readonly Paused[] {
    const held = this.#held.get(targetId) ?? []
    this.#held.delete(targetId)
    return held
  }

  /** The element of a view has told of a new window. Views that are being opened have targets of the same kind. */
  describe(opener: LiveView, { windowId, url }: NewWindow, areViewsOpening: boolean): NewWindowDetails {
    const own = this.#opened.find(({ openerId }) => openerId === opener.targetId)
    const opened = own ?? this.#openedByPerson(areViewsOpening)
    if (opened) {
      this.#opened.splice(this.#opened.indexOf(opened), 1)
      this.#taken.set(windowId, { targetId: opened.targetId, opener, openerAddress: opener.address })
      if (opened.hasOpener) this.#reachable.add(windowId)
    }
    const calls = this.#calls.get(opener) ?? []
    const index = calls.findIndex((each) => each.url === url || (each.url === '' && url === 'about:blank'))
    const [call] = index < 0 ? [] : calls.splice(index, 1)
    // Where no script has called, a person did it with the middle button or a key, or a script has made that up.
    const isWanted = call?.userGesture !== false && opener.frames.isTouched && this.#takeAct(opener)
    const hasGesture = (!call && this.#takeLink(opener, url)) || isWanted
    return { hasGesture, hasOpener: own?.hasOpener ?? false }
  }

  /**
   * A link opened with the middle button or a key has no opener. On a busy machine several may have been clicked by now,
   * and the engine tells of them in their order. Among others the latest one is meant.
   */
  #openedByPerson(areOthersOpening: boolean): OpenedTarget | undefined {
    const opened = this.#opened.filter(({ openerId }) => openerId === undefined)
    const earliestMs = performance.now() - actCountsMs
    const first = opened.find(({ createdAtMs }) => createdAtMs > earliestMs)
    return areOthersOpening ? opened.at(-1) : (first ?? opened.at(-1))
  }

  /** One click opens one window. */
  #takeAct(view: LiveView): boolean {
    const [used, ...others] = this.#actsSince(view, performance.now() - actCountsMs)
    this.#actTimesMs.set(view, others)
    return used !== undefined
  }

  #takeLink(view: LiveView, url: string): boolean {
    const links = this.#links.get(view) ?? []
    const index = links.findIndex((link) => link.url === url)
    return index >= 0 && links.splice(index, 1).length > 0
  }

  #actsSince(view: LiveView, sinceMs: number): readonly number[] {
    return this.#actTimesMs.get(view)?.filter((timeMs) => timeMs > sinceMs) ?? []
  }

  /** To be asked before it is taken. */
  isReachable(windowId: number): boolean {
    return this.#reachable.delete(windowId)
  }

  take(windowId: number): TakenWindow {
    const taken = this.#taken.get(windowId)
    if (!taken) throw new Error(`there is no new window ${windowId}`)
    this.#taken.delete(windowId)
    return taken
  }
}
