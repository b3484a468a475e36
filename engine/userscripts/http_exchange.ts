import type { IncomingMessage } from 'node:http'
import { openRequest } from '../../network/request.ts'
import { acceptedEncodings, contentOf } from '../../network/send.ts'
import { isLocalAddress } from '../../protocol/local_addresses.ts'

export type HttpHeaders = Readonly<Record<string, string>>

/** What its caller learns on the way, and may say. */
interface HttpHooks {
  /** Before each address, also those that a server leads to. Throws where the request may not go. */
  readonly prepare: (url: URL) => Promise<{ readonly headers: HttpHeaders; readonly mayBeLocal: boolean }>
  readonly answered: (url: URL, response: IncomingMessage) => Promise<void>
  readonly sent: (length: number) => void
  /** Some more of the body. The next part waits until this one is taken in. */
  readonly received: (part: Buffer, length: number, total: number | undefined) => Promise<unknown>
}

export interface HttpRequest {
  readonly method: string
  readonly url: string
  readonly headers: HttpHeaders
  readonly body: Uint8Array
  readonly signal: AbortSignal
  /** A longer answer is refused: at once, where its length is announced. */
  readonly mostBytes: number
}

const mostRedirects = 10
const redirects = new Set([301, 302, 303, 307, 308])
const secrets = new Set(['authorization', 'proxy-authorization', 'cookie'])
const ofBody = new Set(['content-type', 'content-length', 'transfer-encoding'])
/** The connection's own. */
const ours = new Set([
  'host',
  'connection',
  'accept-encoding',
  'content-length',
  'transfer-encoding',
  'upgrade',
])

/** One request with all its redirects. */
export async function sendRequest(request: HttpRequest, hooks: HttpHooks) {
  const { signal } = request
  const first = new URL(request.url)
  // A part of a packed file is nothing.
  const isPart = Object.keys(request.headers).some((name) => name.toLowerCase() === 'range')
  let { method, body } = request
  let url = first
  for (let followed = 0; ; followed++) {
    if (followed > mostRedirects) throw new Error(`HttpException: Too many redirects, uri = ${first.href}`)
    if (!/^https?:$/.test(url.protocol)) throw new Error(`FormatException: HTTP URL required: ${url.href}`)
    const { headers, mayBeLocal } = await hooks.prepare(url)
    signal.throwIfAborted()
    const isForeign = url.origin !== first.origin
    const hasLostBody = method !== request.method && body.length === 0
    const given = Object.entries(request.headers).filter(([name]) => {
      const key = name.toLowerCase()
      return !ours.has(key) && !(isForeign && secrets.has(key)) && !(hasLostBody && ofBody.has(key))
    })
    const response = await openRequest({
      method,
      url: url.href,
      headers: {
        'accept-encoding': isPart ? 'identity' : acceptedEncodings,
        ...Object.fromEntries(given),
        ...headers,
      },
      body,
      signal,
      isRefused: mayBeLocal ? undefined : isLocalAddress,
    })
    if (body.length > 0) hooks.sent(body.length)
    await hooks.answered(url, response)
    const { location } = response.headers
    const status = response.statusCode ?? 0
    if (location === undefined || !redirects.has(status))
      return { url, status, response, length: await readBody(response, request, hooks) }
    response.resume()
    url = new URL(location, url)
    if (status === 303 || (status < 303 && method === 'POST')) {
      method = 'GET'
      body = new Uint8Array()
    }
  }
}

async function readBody(
  response: IncomingMessage,
  { signal, mostBytes }: HttpRequest,
  { received }: HttpHooks,
): Promise<number> {
  const announced = Number(response.headers['content-length'] ?? Number.NaN)
  const total = Number.isFinite(announced) ? announced : undefined
  let length = 0
  const checkLength = (bytes: number) => {
    if (bytes <= mostBytes) return
    response.destroy()
    throw new Error(`The answer is longer than ${mostBytes / 1024 / 1024} MB`)
  }
  checkLength(total ?? 0)
  const content = contentOf(response)
  for await (const part of content as AsyncIterable<Buffer>) {
    signal.throwIfAborted()
    length += part.length
    checkLength(length)
    // What was announced is how long it is on the way.
    await received(part, length, content === response ? total : undefined)
  }
  return length
}
