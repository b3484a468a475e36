import type { CDPEvents, Protocol } from 'puppeteer-core'
import type { URLRequest } from '../../protocol/web_view/web_view.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { isLoadable } from './loadable_address.ts'

/** The one way by which the browser itself brings an address into a page. */
export class ViewLoads {
  readonly #view: LiveView
  /** What the engine can't be told at the start of a load; its first request gets it. */
  #request: URLRequest | undefined
  /** What the main frame asks a server for, or has asked for last; without the fragment. */
  requestedUrl: string | undefined
  /** The browser has asked for that, and no page. */
  #isOwnRequest = false
  #endListening: (() => void) | undefined

  constructor(view: LiveView) {
    this.#view = view
  }

  start(request: URLRequest): void {
    const { url = '', headers = {} } = request
    if (!isLoadable(url, this.#view.address))
      throw new Error(`refused to load an address of this kind: ${url}`)
    // Whoever has declined a file and enters the address of another one means that one.
    this.#view.frames.wish++
    const referrer = Object.entries(headers).find(([name]) => name.toLowerCase() === 'referer')?.[1]
    // For what was typed, the engine parts the page from all windows that could send it elsewhere. In page views that
    // costs what was entered in the pages before it. Where there is nothing to part, it hears of another way on which
    // a person still counts as the one who asks.
    const transitionType = this.#view.relatives.size > 0 ? 'typed' : 'auto_toplevel'
    const begin = () => {
      this.#request = request
      return this.#view.session.send('Page.navigate', {
        url,
        transitionType,
        ...(referrer && { referrer }),
      })
    }
    // The answer comes only when the page is there.
    this.#view.navigations.begin(begin).catch(ignoreIfGone)
  }

  /**
   * Whether the server of the next document gives no sign of life for so long. How long a page takes to be made says
   * nothing: its request goes out only once the server has agreed on the encryption.
   */
  hearsNothing(silenceMs: number): Promise<boolean> {
    this.#endListening?.()
    const { session, settings, departures, targetId } = this.#view
    const { promise, resolve } = Promise.withResolvers<boolean>()
    const ending = new AbortController()
    const { signal } = ending
    const end = (isSilent: boolean) => {
      ending.abort()
      settings.restNetwork(session)
      resolve(isSilent)
    }
    this.#endListening = () => end(false)
    const on = <E extends keyof CDPEvents>(event: E, hear: (details: CDPEvents[E]) => void) => {
      session.on(event, hear)
      signal.addEventListener('abort', () => session.off(event, hear))
    }
    let awaitedId: string | undefined
    on('Network.requestWillBeSent', ({ requestId, type, frameId }) => {
      if (type !== 'Document' || frameId !== targetId || awaitedId !== undefined) return
      awaitedId = requestId
      const sentAtMs = performance.now()
      const look = () => {
        const leftMs = Math.max(sentAtMs, departures.decidedAtMs) + silenceMs - performance.now()
        if (leftMs <= 0) end(true)
        else timer = setTimeout(look, Math.min(leftMs, silenceMs))
      }
      let timer = setTimeout(look, silenceMs)
      signal.addEventListener('abort', () => clearTimeout(timer))
    })
    on('Network.requestWillBeSentExtraInfo', ({ requestId }) => requestId === awaitedId && end(false))
    on('Security.certificateError', () => end(false))
    on('Page.frameNavigated', ({ frame }) => frame.id === targetId && end(false))
    session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }).catch(ignoreIfGone)
    return promise
  }

  /** A page begins a load that the browser has refused before. */
  expect(request: URLRequest): void {
    this.#request = request
  }

  /** Whoever has typed an address wants what lies there, however little they have done with the page before it. */
  hasAskedFor(url: string): boolean {
    return this.#isOwnRequest && withoutFragment(url) === this.requestedUrl
  }

  async skipCache(): Promise<void> {
    const { session, settings } = this.#view
    await session.send('Network.enable')
    await session.send('Network.setCacheDisabled', { cacheDisabled: true })
    session.once('Page.loadEventFired', () => {
      session.send('Network.setCacheDisabled', { cacheDisabled: false }).catch(ignoreIfGone)
      settings.restNetwork(session)
    })
  }

  /** What a document request lacks: the details of its load, and a user agent that has changed since it was made. */
  changesTo({ request, frameId, redirectedRequestId }: Protocol.Fetch.RequestPausedEvent) {
    const isOurs =
      frameId === this.#view.targetId &&
      !redirectedRequestId &&
      withoutFragment(this.#request?.url) === request.url
    if (frameId === this.#view.targetId) {
      this.requestedUrl = request.url
      if (!redirectedRequestId) this.#isOwnRequest = isOurs
    }
    const { method, body, headers: ownHeaders } = (isOurs && this.#request) || {}
    if (isOurs) this.#request = undefined
    const headers = this.#view.settings.correctHeaders(request.headers)
    return {
      ...(method && { method }),
      ...(body && { postData: body.toBase64() }),
      ...((headers || ownHeaders) && {
        headers: toEntries({ ...(headers ?? request.headers), ...ownHeaders }),
      }),
    }
  }
}

function withoutFragment(url: string | undefined): string | undefined {
  return URL.parse(url ?? '')?.href.replace(/#.*$/, '')
}

export function toEntries(headers: Readonly<Record<string, string>>): Protocol.Fetch.HeaderEntry[] {
  return Object.entries(headers).map(([name, value]) => ({ name, value }))
}
