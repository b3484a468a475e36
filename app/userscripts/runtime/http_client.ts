import { type PageHttpRequest, type PageHttpResponse, pageHttp } from '../../../protocol/page_http.ts'
import { callHost } from '../../platform/host_channels.ts'

/** An exchange that was ended from outside. */
export class WebViewPluginHttpError extends Error {
  readonly kind: 'aborted' | 'disposed'

  constructor(kind: 'aborted' | 'disposed') {
    super(`WebView HTTP request ${kind}`)
    this.name = 'WebViewPluginHttpError'
    this.kind = kind
  }
}

export interface HttpExchange extends Omit<PageHttpRequest, 'key'> {
  /** Chosen by the script; at most one exchange at a time has it. */
  readonly id: string
  /** Throws when the address may not be asked. Redirects are checked too. */
  readonly checkUrl: (url: URL) => void
}

const maxRedirects = 10
const redirects = new Set([301, 302, 303, 307, 308])

/** HTTP for the scripts in one page: outside the rules that bind the page's own requests. */
export class WebViewPluginHttpClient {
  readonly #exchanges = new Map<string, AbortController>()
  #isDisposed = false

  async send(exchange: HttpExchange): Promise<PageHttpResponse> {
    const { id } = exchange
    if (this.#isDisposed) throw new WebViewPluginHttpError('disposed')
    if (this.#exchanges.has(id)) throw new Error(`HTTP request already active: ${id}`)
    const abort = new AbortController()
    this.#exchanges.set(id, abort)
    const ended = new Promise<never>((_, reject) => {
      abort.signal.addEventListener('abort', () => reject(abort.signal.reason))
    })
    try {
      return await Promise.race([follow(exchange, abort.signal), ended])
    } finally {
      this.#exchanges.delete(id)
    }
  }

  cancel(id: string): void {
    this.#exchanges.get(id)?.abort(new WebViewPluginHttpError('aborted'))
  }

  dispose(): void {
    this.#isDisposed = true
    for (const exchange of this.#exchanges.values()) exchange.abort(new WebViewPluginHttpError('disposed'))
  }
}

async function follow(exchange: HttpExchange, signal: AbortSignal): Promise<PageHttpResponse> {
  // Pages choose their ids alike, and all of them meet in the host.
  const key = crypto.randomUUID()
  signal.addEventListener('abort', () => void callHost(pageHttp.cancel, key))
  const first = new URL(exchange.url)
  let { method, body } = exchange
  let url = first
  for (let followed = 0; followed <= maxRedirects; followed++) {
    exchange.checkUrl(url)
    const headers = headersFor(exchange.headers, {
      isForeign: url.origin !== first.origin,
      hasLostBody: method !== exchange.method,
    })
    const response = await callHost(pageHttp.exchange, { key, method, url: url.href, headers, body })
    signal.throwIfAborted()
    const { location } = response.headers
    if (location === undefined || !redirects.has(response.status)) return response
    url = new URL(location, url)
    if (response.status === 303 || (response.status < 303 && method === 'POST')) {
      method = 'GET'
      body = new Uint8Array()
    }
  }
  throw new Error(`Too many redirects: ${first}`)
}

function headersFor(
  headers: Readonly<Record<string, string>>,
  { isForeign, hasLostBody }: { isForeign: boolean; hasLostBody: boolean },
): Readonly<Record<string, string>> {
  const isDropped = (name: string) =>
    (isForeign && /^((proxy-)?authorization|cookie)$/i.test(name)) ||
    (hasLostBody && /^(content-(type|length)|transfer-encoding)$/i.test(name))
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !isDropped(name)))
}
