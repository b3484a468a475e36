import { bool, enumeration, int64, optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'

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
  value: text,
})
export type Cookie = ValueOf<typeof Cookie>
