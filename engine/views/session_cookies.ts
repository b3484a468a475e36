import { glob, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { inTime } from '../../host/time_limit.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'

/** Longer than a weekend, and not for ever: no site has asked for any of it. */
const keptForSeconds = 7 * 24 * 3600
/** Thousands of cookies take a tenth of it. */
const answeredWithinMs = 300

/**
 * Many sites end a sign-in together with the browser. Here the tabs come back after that, and the sign-ins with them.
 * The engine keeps no such cookie of page views on the disk, so each gets a day on which it ends.
 */
export async function keepSessionCookies(
  sessions: readonly CDPSession[],
  isWanted: (cookie: Protocol.Network.Cookie) => boolean = () => true,
): Promise<void> {
  if (sessions.length === 0) return
  const { session, cookies } = await readCookies(sessions)
  const expires = Date.now() / 1000 + keptForSeconds
  const kept = cookies.filter((cookie) => cookie.session && !cookie.partitionKeyOpaque && isWanted(cookie))
  // It refuses what it would take from no site today.
  await Promise.allSettled(
    kept.map((cookie) => session.send('Network.setCookie', { ...sameCookie(cookie), expires })),
  )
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

/**
 * A browser can also end without a word, as when the power goes. So what stands as it stood at the last look is kept
 * already. A site that gives a new one with every page must not find an old one in its place.
 *
 * A look costs as much as drawing some frames. While no page does anything there is none.
 */
export class CookieWatch {
  readonly #engineFolder: string
  #seen = new Set<string>()
  #looksDue = looksAfterLife
  #writtenAtMs = 0
  #signIn: readonly NodeJS.Timeout[] = []

  constructor(engineFolder: string) {
    this.#engineFolder = engineFolder
  }

  /** A page has done something, or somebody in it. */
  noteLife(): void {
    this.#looksDue = looksAfterLife
  }

  /** `store` has the engine write its cookies down, which it does every half a minute. */
  followSignIn(sessions: () => readonly CDPSession[], store: () => void): void {
    for (const timer of this.#signIn) clearTimeout(timer)
    this.#signIn = looksAfterSignInMs.map((delayMs) =>
      setTimeout(() => {
        this.noteLife()
        this.look(sessions()).then(store, ignoreIfGone)
      }, delayMs).unref(),
    )
  }

  async look(sessions: readonly CDPSession[]): Promise<void> {
    await this.#noteWriting()
    if (this.#looksDue === 0 || sessions.length === 0) return
    this.#looksDue--
    const before = this.#seen
    const seen = new Set<string>()
    await keepSessionCookies(sessions, ({ domain, path, name, value, partitionKey }) => {
      const cookie = JSON.stringify([domain, path, name, value, partitionKey])
      seen.add(cookie)
      return before.has(cookie)
    })
    this.#seen = seen
    if (!seen.isSubsetOf(before)) this.#looksDue ||= 1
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
