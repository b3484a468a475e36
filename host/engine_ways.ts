import type { Browser, CDPSession, Page, Target } from 'puppeteer-core'
import type { Way } from '../network/ways.ts'
import { type EngineLog, type LogEvent, refusedPort } from './engine_log.ts'
import { extensionId } from './reserved_keys/key_extension.ts'

/** A person may have changed the network or its settings since. */
const knownForMs = 60_000

const extensionWithinMs = 5000

/** Whoever loads something in the engine. */
interface Asker {
  readonly session: CDPSession
  /** Absent for a worker. */
  readonly frameId?: string
}

const kinds: Readonly<Record<string, Way['kind']>> = { PROXY: 'http', HTTPS: 'https', SOCKS5: 'socks5' }

/** The proxies that the engine takes, by the system's settings or the network's own script. */
export class EngineWays {
  readonly #chromium: Browser
  readonly #window: Page
  readonly #log: EngineLog
  readonly #known = new Map<string, { readonly ways: Promise<readonly Way[]>; readonly askedAtMs: number }>()
  #latest: readonly Way[] | undefined
  #asker: Promise<Asker> | undefined

  constructor(chromium: Browser, window: Page, log: EngineLog) {
    this.#chromium = chromium
    this.#window = window
    this.#log = log
  }

  /** `origin` has no port: the engine does not go by it. */
  async waysTo(origin: string): Promise<readonly Way[]> {
    const known = this.#known.get(origin)
    if (known && performance.now() - known.askedAtMs < knownForMs) return known.ways
    const ways = this.#ask(origin)
    this.#known.set(origin, { ways, askedAtMs: performance.now() })
    try {
      this.#latest = await ways
      return this.#latest
    } catch (error) {
      this.#known.delete(origin)
      // Somebody else has the log, as the developer tools do while they measure. Few networks have several ways.
      if (this.#latest) return this.#latest
      throw error
    }
  }

  async #ask(origin: string): Promise<readonly Way[]> {
    this.#asker ??= this.#findAsker()
    const { session, frameId } = await this.#asker.catch((error) => {
      this.#asker = undefined
      throw error
    })
    const asked = frameId ? origin.replace(/^http:/, 'https:') : origin
    return readWays(await this.#log.askFor(asked, session, frameId), `${asked}:${refusedPort}/`)
  }

  /** The window's own rules let it load nothing that is not encrypted, but a company may forbid the extension. */
  async #findAsker(): Promise<Asker> {
    const worker = await findOwnWorker(this.#chromium)
    if (worker) return { session: await worker.createCDPSession() }
    const session = await this.#window.createCDPSession()
    const { targetInfo } = await session.send('Target.getTargetInfo')
    return { session, frameId: targetInfo.targetId }
  }
}

/** That of our own extension, in the place of all others'. */
export function findOwnWorker(chromium: Browser): Promise<Target | undefined> {
  const isWorker = (target: Target) =>
    target.type() === 'service_worker' && URL.parse(target.url())?.host === extensionId
  return chromium.waitForTarget(isWorker, { timeout: extensionWithinMs }).catch(() => undefined)
}

/** The engine writes `PROXY host:port;SOCKS5 host:port;DIRECT`. */
export function readWays(events: readonly LogEvent[], url: string): readonly Way[] {
  // The number of a question that is over is soon another one's.
  const asked = new Map<string | undefined, string>()
  let told: string | undefined
  for (const { id2, args } of events) {
    if (args.params?.url) asked.set(id2?.local, args.params.url)
    if (args.params?.proxy_info && asked.get(id2?.local) === url) told = args.params.proxy_info
  }
  const ways = told?.split(';').flatMap((each): Way[] => {
    const [name = '', address = ''] = each.trim().split(' ')
    if (name === 'DIRECT') return [{ kind: 'direct', host: '', port: 0 }]
    const kind = kinds[name]
    const at = address.lastIndexOf(':')
    const host = address.slice(0, at).replace(/^\[|\]$/g, '')
    return kind ? [{ kind, host, port: Number(address.slice(at + 1)) }] : []
  })
  if (!ways?.length) throw new Error(`the engine knows no way to ${url} that we can take`)
  return ways
}
