import {
  bool,
  channelMethods,
  enumeration,
  int64,
  list,
  optional,
  printedRecord,
  record,
  secretText,
  text,
  type ValueOf,
} from '../wire/wire.ts'
import { WebUri } from './url_request.ts'

export const CookieSameSitePolicy = enumeration('CookieSameSitePolicy', ['Lax', 'None', 'Strict'])
export type CookieSameSitePolicy = ValueOf<typeof CookieSameSitePolicy>

export const Cookie = printedRecord('Cookie', {
  domain: optional(text),
  /** Milliseconds since the epoch; absent for a cookie that ends with the session. */
  expiresDate: optional(int64),
  isHttpOnly: optional(bool),
  isSecure: optional(bool),
  isSessionOnly: optional(bool),
  name: text,
  path: optional(text),
  sameSite: optional(CookieSameSitePolicy),
  value: secretText,
})
export type Cookie = ValueOf<typeof Cookie>

const cookieMethod = channelMethods('net.vexlan.browser/cookies')

/** Every call names the view it is made for: the cookies of its own session are read and changed, no others. */
export const viewCookies = {
  /** What the view would send to this address. */
  getCookies: cookieMethod('getCookies', {
    takes: record('CookiesOfUrl', { viewId: int64, url: WebUri }),
    gives: list(Cookie),
  }),
  getAllCookies: cookieMethod('getAllCookies', { takes: int64, gives: list(Cookie) }),
  /** Answers whether the engine took the cookie. */
  setCookie: cookieMethod('setCookie', {
    takes: record('NewCookie', {
      viewId: int64,
      url: WebUri,
      name: text,
      value: secretText,
      domain: optional(text),
      path: text,
      expiresDate: optional(int64),
      isSecure: optional(bool),
      isHttpOnly: optional(bool),
      sameSite: optional(CookieSameSitePolicy),
    }),
    gives: bool,
  }),
  /** Answers whether there was such a cookie. */
  deleteCookie: cookieMethod('deleteCookie', {
    takes: record('CookieToDelete', {
      viewId: int64,
      url: WebUri,
      name: text,
      domain: optional(text),
      path: text,
    }),
    gives: bool,
  }),
}
