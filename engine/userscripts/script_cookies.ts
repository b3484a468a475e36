import type { UserScriptRights } from '../../protocol/user_script_runs.ts'
import { isNamedBy } from '../../protocol/user_script_runs.ts'
import type { Cookie } from '../../protocol/web_view/web_view.ts'
import { deleteCookie, readAllCookies, readCookies, setCookie, withoutDot } from '../views/cookies.ts'
import type { LiveView } from '../views/live_view.ts'
import { formatFailure, stateFailure } from './failures.ts'

/** What a script wants of the cookies of one site. */
export interface CookieWish {
  readonly url?: string
  readonly domain?: string
  readonly name?: string
  readonly value?: string
  readonly path?: string
  readonly secure?: boolean
  readonly httpOnly?: boolean
  readonly session?: boolean
  /** In seconds. */
  readonly expirationDate?: number
  readonly sameSite?: string
}

const policies = { lax: 'Lax', strict: 'Strict', no_restriction: 'None' } as const
const policyTexts = { Lax: 'lax', Strict: 'strict', None: 'no_restriction' } as const

/** The address whose cookies are meant. */
export function cookieUrl({ url, domain }: CookieWish, pageUrl: string, isList: boolean): string {
  const address =
    isList && url === undefined && domain !== undefined ? `https://${withoutDot(domain)}/` : (url ?? pageUrl)
  const target = URL.parse(address, pageUrl)
  if (!/^https?:$/.test(target?.protocol ?? ''))
    throw formatFailure(`HTTP(S) cookie URL required: ${target?.href ?? address}`)
  return (target as URL).href
}

export async function listCookies(
  { session: engine }: LiveView,
  wish: CookieWish,
  url: string,
  { connect }: UserScriptRights,
): Promise<readonly object[]> {
  const isOfDomain = wish.url === undefined && wish.domain !== undefined
  const { hostname } = new URL(url)
  const mayRead = (domain: string) =>
    domain === hostname || connect.some((rule) => rule === '*' || isNamedBy(rule, domain))
  const found = isOfDomain
    ? (await readAllCookies(engine)).filter(({ domain = '' }) => mayRead(withoutDot(domain)))
    : await readCookies(engine, url)
  const { name, path, secure, session } = wish
  const domain = wish.domain === undefined ? undefined : withoutDot(wish.domain)
  const isWanted = (cookie: Cookie) =>
    (name === undefined || cookie.name === name) &&
    (path === undefined || cookie.path === path) &&
    (secure === undefined || cookie.isSecure === secure) &&
    (session === undefined || cookie.isSessionOnly === session) &&
    (domain === undefined || `.${withoutDot(cookie.domain ?? '')}`.endsWith(`.${domain}`))
  return found.filter(isWanted).map((cookie) => ({
    name: cookie.name,
    value: cookie.value,
    domain: cookie.domain,
    path: cookie.path,
    secure: cookie.isSecure,
    httpOnly: cookie.isHttpOnly,
    session: cookie.isSessionOnly,
    expirationDate: cookie.expiresDate === undefined ? undefined : cookie.expiresDate / 1000,
    sameSite: cookie.sameSite ? policyTexts[cookie.sameSite] : 'unspecified',
  }))
}

export async function setScriptCookie({ session }: LiveView, wish: CookieWish, url: string): Promise<void> {
  const { name = '', value = '', domain, path = '/', expirationDate, sameSite = 'unspecified' } = wish
  if (sameSite !== 'unspecified' && !Object.hasOwn(policies, sameSite))
    throw formatFailure(`Invalid cookie sameSite: ${sameSite}`)
  const isSet = await setCookie(session, {
    url,
    name,
    value: String(value),
    domain,
    path,
    expiresDate: expirationDate === undefined ? undefined : Math.trunc(expirationDate * 1000),
    isSecure: wish.secure ?? url.startsWith('https:'),
    isHttpOnly: wish.httpOnly ?? false,
    sameSite: policies[sameSite as keyof typeof policies],
  })
  if (!isSet) throw stateFailure(`Browser engine could not save cookie ${name}`)
}

export async function deleteScriptCookie(
  { session }: LiveView,
  wish: CookieWish,
  url: string,
): Promise<void> {
  const { name, domain, path = '/' } = wish
  if (typeof name !== 'string') throw formatFailure('a cookie is deleted by its name')
  if (!(await deleteCookie(session, { url, name, domain, path })))
    throw stateFailure(`Browser engine could not delete cookie ${name}`)
}
