import type { CDPSession, Protocol } from 'puppeteer-core'

/** Longer than a weekend, and not for ever: no site has asked for any of it. */
const keptForSeconds = 7 * 24 * 3600

/**
 * Many sites end a sign-in together with the browser. Here the tabs come back after that, and the sign-ins with them.
 * The engine keeps no such cookie of page views on the disk, so each gets a day on which it ends.
 */
export async function keepSessionCookies(
  sessions: readonly CDPSession[],
  isWanted: (cookie: Protocol.Network.Cookie) => boolean = () => true,
): Promise<void> {
  // All have the same cookies, and one that waits for its server may not answer.
  const asked = sessions.map(async (session) => ({
    session,
    ...(await session.send('Network.getAllCookies')),
  }))
  if (asked.length === 0) return
  const { session, cookies } = await Promise.any(asked)
  const expires = Date.now() / 1000 + keptForSeconds
  const kept = cookies.filter((cookie) => cookie.session && !cookie.partitionKeyOpaque && isWanted(cookie))
  // It refuses what it would take from no site today.
  await Promise.allSettled(
    kept.map((cookie) => session.send('Network.setCookie', { ...sameCookie(cookie), expires })),
  )
}

/**
 * A browser can also end without a word, as when the power goes. So what stands as it stood at the last look is kept
 * already. A site that gives a new one with every page must not find an old one in its place.
 */
export class SettledCookies {
  #seen = new Set<string>()

  async keep(sessions: readonly CDPSession[]): Promise<void> {
    const before = this.#seen
    const seen = new Set<string>()
    await keepSessionCookies(sessions, ({ domain, path, name, value, partitionKey }) => {
      const cookie = JSON.stringify([domain, path, name, value, partitionKey])
      seen.add(cookie)
      return before.has(cookie)
    })
    this.#seen = seen
  }
}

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
