import type { PageElement } from '../page_layer.ts'

type ResourceType =
  | 'main-frame'
  | 'sub-frame'
  | 'script'
  | 'image'
  | 'object'
  | 'xmlhttprequest'
  | 'ping'
  | 'websocket'
  | 'other'

/** A request of a page, held until the listener returns. */
export interface PageRequestEvent extends Event {
  /** The outermost one is the page itself. Its number changes while it arrives. */
  readonly frameType: 'outermost-frame' | 'sub-frame' | 'fenced-frame'
  readonly frameId: number
  readonly parentFrameId: number
  /** Of the document that the request comes from. */
  readonly documentId?: string
  readonly documentLifecycle?: 'prerender' | 'active' | 'cached' | 'pending-deletion'
  readonly request: { readonly url: string; readonly type: ResourceType }
}

export interface RequestHeadersEvent extends PageRequestEvent {
  setRequestHeaders(headers: Headers): void
}

interface RequestEvents {
  beforerequest: PageRequestEvent
  beforesendheaders: RequestHeadersEvent
}

interface RequestInterceptor {
  addEventListener<N extends keyof RequestEvents>(name: N, listen: (event: RequestEvents[N]) => void): void
  removeEventListener<N extends keyof RequestEvents>(name: N, listen: (event: RequestEvents[N]) => void): void
}

interface InterceptorOptions {
  readonly urlPatterns: readonly string[]
  readonly blocking: true
  readonly resourceTypes: readonly ResourceType[]
}

/** The requests of the types named. Each costs the page a way to the window and back, so name few. */
export function requestsOf(element: PageElement, resourceTypes: readonly ResourceType[]): RequestInterceptor {
  const { request } = element as PageElement & {
    readonly request: { createWebRequestInterceptor(options: InterceptorOptions): RequestInterceptor }
  }
  return request.createWebRequestInterceptor({ urlPatterns: ['*://*/*'], blocking: true, resourceTypes })
}
