import type { Protocol } from 'puppeteer-core'
import type { NewWindow, NewWindowDetails } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

type TargetInfo = Protocol.Target.TargetInfo
type Paused = Protocol.Fetch.RequestPausedEvent

interface OpenedTarget {
  readonly targetId: string
  /** The view that has opened it, unless the two were parted from the start. */
  readonly openerId: string | undefined
}

/**
 * Windows that pages open, from the engine's first sign of them until the window has made a view for each. The
 * engine tells of the target, the element tells of the window, and nothing but their order joins the two.
 */
export class NewWindows {
  readonly #opened: OpenedTarget[] = []
  readonly #targetIds = new Map<number, string>()
  /** A new window may send its first request before anybody knows of it. */
  readonly #held = new Map<string, Paused[]>()
  readonly #calls = new Map<LiveView, Protocol.Page.WindowOpenEvent[]>()

  onTargetCreated({ targetId, type, url, openerId }: TargetInfo): void {
    // Until a page element has it, a target is of no type.
    if (type !== 'other' || url !== '') return
    this.#opened.push({ targetId, openerId })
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
    view.onEachSession((session) => session.on('Page.windowOpen', (call) => void calls.push(call)))
  }

  forgetView(view: LiveView): void {
    this.#calls.delete(view)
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

  /** The element of a view has told of a new window. */
  describe(opener: LiveView, { windowId, url }: NewWindow): NewWindowDetails {
    const own = this.#opened.find(({ openerId }) => openerId === opener.targetId)
    // A link opened with the middle button or a key has no opener. People are slower than the engine, so the
    // latest one is meant.
    const opened = own ?? this.#opened.findLast(({ openerId }) => openerId === undefined)
    if (opened) {
      this.#opened.splice(this.#opened.indexOf(opened), 1)
      this.#targetIds.set(windowId, opened.targetId)
    }
    const calls = this.#calls.get(opener) ?? []
    const index = calls.findIndex((each) => each.url === url || (each.url === '' && url === 'about:blank'))
    const [call] = index < 0 ? [] : calls.splice(index, 1)
    // No script has called: a person did it with the middle button or a key. But the first script of a new page may
    // have been quicker than the protocol, and nobody has touched that page yet.
    return { hasGesture: (call?.userGesture ?? true) && opener.frames.isTouched }
  }

  take(windowId: number): string {
    const targetId = this.#targetIds.get(windowId)
    if (!targetId) throw new Error(`there is no new window ${windowId}`)
    this.#targetIds.delete(windowId)
    return targetId
  }
}
