import { setTimeout } from 'node:timers/promises'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { ignoreIfGone } from '../ignore_if_gone.ts'
import type { LiveView } from '../live_view.ts'

/** Those that a page's next state can depend on. */
const counted = new Set<Protocol.Network.ResourceType | undefined>([
  'Document',
  'Fetch',
  'XHR',
  'Script',
  'Stylesheet',
])
const lookEveryMs = 25
/** Some ask for as long as there may be news. */
const limitMs = 5000
/** What comes later, a page does by itself: some never stop asking. */
const answerBeginsMs = 1500
const documentLimitMs = 15_000

/**
 * What a page has under way since the last step. A session of its own watches it: the view's own one feels every request
 * then.
 */
export class PageRequests {
  readonly #pending = new Map<string, Protocol.Network.ResourceType | undefined>()
  readonly #session: Promise<CDPSession | undefined>
  /** Frames that have asked for their first document, and when. */
  readonly #emptyFrames = new Map<string, number>()
  readonly #frames: LiveView['frames']
  #beganAtMs = 0

  constructor({ session, targetId, frames }: LiveView) {
    this.#frames = frames
    // The end of a document's own request is told to nobody when it comes from another process.
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === targetId) this.#pending.clear()
    })
    this.#session = this.#watch(session, targetId).catch(() => undefined)
  }

  /** What was under way before counts no more. */
  begin(): void {
    this.#pending.clear()
    this.#emptyFrames.clear()
    this.#beganAtMs = performance.now()
  }

  get isQuiet(): boolean {
    const passedMs = performance.now() - this.#beganAtMs
    const isDocument = this.#pending.values().some((type) => type === 'Document')
    const hasAll = this.#pending.size === 0 || passedMs > (isDocument ? documentLimitMs : limitMs)
    return hasAll && !this.#emptyFrames.entries().some(([id, sinceMs]) => this.#isComing(id, sinceMs))
  }

  #isComing(frameId: string, sinceMs: number): boolean {
    const url = this.#frames.get(frameId)?.document.url
    return (url === '' || url === 'about:blank') && performance.now() - sinceMs < limitMs
  }

  async untilQuiet(): Promise<void> {
    await this.#session
    while (!this.isQuiet) await setTimeout(lookEveryMs)
  }

  end(): void {
    this.#session.then((session) => session?.detach()).catch(ignoreIfGone)
  }

  async #watch(view: CDPSession, targetId: string): Promise<CDPSession | undefined> {
    const session = await view.connection()?.createSession({ targetId } as Protocol.Target.TargetInfo)
    if (!session) return undefined
    session.on('Network.requestWillBeSent', ({ requestId, type, frameId }) => {
      const now = performance.now()
      // How one of a frame ends is told elsewhere.
      if (type === 'Document' && frameId !== targetId) {
        if (frameId !== undefined) this.#emptyFrames.set(frameId, now)
        return
      }
      if (type === 'Document') this.#beganAtMs = now
      const isLate = now - this.#beganAtMs > answerBeginsMs
      if (counted.has(type) && !isLate) this.#pending.set(requestId, type)
    })
    const forget = ({ requestId }: { readonly requestId: string }) => void this.#pending.delete(requestId)
    session.on('Network.loadingFinished', forget)
    session.on('Network.loadingFailed', forget)
    await session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 })
    return session
  }
}
