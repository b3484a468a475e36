/*
 * Describes a URL request, together with the address and header types that other records borrow.
 * Each field of the request is optional, even the address and the method, so a reader has to
 * handle their absence.
 */
import {
  bool,
  bytes,
  enumeration,
  float64,
  json,
  optional,
  printedRecord,
  type Type,
  text,
  type ValueOf,
} from '../wire/wire.ts'

/** An address as the engine or a person wrote it. It need not parse: the text is kept as it is. */
export const WebUri: Type<string> = { ...text, name: 'WebUri' }
/**
 * A plain alias: the compiler accepts any string as an address, so code that parses one must be
 * ready for failure.
 */
export type WebUri = string

/**
 * Holds one string per name, so a repeated header has no list form. Lookup by key is
 * case-sensitive, though HTTP header names are not.
 */
export const HttpHeaders = json<Readonly<Record<string, string>>>('HTTP headers')
export type HttpHeaders = ValueOf<typeof HttpHeaders>

export const RequestCachePolicy = enumeration('RequestCachePolicy', [
  'RELOAD_IGNORING_LOCAL_AND_REMOTE_CACHE_DATA',
  'RELOAD_IGNORING_LOCAL_CACHE_DATA',
  'RELOAD_REVALIDATING_CACHE_DATA',
  'RETURN_CACHE_DATA_DONT_LOAD',
  'RETURN_CACHE_DATA_ELSE_LOAD',
  'USE_PROTOCOL_CACHE_POLICY',
])
export type RequestCachePolicy = ValueOf<typeof RequestCachePolicy>

export const NetworkServiceType = enumeration('NetworkServiceType', [
  'AV_STREAMING',
  'BACKGROUND',
  'CALL_SIGNALING',
  'DEFAULT',
  'RESPONSIVE_AV',
  'RESPONSIVE_DATA',
  'VIDEO',
  'VOICE',
])
export type NetworkServiceType = ValueOf<typeof NetworkServiceType>

export const RequestAttribution = enumeration('RequestAttribution', ['DEVELOPER', 'USER'])
export type RequestAttribution = ValueOf<typeof RequestAttribution>

/**
 * For the booleans, undefined is a third state beside false, so test for it explicitly.
 */
export const URLRequest = printedRecord('URLRequest', {
  allowsCellularAccess: optional(bool),
  allowsConstrainedNetworkAccess: optional(bool),
  allowsExpensiveNetworkAccess: optional(bool),
  assumesHTTP3Capable: optional(bool),
  attribution: optional(RequestAttribution),
  body: optional(bytes),
  cachePolicy: optional(RequestCachePolicy),
  headers: optional(HttpHeaders),
  httpShouldHandleCookies: optional(bool),
  httpShouldUsePipelining: optional(bool),
  mainDocumentURL: optional(WebUri),
  method: optional(text),
  networkServiceType: optional(NetworkServiceType),
  timeoutInterval: optional(float64),
  url: optional(WebUri),
})
export type URLRequest = ValueOf<typeof URLRequest>
