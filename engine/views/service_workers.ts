import type { CDPSession, Connection, Protocol } from 'puppeteer-core'
import { pageViewQuestions } from '../../protocol/page_views.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { type EngineIdentity, userAgentOverride } from './user_agent.ts'

type TargetInfo = Protocol.Target.TargetInfo

const checkIntervalMs = 30_000
/** A worker that is busy answers late, and no navigation waits for that. */
const renamingLimitMs = 300

/**
 * A site's service worker makes requests of its own, also for the pages that it gives. Left alone it says of itself what
 * the engine says, and the site sends its page for desktops where the person wants the one for phones.
 */
export class ServiceWorkers {
  readonly #engine: CDPSession
  readonly #identity: EngineIdentity
  readonly #views: ReadonlyMap<unknown, LiveView>
  readonly #running = new Map<string, TargetInfo>()
  /** Of those that say something else. */
  readonly #sessions = new Map<string, Promise<CDPSession>>()
  #check: ReturnType<typeof setInterval> | undefined

  constructor(engine: CDPSession, identity: EngineIdentity, views: ReadonlyMap<unknown, LiveView>) {
    this.#engine = engine
    this.#identity = identity
    this.#views = views
    engine.on('Target.targetCreated', ({ targetInfo }) => this.#onCreated(targetInfo))
    engine.on('Target.targetDestroyed', ({ targetId }) => {
      this.#running.delete(targetId)
      this.#sessions.delete(targetId)
    })
  }

  /** Before the view loads a page of the site, which may be wanted in another form than the last time. */
  async renew(view: LiveView, url = view.address): Promise<void> {
    const workers = this.#running.values().filter((worker) => isSameSite(worker.url, url))
    await Promise.all([...workers].map((worker) => this.#ask(worker, view).catch(ignoreIfGone)))
  }

  #onCreated(worker: TargetInfo): void {
    if (worker.type !== 'service_worker' || !/^https?:/.test(worker.url)) return
    this.#running.set(worker.targetId, worker)
    const view = this.#viewOf(worker)
    if (!view) return
    // Its first request may go out before the window has answered. Nearly all sites are wanted in one form.
    this.#rename(worker, view.settings.userAgent)
      .then(() => this.#ask(worker, view))
      .catch(ignoreIfGone)
  }

  async #ask(worker: TargetInfo, view: LiveView): Promise<void> {
    const wanted = await view.ask(pageViewQuestions.userAgentFor, worker.url)
    if (wanted) await this.#rename(worker, wanted)
  }

  async #rename({ targetId }: TargetInfo, userAgent: string): Promise<void> {
    if (userAgent === this.#identity.userAgent) return this.#leave(targetId)
    const session = await this.#sessions.getOrInsertComputed(targetId, () => this.#attach(targetId))
    const renamed = session.send(
      'Emulation.setUserAgentOverride',
      userAgentOverride(this.#identity, userAgent),
    )
    // One that has just begun waits for whoever came to it meanwhile.
    session.send('Runtime.runIfWaitingForDebugger').catch(ignoreIfGone)
    const late = new Promise((resolve) => setTimeout(resolve, renamingLimitMs))
    await Promise.race([renamed.catch(ignoreIfGone), late])
  }

  async #attach(targetId: string): Promise<CDPSession> {
    this.#check ??= setInterval(() => this.#leaveUnused(), checkIntervalMs).unref()
    const connection = this.#engine.connection() as Connection
    const session = await connection.createSession({ targetId } as TargetInfo)
    // It has ended. Begun anew, it would wait for whoever is still attached.
    session.once('Inspector.targetCrashed', () => this.#leave(targetId).catch(ignoreIfGone))
    return session
  }

  /** The engine ends no worker that somebody is attached to. */
  #leaveUnused(): void {
    for (const targetId of this.#sessions.keys()) {
      const worker = this.#running.get(targetId)
      if (!worker || !this.#viewOf(worker)) this.#leave(targetId).catch(ignoreIfGone)
    }
    if (this.#sessions.size > 0) return
    clearInterval(this.#check)
    this.#check = undefined
  }

  async #leave(targetId: string): Promise<void> {
    const attaching = this.#sessions.get(targetId)
    this.#sessions.delete(targetId)
    await (await attaching)?.detach()
  }

  /** One that shows something of the worker's site, or is on its way there. */
  #viewOf({ url }: TargetInfo): LiveView | undefined {
    return this.#views.values().find(({ frames }) =>
      frames
        .ids()
        .map((id) => frames.get(id))
        .some((frame) => isSameSite(url, frame?.aim) || isSameSite(url, frame?.document.url)),
    )
  }
}

function isSameSite(url: string, other = ''): boolean {
  return URL.parse(url)?.origin === URL.parse(other)?.origin
}
