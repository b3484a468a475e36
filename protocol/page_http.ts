import { bool, bytes, channelMethods, int32, json, record, text, type ValueOf } from './wire/wire.ts'

const method = channelMethods('net.vexlan.browser/page_http')

export const PageHttpRequest = record('PageHttpRequest', {
  /** Chosen by the window, for cancelling. */
  key: text,
  method: text,
  url: text,
  headers: json<Readonly<Record<string, string>>>('headers'),
  body: bytes,
})
export type PageHttpRequest = ValueOf<typeof PageHttpRequest>

export const PageHttpResponse = record('PageHttpResponse', {
  status: int32,
  reasonPhrase: text,
  /** By lower-case name; several values are joined by ", ". */
  headers: json<Readonly<Record<string, string>>>('headers'),
  body: bytes,
})
export type PageHttpResponse = ValueOf<typeof PageHttpResponse>

/** HTTP on behalf of our scripts in pages. A web page has no business on this machine or its network. */
export const pageHttp = {
  /** One request and its answer, also when that is a redirect. */
  exchange: method('exchange', { takes: PageHttpRequest, gives: PageHttpResponse }),
  cancel: method('cancel', { takes: text }),
  /** Whether an address leads to this machine or its network. */
  isLocal: method('isLocal', { takes: text, gives: bool }),
}
