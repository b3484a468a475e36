/*
 * Describes the loading of resources and the scripts put into pages. A load is a request with a
 * required address and a response that may give body, headers and status; a script carries its
 * source with the time, world and origins it is meant for.
 */
import {
  bool,
  bytes,
  enumeration,
  int64,
  list,
  optional,
  printedRecord,
  text,
  type ValueOf,
} from '../wire/wire.ts'
import { HttpHeaders, WebUri } from './url_request.ts'

export const WebResourceRequest = printedRecord('WebResourceRequest', {
  hasGesture: optional(bool),
  headers: optional(HttpHeaders),
  isForMainFrame: optional(bool),
  isRedirect: optional(bool),
  method: optional(text),
  url: WebUri,
})
export type WebResourceRequest = ValueOf<typeof WebResourceRequest>

/**
 * No field is required, so an empty record is valid, and a body can come without a status.
 */
export const WebResourceResponse = printedRecord('WebResourceResponse', {
  contentEncoding: optional(text),
  contentType: optional(text),
  data: optional(bytes),
  headers: optional(HttpHeaders),
  reasonPhrase: optional(text),
  statusCode: optional(int64),
})
export type WebResourceResponse = ValueOf<typeof WebResourceResponse>

export const UserScriptInjectionTime = enumeration('UserScriptInjectionTime', [
  'AT_DOCUMENT_START',
  'AT_DOCUMENT_END',
])
export type UserScriptInjectionTime = ValueOf<typeof UserScriptInjectionTime>

export const ContentWorld = printedRecord('ContentWorld', { name: text })
export type ContentWorld = ValueOf<typeof ContentWorld>

/**
 * A script without origin rules carries an empty list, not undefined; `groupName` alone may be
 * absent.
 */
export const UserScript = printedRecord('UserScript', {
  allowedOriginRules: list(text),
  contentWorld: ContentWorld,
  forMainFrameOnly: bool,
  groupName: optional(text),
  injectionTime: UserScriptInjectionTime,
  source: text,
})
export type UserScript = ValueOf<typeof UserScript>
