import type { CDPSession, Protocol } from 'puppeteer-core'
import type { Channels } from '../../host/channels.ts'
import { type Cookie, viewCookies } from '../../protocol/web_view/web_view.ts'

/** Answers the window's cookie calls, each through the view's own session and so in that view's partition. */
export function serveViewCookies(
  channels: Channels,
  sessionOf: (viewId: number) => CDPSession | undefined,
): void {
  const cookiesFor = async (viewId: number, url: string) => {
    const answer = await sessionOf(viewId)?.send('Network.getCookies', { urls: [url] })
    return answer?.cookies ?? []
  }

  channels.serve(viewCookies.getCookies, async ({ viewId, url }) =>
    (await cookiesFor(viewId, url)).map(toCookie),
  )

  channels.serve(viewCookies.getAllCookies, async (viewId) => {
    const answer = await sessionOf(viewId)?.send('Network.getAllCookies')
    return (answer?.cookies ?? []).map(toCookie)
  })

  channels.serve(viewCookies.setCookie, async ({ viewId, domain, ...cookie }) => {
    // The engine would take a cookie for any site here, whatever the address says.
    if (domain !== undefined && !belongsTo(domain, cookie.url)) return false
    const { expiresDate, isSecure, isHttpOnly, ...rest } = cookie
    try {
      const answer = await sessionOf(viewId)?.send('Network.setCookie', {
        ...rest,
        domain: domain && `.${withoutDot(domain)}`,
        secure: isSecure,
        httpOnly: isHttpOnly,
        expires: expiresDate === undefined ? undefined : expiresDate / 1000,
      })
      return answer?.success ?? false
    } catch {
      // That is how it refuses a name or a value that no cookie may have.
      return false
    }
  })

  channels.serve(viewCookies.deleteCookie, async ({ viewId, url, name, domain, path }) => {
    const found = (await cookiesFor(viewId, atPath(url, path))).filter(
      (cookie) =>
        cookie.name === name &&
        cookie.path === path &&
        (domain === undefined || withoutDot(cookie.domain) === withoutDot(domain)),
    )
    for (const { name, domain, path, partitionKey } of found) {
      await sessionOf(viewId)?.send('Network.deleteCookies', { name, domain, path, partitionKey })
    }
    return found.length > 0
  })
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

function withoutDot(domain: string): string {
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
