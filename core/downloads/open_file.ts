import { once } from 'node:events'
import { type ClientRequest, type IncomingMessage, request as openHttp } from 'node:http'
import { request as openHttps } from 'node:https'
import { isIP } from 'node:net'
import { connect, type TLSSocket } from 'node:tls'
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
  /** What is there already. The server sends the rest only if it still has that version. */
  readonly from?: { readonly bytes: number; readonly validator: string } | undefined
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
  if (from) Object.assign(headers, { Range: `bytes=${from.bytes}-`, 'If-Range': from.validator })
  const accepted = options.trustedCertificates.find(({ host }) => host.toLowerCase() === url.hostname)
  const sent =
    url.protocol === 'http:'
      ? openHttp(url, { headers, signal })
      : accepted
        ? openHttps(url, {
            headers,
            signal,
            agent: false,
            createConnection: await connectionTo(url, accepted.certificateDer),
          })
        : openHttps(url, { headers, signal })
  if (options.localHosts?.some((rule) => isNamedBy(rule, url.hostname)) === false) keepFromLocal(sent, url)
  sent.setTimeout(silenceMs, () => sent.destroy(new Error('the server is silent')))
  // Once there is an answer, its own error tells what went wrong.
  sent.on('error', () => {})
  sent.end()
  const [response] = (await once(sent, 'response')) as [IncomingMessage]
  return response
}

/** By the address that its name leads to, before anything is said there. */
function keepFromLocal(sent: ClientRequest, { hostname }: URL): void {
  const check = (address: string) => {
    if (isLocalAddress(address)) sent.destroy(new DownloadFailedError('refused'))
  }
  const literal = hostname.replace(/^\[|\]$/g, '')
  if (isIP(literal)) check(literal)
  sent.once('socket', (socket) => socket.on('lookup', (_, address) => check(address)))
}

/** The certificate is compared before anything is said to the server. */
async function connectionTo(url: URL, certificateDer: Uint8Array): Promise<() => TLSSocket> {
  const host = url.hostname.replace(/^\[|\]$/g, '')
  const socket = connect({
    host,
    port: Number(url.port || 443),
    ...(/[a-z]/i.test(host) && !host.includes(':') && { servername: host }),
    rejectUnauthorized: false,
    ALPNProtocols: ['http/1.1'],
  })
  await once(socket, 'secureConnect')
  if (!socket.authorized && !socket.getPeerCertificate().raw?.equals(certificateDer)) {
    socket.destroy()
    throw new DownloadFailedError('untrustedCertificate')
  }
  return () => socket
}
