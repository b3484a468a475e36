import type { CDPSession } from 'puppeteer-core'
import type { Cookie } from '../../../protocol/web_view/web_view.ts'
import { deleteCookie, readAllCookies, readCookies, setCookie, withoutDot } from '../../views/cookies.ts'
import type { Caller, HostFamily } from '../family.ts'
import { mayAsk } from '../sites.ts'

interface CookieWish {
  readonly url?: string
  readonly name?: string
  readonly value?: string
  readonly domain?: string
  readonly path?: string
  readonly secure?: boolean
  readonly session?: boolean
  readonly httpOnly?: boolean
  /** In seconds. */
  readonly expirationDate?: number
  readonly sameSite?: string
  readonly storeId?: string
}

const ordinary = '0'
const ofPrivate = '1'
const policies = { lax: 'Lax', strict: 'Strict', no_restriction: 'None' } as const
const policyTexts = { Lax: 'lax', Strict: 'strict', None: 'no_restriction' } as const

function addressOf({ domain = '', path = '/', isSecure }: Cookie): string {
  return `http${isSecure ? 's' : ''}://${withoutDot(domain)}${path}`
}

function toExtensionCookie(cookie: Cookie, storeId: string) {
  const {
    name,
    value,
    domain = '',
    path,
    isSecure,
    isHttpOnly,
    isSessionOnly,
    expiresDate,
    sameSite,
  } = cookie
  return {
    name,
    value,
    domain,
    hostOnly: !domain.startsWith('.'),
    path,
    secure: isSecure ?? false,
    httpOnly: isHttpOnly ?? false,
    session: isSessionOnly ?? false,
    ...(expiresDate !== undefined && { expirationDate: expiresDate / 1000 }),
    sameSite: sameSite ? policyTexts[sameSite] : 'unspecified',
    storeId,
  }
}

/** The person's cookies, of the sites that the extension may ask. */
export const cookies: HostFamily = (runtime) => {
  const sessionOf = async ({ extension }: Caller, storeId: string): Promise<CDPSession> => {
    const isPrivate = storeId === ofPrivate
    if (isPrivate ? !extension.isAllowedInPrivate : storeId !== ordinary)
      throw new Error(`Invalid cookie store id: "${storeId}".`)
    const session = await runtime.pageWithCookies(isPrivate)
    if (!session) throw new Error(`No page has the cookies of store "${storeId}".`)
    return session
  }
  const urlOf = ({ extension }: Caller, { url }: CookieWish): string => {
    if (!URL.canParse(url ?? '')) throw new Error(`Invalid url: "${url}".`)
    if (!mayAsk(extension, url as string))
      throw new Error(`No host permissions for cookies at url: "${url}".`)
    return url as string
  }
  const find = async (caller: Caller, wish: CookieWish) => {
    const url = urlOf(caller, wish)
    const session = await sessionOf(caller, wish.storeId ?? ordinary)
    const found = (await readCookies(session, url)).filter(({ name }) => name === wish.name)
    // The one that servers get first.
    const [cookie] = found.sort((one, other) => (other.path ?? '').length - (one.path ?? '').length)
    return { url, session, cookie }
  }
  const tell = (cookie: object, cause: string, removed: boolean) => {
    const { domain, path, secure } = cookie as { domain: string; path: string; secure: boolean }
    const url = addressOf({ domain, path, isSecure: secure } as Cookie)
    runtime.tellThose('cookies.onChanged', [{ cause, cookie, removed }], (extension) =>
      mayAsk(extension, url),
    )
  }

  return {
    async get(caller, wish: CookieWish) {
      const { cookie } = await find(caller, wish)
      return cookie ? toExtensionCookie(cookie, wish.storeId ?? ordinary) : null
    },

    async getAll(caller, wish: CookieWish | null) {
      const { url, name, domain, path, secure, session: isSession, storeId = ordinary } = wish ?? {}
      const session = await sessionOf(caller, storeId)
      const all = url === undefined ? await readAllCookies(session) : await readCookies(session, url)
      return all
        .filter(
          (cookie) =>
            (name === undefined || cookie.name === name) &&
            (domain === undefined ||
              `.${withoutDot(cookie.domain ?? '')}`.endsWith(`.${withoutDot(domain)}`)) &&
            (path === undefined || cookie.path === path) &&
            (secure === undefined || cookie.isSecure === secure) &&
            (isSession === undefined || cookie.isSessionOnly === isSession) &&
            mayAsk(caller.extension, addressOf(cookie)),
        )
        .map((cookie) => toExtensionCookie(cookie, storeId))
    },

    async set(caller, wish: CookieWish) {
      const url = urlOf(caller, wish)
      const { name = '', value = '', domain, path, expirationDate, sameSite = 'unspecified' } = wish
      const isSet = await setCookie(await sessionOf(caller, wish.storeId ?? ordinary), {
        url,
        name,
        value,
        domain,
        path: path ?? (new URL(url).pathname.replace(/\/[^/]*$/, '') || '/'),
        expiresDate:
          expirationDate === undefined ? undefined : Math.max(Math.trunc(expirationDate * 1000), 1000),
        isSecure: wish.secure ?? false,
        isHttpOnly: wish.httpOnly ?? false,
        sameSite: policies[sameSite as keyof typeof policies],
      })
      if (!isSet) throw new Error(`Failed to parse or set cookie named "${name}".`)
      const { cookie } = await find(caller, { ...wish, name })
      const made = cookie && toExtensionCookie(cookie, wish.storeId ?? ordinary)
      if (made && made.storeId === ordinary) tell(made, 'explicit', false)
      return made ?? null
    },

    async remove(caller, wish: CookieWish) {
      const { url, session, cookie } = await find(caller, wish)
      if (!cookie) return null
      const { name, domain, path = '/' } = cookie
      await deleteCookie(session, { url, name, domain, path })
      const storeId = wish.storeId ?? ordinary
      if (storeId === ordinary) tell(toExtensionCookie(cookie, storeId), 'explicit', true)
      return { url, name, storeId }
    },

    async getAllCookieStores(caller) {
      const tabs = (await runtime.askWindow(caller, 'tabs.query', [{}])) as {
        id: number
        incognito: boolean
      }[]
      const idsOf = (isPrivate: boolean) =>
        tabs.filter(({ incognito }) => incognito === isPrivate).map(({ id }) => id)
      const stores = [{ id: ordinary, tabIds: idsOf(false) }]
      return idsOf(true).length > 0 ? [...stores, { id: ofPrivate, tabIds: idsOf(true) }] : stores
    },
  }
}
