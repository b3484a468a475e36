import { glob, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { inTime } from '../../host/time_limit.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'

/** Longer than a weekend, and not for ever: no site has asked for any of it. */
const keptForSeconds = 7 * 24 * 3600
/** Thousands of cookies take a tenth of it. */
const answeredWithinMs = 300

/**
 * Many sites end a sign-in together with the browser. Here the tabs come back after that, and the sign-ins with them.
 * The engine keeps no such cookie of page views on the disk, so each gets a day on which it ends. Answers whether there
 * was one.
 */
export async function keepSessionCookies(
  sessions: readonly CDPSession[],
  isWanted: (cookie: Protocol.Network.Cookie) => boolean = () => true,
): Promise<boolean> {
  if (sessions.length === 0) return false
  const { session, cookies } = await readCookies(sessions)
  const expires = Date.now() / 1000 + keptForSeconds
  const kept = cookies.filter((cookie) => isWanted(cookie) && cookie.session && !cookie.partitionKeyOpaque)
  // It refuses what it would take from no site today.
  await Promise.allSettled(
    kept.map((cookie) => session.send('Network.setCookie', { ...sameCookie(cookie), expires })),
  )
  return kept.length > 0
}

interface SharedCookies {
  readonly session: CDPSession
  readonly cookies: readonly Protocol.Network.Cookie[]
}

/** All have the same cookies. One that waits for its server may not answer, and then the next is asked as well. */
async function readCookies(sessions: readonly CDPSession[]): Promise<SharedCookies> {
  const asked: Promise<SharedCookies>[] = []
  for (const session of sessions) {
    asked.push(session.send('Network.getAllCookies').then(({ cookies }) => ({ session, cookies })))
    const read = await inTime(answeredWithinMs, Promise.any(asked)).catch(() => undefined)
    if (read) return read
  }
  return Promise.any(asked).catch(({ errors: [error] }: AggregateError) => {
    throw error
  })
}

/** The page that somebody signs in to may get its cookie only after the next look. */
const looksAfterLife = 2
/** Whoever has just signed in is to stay so, however soon the power goes. A server may take its time to answer. */
const looksAfterSignInMs = [2000, 4000, 8000, 16_000]
/** A cookie that a page brings while the one before it is being kept would be lost. */
const quietMs = 1500

/**
 * A browser can also end without a word, as when the power goes. So what stands as it stood at the last look is kept
 * already. What takes the place of one on the disk is kept at once: some sites give another with every page, and each takes
 * the one before it from there. After a start, a page may have done so before the first look.
 *
 * A look costs as much as drawing some frames. While no page does anything there is none.
 */
export class CookieWatch {
  readonly #engineFolder: string
  /** Has the engine write its cookies down, which it does every half a minute. */
  readonly #store: () => void
  /** The places of those that are or were on the disk. */
  readonly #kept = new Set<string>()
  #renewal: NodeJS.Timeout | undefined
  #seen: ReadonlySet<string> | undefined
  #looksDue = looksAfterLife
  #writtenAtMs = 0
  #requestedAtMs = Number.NEGATIVE_INFINITY
  #signIn: readonly NodeJS.Timeout[] = []

  constructor(engineFolder: string, store: () => void) {
    this.#engineFolder = engineFolder
    this.#store = store
  }

  /** A page has done something, or somebody in it. */
  noteLife(): void {
    this.#looksDue = looksAfterLife
  }

  /** Of a document. */
  noteRequest(sessions: () => readonly CDPSession[]): void {
    this.noteLife()
    this.#requestedAtMs = performance.now()
    clearTimeout(this.#renewal)
    // Until then, the sign-in may be missing on the disk.
    this.#renewal = setTimeout(() => this.look(sessions()).catch(ignoreIfGone), quietMs).unref()
  }

  followSignIn(sessions: () => readonly CDPSession[]): void {
    for (const timer of this.#signIn) clearTimeout(timer)
    this.#signIn = looksAfterSignInMs.map((delayMs) =>
      setTimeout(() => {
        this.noteLife()
        // What a site lets end on a day of its own is to be on the disk as well.
        this.look(sessions(), { isStored: true }).catch(ignoreIfGone)
      }, delayMs).unref(),
    )
  }

  async look(sessions: readonly CDPSession[], { isStored = false } = {}): Promise<void> {
    await this.#noteWriting()
    if (this.#looksDue === 0 || sessions.length === 0) return
    this.#looksDue--
    const restMs = this.#requestedAtMs + quietMs - performance.now()
    if (restMs > 0) await pause(restMs, undefined, { ref: false })
    const before = this.#seen
    const seen = new Set<string>()
    const isKept = await keepSessionCookies(
      sessions,
      ({ session, domain, path, name, value, partitionKey }) => {
        const place = JSON.stringify([domain, path, name, partitionKey])
        const cookie = place + value
        if (session) seen.add(cookie)
        if (!session || !before || before.has(cookie)) this.#kept.add(place)
        return this.#kept.has(place)
      },
    )
    if (isKept || isStored) this.#store()
    this.#seen = seen
    if (!seen.isSubsetOf(before ?? new Set())) this.#looksDue ||= 1
  }

  /** A page that nobody touches may renew a sign-in by itself. The engine then takes the one that was kept from the disk. */
  async #noteWriting(): Promise<void> {
    const files = await Array.fromAsync(glob(cookieFiles, { cwd: this.#engineFolder }))
    const times = files.map(async (file) => (await stat(join(this.#engineFolder, file))).mtimeMs)
    const writtenAtMs = Math.max(0, ...(await Promise.all(times)))
    if (writtenAtMs !== this.#writtenAtMs) this.noteLife()
    this.#writtenAtMs = writtenAtMs
  }
}

/** Those of page views. The window's own folder has a name with two slashes in it. */
const cookieFiles = 'Default/Storage/ext/*/*/*/*/Cookies'

/** Only one without a domain belongs to its host alone. */
function sameCookie(cookie: Protocol.Network.Cookie): Protocol.Network.SetCookieRequest {
  const { name, value, domain, path, secure, httpOnly, sameSite, priority, sourceScheme, sourcePort } = cookie
  const { partitionKey } = cookie
  const url = `${secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${path}`
  const isOfHost = !domain.startsWith('.')
  return {
    name,
    value,
    url,
    domain: isOfHost ? undefined : domain,
    path,
    secure,
    httpOnly,
    sameSite,
    priority,
    sourceScheme,
    sourcePort,
    partitionKey,
  }
}
