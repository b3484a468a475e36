import { type Cookie, type CookieSameSitePolicy, viewCookies } from '../../protocol/web_view/web_view.ts'
import { callHost } from '../platform/host_channels.ts'

interface CookiePlace {
  /** Whose cookies: those of a private tab are its session's own. */
  readonly viewId: number
  readonly url: string
  readonly name: string
  readonly domain?: string | undefined
  readonly path?: string | undefined
}

interface NewCookie extends CookiePlace {
  readonly value: string
  /** Milliseconds since the epoch. Without it the cookie ends with the session. */
  readonly expiresDate?: number | undefined
  readonly isSecure?: boolean | undefined
  readonly isHttpOnly?: boolean | undefined
  readonly sameSite?: CookieSameSitePolicy | undefined
}

/** The cookies of pages. A view that sleeps or is gone has none and takes none. */
export const cookieManager = {
  getCookies: (viewId: number, url: string): Promise<readonly Cookie[]> =>
    callHost(viewCookies.getCookies, { viewId, url }),

  getAllCookies: (viewId: number): Promise<readonly Cookie[]> => callHost(viewCookies.getAllCookies, viewId),

  /** Answers whether the engine took the cookie. */
  setCookie: (cookie: NewCookie): Promise<boolean> =>
    callHost(viewCookies.setCookie, { ...cookie, path: cookie.path ?? '/' }),

  /** Answers whether there was such a cookie. */
  deleteCookie: (cookie: CookiePlace): Promise<boolean> =>
    callHost(viewCookies.deleteCookie, { ...cookie, path: cookie.path ?? '/' }),
}
