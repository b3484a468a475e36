import type { IncomingMessage } from 'node:http'
import { pipeline, type Readable, Transform, type TransformCallback } from 'node:stream'
import {
  createBrotliDecompress,
  createGunzip,
  createInflate,
  createInflateRaw,
  createZstdDecompress,
} from 'node:zlib'
import { type OwnRequest, openRequest } from './request.ts'

interface SentRequest extends Omit<OwnRequest, 'url'> {
  /** `manual`: a redirect is an answer. `error`: what is sent goes nowhere else, as `follow` would take it all along. */
  readonly redirect?: 'follow' | 'manual' | 'error'
}

export const acceptedEncodings = 'gzip, deflate, br'
const mostRedirects = 10
/** Some servers answer nobody without a name. */
const usualHeaders = { accept: '*/*', 'accept-encoding': acceptedEncodings, 'user-agent': 'node' }

/** Like `fetch`, and it fails like that too, but by the way of our requests. */
export async function send(address: string, request: SentRequest = {}): Promise<Response> {
  if (address.startsWith('data:')) return fetch(address)
  const { redirect = 'follow', headers, signal } = request
  try {
    let url = address
    for (let followed = 0; followed <= mostRedirects; followed++) {
      const answer = await openRequest({
        ...request,
        url,
        headers: { ...usualHeaders, ...lowerCased(headers) },
      })
      const { statusCode = 0, headers: told } = answer
      const isRedirect = [301, 302, 303, 307, 308].includes(statusCode) && told.location !== undefined
      if (!isRedirect || redirect === 'manual') return responseOf(answer, signal)
      answer.destroy()
      if (redirect === 'error') throw new Error('unexpected redirect')
      url = new URL(told.location ?? '', url).href
    }
    throw new Error('too many redirects')
  } catch (cause) {
    signal?.throwIfAborted()
    throw new TypeError('fetch failed', { cause })
  }
}

function lowerCased(headers: Readonly<Record<string, string>> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
}

function responseOf(answer: IncomingMessage, signal: AbortSignal | undefined): Response {
  const { statusCode: status = 0, headersDistinct } = answer
  const headers = new Headers()
  for (const [name, values = []] of Object.entries(headersDistinct))
    for (const value of values) headers.append(name, value)
  if (status !== 204 && status !== 205 && status !== 304)
    return new Response(bodyOf(answer, signal), { status, headers })
  answer.resume()
  return new Response(null, { status, headers })
}

/** What the server has packed, unpacked. */
export function contentOf(answer: IncomingMessage): Readable {
  const decoder = decoderOf(answer)
  // Its own end, or error, is that of the answer.
  return decoder ? pipeline(answer, decoder, () => {}) : answer
}

function bodyOf(answer: IncomingMessage, signal: AbortSignal | undefined): ReadableStream<Uint8Array> {
  const chunks = contentOf(answer).iterator() as AsyncIterator<Uint8Array>
  return new ReadableStream({
    async pull(stream) {
      try {
        const { done, value } = await chunks.next()
        if (done) stream.close()
        else stream.enqueue(value)
      } catch (error) {
        // A line that was ended says only there why.
        const { cause = error } = error as Error
        stream.error(signal?.aborted ? signal.reason : new TypeError('terminated', { cause }))
      }
    },
    cancel: () => void answer.destroy(),
  })
}

/** Nothing at all, as the answer to a question for the headers alone, is whole too. */
class Unpacked extends Transform {
  readonly #open: Opened
  #inner: Transform | undefined

  constructor(open: Opened) {
    super()
    this.#open = open
  }

  override _transform(part: Buffer, _: BufferEncoding, taken: TransformCallback): void {
    this.#inner ??= this.#open(part)
      .on('data', (unpacked) => this.push(unpacked))
      .on('error', (error) => this.destroy(error))
    this.#inner.write(part, taken)
  }

  override _flush(ended: TransformCallback): void {
    if (this.#inner) this.#inner.on('end', ended).end()
    else ended()
  }
}

type Opened = (first: Buffer) => Transform

const decoders: Readonly<Record<string, Opened>> = {
  gzip: () => createGunzip(),
  'x-gzip': () => createGunzip(),
  // Some servers leave out the two bytes with which it begins, and browsers take it all the same.
  deflate: ([first = 0]) => ((first & 0x0f) === 8 ? createInflate() : createInflateRaw()),
  br: () => createBrotliDecompress(),
  zstd: () => createZstdDecompress(),
}

/** None for a coding that nobody knows, or for no coding. */
export function decoderOf({ headers }: IncomingMessage): Transform | undefined {
  const open = decoders[headers['content-encoding']?.toLowerCase() ?? '']
  return open && new Unpacked(open)
}
