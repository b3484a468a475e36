import type { IncomingMessage } from 'node:http'
import { openRequest } from '../../network/request.ts'
import type { DownloadCookie } from '../../protocol/downloads.ts'
import { isLocalAddress } from '../../protocol/local_addresses.ts'
import { isNamedBy } from '../../protocol/user_script_runs.ts'
import { cookieHeader } from '../runtime/cookie_header.ts'
import { DownloadFailedError } from './download_failure.ts'
import type { DownloadManner } from './download_records.ts'

export interface FileRequest {
  readonly url: string
  readonly options: Pick<DownloadManner, 'headers' | 'trustedCertificates' | 'localHosts'>
  readonly cookies: readonly DownloadCookie[]
  /** What is there already. With a validator the server sends the rest only if it still has that version. */
  readonly from?: { readonly bytes: number; readonly validator: string | undefined } | undefined
  readonly signal: AbortSignal
}

const mostRedirects = 20
const silenceMs = 60_000

/** What belongs to the answer, or is ours to decide. */
const notSent =
  /^(content-|x-text-encoding-name$|cookie$|range$|if-range$|accept-encoding$|host$|connection$)/i
/** What another site may know as well. */
const sentEverywhere = /^(user-agent|accept|accept-language)$/i

/** The server's answer, after whatever redirects. Each host gets its own cookies, and no other's secrets. */
export async function openFile(request: FileRequest): Promise<IncomingMessage> {
  const first = new URL(request.url)
  let url = first
  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    const response = await ask(url, url.origin === first.origin, request)
    const { statusCode = 0, headers } = response
    const isRedirect = [301, 302, 303, 307, 308].includes(statusCode) && headers.location !== undefined
    if (!isRedirect) return response
    response.destroy()
    const next = URL.parse(headers.location ?? '', url)
    if (!next || !/^https?:$/.test(next.protocol)) throw new DownloadFailedError('refused')
    url = next
  }
  throw new DownloadFailedError('refused')
}

async function ask(url: URL, isFirstSite: boolean, request: FileRequest): Promise<IncomingMessage> {
  const { options, from, signal, cookies } = request
  const headers: Record<string, string> = {}
  for (const { name, value } of options.headers) {
    if (!notSent.test(name) && (isFirstSite || sentEverywhere.test(name))) headers[name] = value
  }
  const cookie = cookieHeader(cookies, url)
  if (cookie) headers.Cookie = cookie
  // A compressed answer can't be continued.
  headers['Accept-Encoding'] = 'identity'
  if (from) headers.Range = `bytes=${from.bytes}-`
  if (from?.validator) headers['If-Range'] = from.validator
  const accepted = options.trustedCertificates.find(({ host }) => host.toLowerCase() === url.hostname)
  const mayBeLocal = options.localHosts?.some((rule) => isNamedBy(rule, url.hostname)) !== false
  return openRequest({
    url: url.href,
    headers,
    signal,
    silenceMs,
    isRefused: mayBeLocal ? undefined : isLocalAddress,
    acceptedCertificate: accepted?.certificateDer,
  })
}
