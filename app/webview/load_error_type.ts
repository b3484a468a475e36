import type { WebResourceErrorType } from '../../protocol/web_view/web_view.ts'

const aborted = -3

/** The kinds that callers tell apart, by the engine's names for what went wrong. */
const types: readonly [RegExp, WebResourceErrorType][] = [
  [/^ERR_(NAME_NOT_RESOLVED|NAME_RESOLUTION_FAILED|DNS_|ICANN_NAME_COLLISION)/, 'HOST_LOOKUP'],
  [/^ERR_(CONNECTION_)?TIMED_OUT$/, 'TIMEOUT'],
  [/^ERR_TOO_MANY_REDIRECTS$/, 'TOO_MANY_REDIRECTS'],
  [/^ERR_(UNKNOWN_URL_SCHEME|DISALLOWED_URL_SCHEME)$/, 'UNSUPPORTED_SCHEME'],
  [/^ERR_INVALID_(URL|REDIRECT)$/, 'BAD_URL'],
  [/^ERR_(PROXY_|TUNNEL_|SOCKS_|MANDATORY_PROXY)/, 'PROXY_AUTHENTICATION'],
  [/^ERR_(SSL_|CERT_|BAD_SSL|ECH_)/, 'FAILED_SSL_HANDSHAKE'],
  [/^ERR_UNSUPPORTED_AUTH_SCHEME$/, 'UNSUPPORTED_AUTH_SCHEME'],
  [/^ERR_(INVALID_AUTH_CREDENTIALS|MISSING_AUTH_CREDENTIALS)$/, 'USER_AUTHENTICATION_FAILED'],
  [
    /^ERR_(CONNECTION_(REFUSED|FAILED)|ADDRESS_(UNREACHABLE|INVALID)|INTERNET_DISCONNECTED|UNSAFE_PORT)$/,
    'CANNOT_CONNECT_TO_HOST',
  ],
  [
    /^ERR_(CONNECTION_(RESET|CLOSED|ABORTED)|SOCKET_NOT_CONNECTED|NETWORK_CHANGED|EMPTY_RESPONSE|INCOMPLETE_|CONTENT_LENGTH_)/,
    'NETWORK_CONNECTION_LOST',
  ],
  [/^ERR_(CONNECTION_|SOCKET_|NETWORK_|HTTP2_|QUIC_|CONTENT_)/, 'IO'],
  [/^ERR_(FILE_NOT_FOUND)$/, 'FILE_NOT_FOUND'],
  [/^ERR_(FILE_|ACCESS_DENIED)/, 'GENERIC_FILE_ERROR'],
  [/^ERR_BLOCKED_BY_/, 'UNSAFE_RESOURCE'],
]

export function isAbort(code: number): boolean {
  return code === aborted
}

export function loadErrorType(reason: string): WebResourceErrorType {
  return types.find(([pattern]) => pattern.test(reason))?.[1] ?? 'UNKNOWN'
}
