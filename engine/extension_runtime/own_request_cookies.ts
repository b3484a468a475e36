import type { CDPSession, Browser as Chromium, Protocol } from 'puppeteer-core'

type Cookie = Protocol.Network.Cookie

const keyOf = ({ name, domain, path }: Cookie) => `${name} ${domain} ${path}`
/** The engine takes the very beginning of time for no time at all. */
const longAgo = 1

/**
 * The engine keeps the cookies of extensions apart from those of pages. Around each request of an extension to a site
 * that it may ask, both jars are made equal for that address: the site knows the person, and a sign-in there counts in
 * pages too.
 */
export class OwnRequestCookies {
  readonly #chromium: Chromium
  readonly #pages: () => Promise<CDPSession | undefined>
  #jar: Promise<CDPSession> | undefined
  /** What both had last, by cookie: whoever has something else has changed it. */
  readonly #shared = new Map<string, string>()
  #sharing: Promise<void> = Promise.resolve()

  /** `pages` answers a page that has the person's cookies, never a private one. */
  constructor(chromium: Chromium, pages: () => Promise<CDPSession | undefined>) {
    this.#chromium = chromium
    this.#pages = pages
  }

  share(url: URL): Promise<void> {
    const done = this.#sharing.then(() => this.#share(url))
    this.#sharing = done.catch(() => {})
    return done
  }

  /** Nothing of the person stays there without need. */
  async clear(): Promise<void> {
    const jar = await this.#open()
    this.#shared.clear()
    await jar.send('Storage.clearCookies')
  }

  async #open(): Promise<CDPSession> {
    this.#jar ??= this.#chromium
      .target()
      .createCDPSession()
      .then(async (session) => {
        // Who has changed what since then is not known any more.
        await session.send('Storage.clearCookies')
        return session
      })
    return this.#jar
  }

  async #share(url: URL): Promise<void> {
    const pages = await this.#pages()
    if (!pages) return
    const jar = await this.#open()
    const [inPages, inJar] = await Promise.all([
      pages.send('Network.getCookies', { urls: [url.href] }),
      jar.send('Storage.getCookies'),
    ])
    const known = (cookies: readonly Cookie[]) =>
      new Map(cookies.filter(({ partitionKey }) => !partitionKey).map((each) => [keyOf(each), each]))
    const theirs = known(inPages.cookies)
    const own = known(inJar.cookies.filter((cookie) => isFor(cookie, url)))
    const toJar: Protocol.Network.CookieParam[] = []
    const toPages: Protocol.Network.CookieParam[] = []
    for (const key of new Set([...theirs.keys(), ...own.keys()])) {
      const there = theirs.get(key)
      const here = own.get(key)
      const before = this.#shared.get(key)
      // What only the extension's request has changed goes to the pages; in doubt, theirs holds.
      const isOwnChange = here?.value !== before && there?.value === before
      const latest = isOwnChange ? here : there
      if (there?.value !== here?.value)
        (isOwnChange ? toPages : toJar).push(latest ? toParam(latest) : toEnded((there ?? here) as Cookie))
      if (latest) this.#shared.set(key, latest.value)
      else this.#shared.delete(key)
    }
    if (toJar.length > 0) await jar.send('Storage.setCookies', { cookies: toJar })
    if (toPages.length > 0) await pages.send('Network.setCookies', { cookies: toPages })
  }
}

function isFor({ domain, path, secure }: Cookie, { hostname, pathname, protocol }: URL): boolean {
  const isHost = domain.startsWith('.') ? `.${hostname}`.endsWith(domain) : hostname === domain
  const isPath = pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`)
  return isHost && isPath && (!secure || protocol === 'https:')
}

function toParam(cookie: Cookie): Protocol.Network.CookieParam {
  const { name, value, domain, path, secure, httpOnly, sameSite, expires, session, priority } = cookie
  const { sourceScheme, sourcePort } = cookie
  const place = domain.startsWith('.') ? { domain } : { url: `http${secure ? 's' : ''}://${domain}${path}` }
  return {
    name,
    value,
    ...place,
    path,
    secure,
    httpOnly,
    ...(sameSite && { sameSite }),
    ...(!session && { expires }),
    priority,
    sourceScheme,
    sourcePort,
  }
}

function toEnded(cookie: Cookie): Protocol.Network.CookieParam {
  return { ...toParam(cookie), expires: longAgo }
}
