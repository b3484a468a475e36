import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { send } from '../../network/send.ts'
import { NetworkError } from '../runtime/faults.ts'
import { isTamperProof } from '../userscripts/remote_files.ts'

const longestPackage = 128 * 1024 * 1024
const mostRedirects = 10
const patienceMs = 30_000
const reportEveryMs = 80

/** The store has none for us, or none that is newer. */
export class NoPackageError extends NetworkError {}

interface FetchOptions {
  readonly stop: AbortSignal
  report(receivedBytes: number, totalBytes: number | undefined): void
}

/** Every step of the way comes from a server that has proved who it is, or from this machine. */
export async function fetchPackage(
  address: string,
  file: string,
  { stop, report }: FetchOptions,
): Promise<void> {
  try {
    const response = await openPackage(address, stop)
    const declared = Number(response.headers.get('content-length')) || undefined
    if ((declared ?? 0) > longestPackage) throw new RangeError('Extension package is too large')
    let received = 0
    let reportedAtMs = Number.NEGATIVE_INFINITY
    const count = async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        received += chunk.length
        if (received > longestPackage) throw new RangeError('Extension package is too large')
        const now = performance.now()
        if (now - reportedAtMs >= reportEveryMs || received === declared) {
          reportedAtMs = now
          report(received, declared)
        }
        yield chunk
      }
    }
    const body = Readable.fromWeb(response.body as never)
    await pipeline(body, count, createWriteStream(file, { mode: 0o600 }), { signal: stop })
    if (received === 0) throw new RangeError('Extension package is empty')
  } catch (error) {
    // What `fetch` itself throws hides the reason.
    if (!(error instanceof TypeError)) throw error
    const { message, cause } = error as Error & { cause?: { message?: string } }
    throw new NetworkError(cause?.message || message)
  }
}

async function openPackage(address: string, signal: AbortSignal): Promise<Response> {
  let url = address
  for (let followed = 0; followed <= mostRedirects; followed++) {
    if (!isTamperProof(url)) throw new NetworkError(`${url} does not come over https`)
    const response = await send(url, {
      redirect: 'manual',
      signal,
      silenceMs: patienceMs,
      headers: {
        accept: 'application/octet-stream',
        'user-agent': 'Mozilla/5.0 Chrome/144.0.0.0 Safari/537.36',
      },
    })
    const location = response.headers.get('location')
    if (location !== null && response.status >= 300 && response.status < 400) {
      await response.body?.cancel()
      url = new URL(location, url).href
      continue
    }
    if (response.status === 200 && response.body) return response
    await response.body?.cancel()
    const isLastWord = response.status < 500 && response.status !== 429
    throw new (isLastWord ? NoPackageError : NetworkError)(`Extension store returned HTTP ${response.status}`)
  }
  throw new NetworkError('Too many redirects')
}
