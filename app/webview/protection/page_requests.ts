import type { HttpAuthResponse } from '../../../protocol/page_views.ts'
import type { PageElement } from '../page_layer.ts'

const partTypes = [
  'sub-frame',
  'script',
  'stylesheet',
  'font',
  'image',
  'media',
  'object',
  'xmlhttprequest',
  'ping',
  'websocket',
  'csp-report',
  'other',
] as const
export type ResourceType = 'main-frame' | (typeof partTypes)[number]

/** A request of a page, held until the listener returns. */
export interface PageRequestEvent extends Event {
  /** The outermost one is the page itself. Its number changes while it arrives. */
  readonly frameType: 'outermost-frame' | 'sub-frame' | 'fenced-frame'
  readonly frameId: number
  readonly parentFrameId: number
  /** Of the document that the request comes from. */
  readonly documentId?: string
  readonly documentLifecycle?: 'prerender' | 'active' | 'cached' | 'pending-deletion'
  readonly request: {
    readonly url: string
    readonly type: ResourceType
    readonly method: string
    /** The origin that wants it; none for what the person opens. */
    readonly initiator?: string
    readonly headers?: Headers
  }
}

export interface BeforeRequestEvent extends PageRequestEvent {
  redirect(url: string): void
}

export interface RequestHeadersEvent extends PageRequestEvent {
  setRequestHeaders(headers: Headers): void
}

/** Which certificate the engine has got for an answer, the server's own first. */
export interface AnswerEvent extends PageRequestEvent {
  readonly securityInfo?: {
    /** `broken` when nobody vouches for it. */
    readonly state: 'secure' | 'broken' | 'insecure'
    readonly certificates: readonly { readonly rawDER: ArrayBuffer }[]
  }
}

export interface AnswerHeadersEvent extends AnswerEvent {
  readonly response: { readonly headers: Headers }
  setResponseHeaders(headers: Headers): void
}

/** A server, or a proxy before it, wants a name and a password. */
interface SignInEvent extends PageRequestEvent {
  readonly request: PageRequestEvent['request'] & { readonly id: string }
  readonly response: {
    readonly auth: {
      readonly isProxy: boolean
      readonly challenger: { readonly host: string; readonly port: number }
    }
  }
  /** The request waits for them. */
  setCredentials(credentials: Promise<HttpAuthResponse>): void
}

interface RequestEvents {
  beforerequest: BeforeRequestEvent
  beforesendheaders: RequestHeadersEvent
  headersreceived: AnswerHeadersEvent
  authrequired: SignInEvent
}

interface RequestInterceptor {
  addEventListener<N extends keyof RequestEvents>(name: N, listen: (event: RequestEvents[N]) => void): void
  removeEventListener<N extends keyof RequestEvents>(name: N, listen: (event: RequestEvents[N]) => void): void
}

interface InterceptorOptions {
  readonly urlPatterns: readonly string[]
  readonly blocking: boolean
  readonly resourceTypes?: readonly ResourceType[]
  readonly securityInfoRawDer?: boolean
  readonly includeHeaders?: 'cors' | 'all'
}

/** The requests of the types named. Each costs the page a way to the window and back, so name few. */
export function requestsOf(element: PageElement, resourceTypes: readonly ResourceType[]): RequestInterceptor {
  return intercept(element, { urlPatterns: ['*://*/*'], blocking: true, resourceTypes })
}

export function partsOf(element: PageElement): RequestInterceptor {
  return requestsOf(element, partTypes)
}

/** What pages load, with all headers and those of the answers. */
export function partHeadersOf(element: PageElement): RequestInterceptor {
  return intercept(element, {
    urlPatterns: ['*://*/*'],
    blocking: true,
    includeHeaders: 'all',
    resourceTypes: partTypes,
  })
}

/**
 * Documents, with the headers that tell nothing of the person. Where anybody hears all headers of a page, the engine no
 * longer refuses it for one that no request may have, and harmful sites would open.
 */
export function documentHeadersOf(
  element: PageElement,
  resourceTypes: readonly ('main-frame' | 'sub-frame')[],
): RequestInterceptor {
  return intercept(element, {
    urlPatterns: ['*://*/*'],
    blocking: true,
    includeHeaders: 'cors',
    resourceTypes,
  })
}

/** Documents and files, once they are answered, with their headers. Nothing waits for whoever listens. */
export function answersOf(element: PageElement, resourceTypes: readonly ResourceType[]): RequestInterceptor {
  return intercept(element, {
    urlPatterns: ['*://*/*'],
    blocking: false,
    includeHeaders: 'cors',
    resourceTypes,
  })
}

export function allRequestsOf(element: PageElement): RequestInterceptor {
  return intercept(element, { urlPatterns: ['*://*/*'], blocking: true })
}

/** What secure servers answer, with their certificates. */
export function secureAnswersOf(element: PageElement): RequestInterceptor {
  return intercept(element, { urlPatterns: ['https://*/*'], blocking: true, securityInfoRawDer: true })
}

function intercept(element: PageElement, options: InterceptorOptions): RequestInterceptor {
  const { request } = element as PageElement & {
    readonly request: { createWebRequestInterceptor(options: InterceptorOptions): RequestInterceptor }
  }
  const requests = new HeardRequests(request.createWebRequestInterceptor(options))
  interceptors.set(element, [...(interceptors.get(element) ?? []), requests])
  return requests
}

const interceptors = new WeakMap<PageElement, readonly HeardRequests[]>()

/**
 * The engine never forgets a listener by itself: it would keep the closed page's element, and ask about it at every request
 * of all other pages.
 */
export function stopHearingRequests(element: PageElement): void {
  for (const requests of interceptors.get(element) ?? []) requests.stop()
}

class HeardRequests implements RequestInterceptor {
  readonly #requests: RequestInterceptor
  readonly #ends = new Map<unknown, () => void>()

  constructor(requests: RequestInterceptor) {
    this.#requests = requests
  }

  addEventListener<N extends keyof RequestEvents>(name: N, listen: (event: RequestEvents[N]) => void): void {
    this.#requests.addEventListener(name, listen)
    this.#ends.set(listen, () => this.removeEventListener(name, listen))
  }

  removeEventListener<N extends keyof RequestEvents>(
    name: N,
    listen: (event: RequestEvents[N]) => void,
  ): void {
    this.#requests.removeEventListener(name, listen)
    this.#ends.delete(listen)
  }

  stop(): void {
    for (const end of this.#ends.values()) end()
  }
}
