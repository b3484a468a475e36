import type { CDPSession, Protocol } from 'puppeteer-core'
import type { Channels } from '../../host/channels.ts'
import { type Cookie, viewCookies } from '../../protocol/web_view/web_view.ts'
import type { ValueOf } from '../../protocol/wire/wire.ts'

/** Answers the window's cookie calls, each through the view's own session and so in that view's partition. */
export function serveViewCookies(
  channels: Channels,
  sessionOf: (viewId: number) => CDPSession | undefined,
): void {
  const inView = async <T>(viewId: number, otherwise: T, work: (session: CDPSession) => Promise<T>) => {
    const session = sessionOf(viewId)
    return session ? work(session) : otherwise
  }
  channels.serve(viewCookies.getCookies, ({ viewId, url }) =>
    inView(viewId, [], (session) => readCookies(session, url)),
  )
  channels.serve(viewCookies.getAllCookies, (viewId) => inView(viewId, [], readAllCookies))
  channels.serve(viewCookies.setCookie, ({ viewId, ...cookie }) =>
    inView(viewId, false, (session) => setCookie(session, cookie)),
  )
  channels.serve(viewCookies.deleteCookie, ({ viewId, ...cookie }) =>
    inView(viewId, false, (session) => deleteCookie(session, cookie)),
  )
}

async function cookiesFor(session: CDPSession, url: string): Promise<Protocol.Network.Cookie[]> {
  return (await session.send('Network.getCookies', { urls: [url] })).cookies
}

/** Those that a request to the address carries. */
export async function readCookies(session: CDPSession, url: string): Promise<Cookie[]> {
  return (await cookiesFor(session, url)).map(toCookie)
}

/** In a page of another owner, a site gets none of its cookies but those that it has made for that. */
export async function knowsPersonInFrame(
  session: CDPSession,
  url: string,
  pageUrl: string,
): Promise<boolean> {
  if (!/^https?:/.test(url)) return false
  const isOfSameOwner = await haveSameOwner(url, pageUrl)
  return (await cookiesFor(session, url)).some(({ sameSite }) => isOfSameOwner || sameSite === 'None')
}

export async function haveSameOwner(url: string, other: string): Promise<boolean> {
  // Loaded when somebody asks: the list of all endings is large.
  const { getDomain } = await import('tldts')
  const ownerOf = (each: string) =>
    getDomain(each, { allowPrivateDomains: true }) ?? URL.parse(each)?.hostname
  return ownerOf(url) === ownerOf(other)
}

export async function readAllCookies(session: CDPSession): Promise<Cookie[]> {
  return (await session.send('Network.getAllCookies')).cookies.map(toCookie)
}

type NewCookie = Omit<ValueOf<typeof viewCookies.setCookie.takes>, 'viewId'>
type OldCookie = Omit<ValueOf<typeof viewCookies.deleteCookie.takes>, 'viewId'>

export async function setCookie(session: CDPSession, { domain, ...cookie }: NewCookie): Promise<boolean> {
  // The engine would take a cookie for any site here, whatever the address says.
  if (domain !== undefined && !belongsTo(domain, cookie.url)) return false
  const { expiresDate, isSecure, isHttpOnly, ...rest } = cookie
  try {
    const answer = await session.send('Network.setCookie', {
      ...rest,
      domain: domain && `.${withoutDot(domain)}`,
      secure: isSecure,
      httpOnly: isHttpOnly,
      expires: expiresDate === undefined ? undefined : expiresDate / 1000,
    })
    return answer.success
  } catch {
    // That is how it refuses a name or a value that no cookie may have.
    return false
  }
}

export async function deleteCookie(
  session: CDPSession,
  { url, name, domain, path }: OldCookie,
): Promise<boolean> {
  const found = (await cookiesFor(session, atPath(url, path))).filter(
    (cookie) =>
      cookie.name === name &&
      cookie.path === path &&
      (domain === undefined || withoutDot(cookie.domain) === withoutDot(domain)),
  )
  for (const { name, domain, path, partitionKey } of found)
    await session.send('Network.deleteCookies', { name, domain, path, partitionKey })
  return found.length > 0
}

/** A page may take away what only another part of its site is sent. */
function atPath(url: string, path: string): string {
  const address = URL.parse(url)
  if (!address) return url
  address.pathname = path
  return address.href
}

function belongsTo(domain: string, url: string): boolean {
  return `.${URL.parse(url)?.hostname}`.endsWith(`.${withoutDot(domain)}`)
}

export function withoutDot(domain: string): string {
  return domain.replace(/^\./, '').toLowerCase()
}

function toCookie(cookie: Protocol.Network.Cookie): Cookie {
  return {
    domain: cookie.domain,
    expiresDate: cookie.session ? undefined : Math.round(cookie.expires * 1000),
    isHttpOnly: cookie.httpOnly,
    isSecure: cookie.secure,
    isSessionOnly: cookie.session,
    name: cookie.name,
    path: cookie.path,
    sameSite: cookie.sameSite,
    value: cookie.value,
  }
}
