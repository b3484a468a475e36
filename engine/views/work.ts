import { setTimeout } from 'node:timers/promises'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

/** In bytes from one look to the next. Who only asks for news moves less. */
const muchData = 2 ** 20
/** A piece of a file, in bytes: nobody asks a question as long as that. */
const pieceLength = 2 ** 16
/** How long the largest piece takes. The end of some is told to nobody. */
const pieceLimitMs = 600_000
/** The engine closes the sockets of a frozen page, and a talk or a terminal may end with them. One speaks at least so often. */
const socketSpeaksMs = 120_000
/** Many pages have one for no more than news. */
const socketLimitMs = 3_600_000
/** How long a worker is looked at, and what memory one takes meanwhile that only waits or ticks. */
const lookMs = 1000
const littleMemory = 2 ** 12

/** What a page that nobody sees still does for the person: it sends, receives, talks, or computes in a worker. */
export class ViewWork {
  readonly #view: LiveView
  #watch: WorkWatch | undefined

  constructor(view: LiveView) {
    this.#view = view
  }

  watch(isWatched: boolean): void {
    this.#watch?.end()
    this.#watch = isWatched ? new WorkWatch(this.#view) : undefined
  }

  async isUnderWay(): Promise<boolean> {
    return (await this.#watch?.isUnderWay()) ?? false
  }
}

class WorkWatch {
  /** A session of its own: the view's feels every request then. */
  readonly #session: Promise<CDPSession | undefined>
  readonly #workers = new Set<CDPSession>()
  /** Those without an answer, with when they went out. */
  readonly #pieces = new Map<string, number>()
  readonly #beganAtMs = performance.now()
  #movedBytes = 0
  #socketSpokeAtMs = Number.NEGATIVE_INFINITY

  constructor(view: LiveView) {
    this.#session = this.#begin(view).catch(() => undefined)
  }

  end(): void {
    this.#session.then((session) => session?.detach()).catch(ignoreIfGone)
  }

  async isUnderWay(): Promise<boolean> {
    const movedBytes = this.#movedBytes
    this.#movedBytes = 0
    const now = performance.now()
    const isSending = this.#pieces.values().some((sentAtMs) => now - sentAtMs < pieceLimitMs)
    const isTalking = now - this.#socketSpokeAtMs < socketSpeaksMs && now - this.#beganAtMs < socketLimitMs
    if (isSending || isTalking || movedBytes >= muchData) return true
    return (await Promise.all([...this.#workers].map(isComputing))).includes(true)
  }

  async #begin({ session, targetId }: LiveView): Promise<CDPSession | undefined> {
    const own = await session.connection()?.createSession({ targetId } as Protocol.Target.TargetInfo)
    if (own) this.#listen(own)
    return own
  }

  #listen(session: CDPSession): void {
    session.on('Network.requestWillBeSentExtraInfo', ({ requestId, headers }) => {
      const [, length] = Object.entries(headers).find(([name]) => /^content-length$/i.test(name)) ?? []
      this.#movedBytes += Number(length ?? 0)
      if (Number(length) >= pieceLength) this.#pieces.set(requestId, performance.now())
    })
    const forget = ({ requestId }: { readonly requestId: string }) => void this.#pieces.delete(requestId)
    session.on('Network.responseReceivedExtraInfo', forget)
    session.on('Network.loadingFailed', forget)
    session.on('Network.dataReceived', ({ dataLength }) => {
      this.#movedBytes += dataLength
    })
    const noteSocket = () => {
      this.#socketSpokeAtMs = performance.now()
    }
    session.on('Network.webSocketFrameReceived', noteSocket)
    session.on('Network.webSocketFrameSent', noteSocket)
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type } }) => {
      const part = session.connection()?.session(sessionId)
      if (!part) return
      if (type === 'worker') this.#workers.add(part)
      this.#listen(part)
    })
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      for (const worker of this.#workers) if (worker.id() === sessionId) this.#workers.delete(worker)
    })
    const parts = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }
    const filter = [{ type: 'worker' }, { type: 'iframe' }, { exclude: true }]
    session.send('Target.setAutoAttach', { ...parts, filter }).catch(ignoreIfGone)
    session
      .send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 })
      .catch(ignoreIfGone)
  }
}

/** No engine tells how busy a worker is. One that does something answers late, or takes memory for it. */
async function isComputing(worker: CDPSession): Promise<boolean> {
  const usedMemory = async () => {
    await worker.send('Runtime.evaluate', { expression: '0' })
    return (await worker.send('Runtime.getHeapUsage')).usedSize
  }
  const look = async () => {
    const before = await usedMemory()
    await setTimeout(lookMs)
    return Math.abs((await usedMemory()) - before) > littleMemory
  }
  // It may have ended.
  return Promise.race([look().catch(() => false), setTimeout(3 * lookMs, true, { ref: false })])
}
