import { isAbort } from '../load_error_type.ts'
import type { PageElement } from '../page_layer.ts'
import type { PageRequestEvent } from './page_requests.ts'

/**
 * Which document a request comes from: the engine gives its id, not its address. The addresses are those of the
 * requests for the documents themselves.
 */
export class PageDocuments {
  pageUrl = ''
  readonly #onNewPage: () => void
  #pageId: string | undefined
  /** Asked for and not there yet. */
  #comingUrl: string | undefined
  readonly #frameUrls = new Map<number, string>()

  constructor(element: PageElement, onNewPage: () => void) {
    this.#onNewPage = onNewPage
    const onTopLevel = (name: string, handle: (event: { url: string; code: number }) => void) =>
      element.addEventListener(name, (event) => {
        const load = event as Event & { isTopLevel: boolean; url: string; code: number }
        if (load.isTopLevel) handle(load)
      })
    // Not every page is requested before our eyes: a service worker gives some, and a link's new window may be quicker.
    onTopLevel('loadstart', ({ url }) => {
      this.#comingUrl ??= url
    })
    onTopLevel('loadcommit', ({ url }) => {
      if (this.#comingUrl === undefined) this.pageUrl = url
      else this.#enterPage(url)
    })
    onTopLevel('loadabort', ({ code }) => {
      if (isAbort(code)) this.#comingUrl = undefined
    })
  }

  onDocumentRequest({ frameId, request }: PageRequestEvent): void {
    if (request.type === 'main-frame') this.#comingUrl = request.url
    else this.#frameUrls.set(frameId, request.url)
  }

  /** A frame without an address of its own belongs to the page. */
  sourceOf(event: PageRequestEvent): string {
    const { frameType, frameId, parentFrameId, request } = event
    if (frameType === 'outermost-frame') {
      if (!isLastWord(event)) this.#meetPage(event.documentId)
      return this.pageUrl
    }
    const source = request.type === 'sub-frame' ? parentFrameId : frameId
    return this.#frameUrls.get(source) ?? this.pageUrl
  }

  /** At times a page's first requests come before the news that it is there. */
  #meetPage(id: string | undefined): void {
    if (id === this.#pageId) return
    if (this.#pageId !== undefined || this.#comingUrl !== undefined)
      this.#enterPage(this.#comingUrl ?? this.pageUrl)
    this.#pageId = id
  }

  #enterPage(url: string): void {
    this.pageUrl = url
    this.#pageId = undefined
    this.#comingUrl = undefined
    this.#frameUrls.clear()
    this.#onNewPage()
  }
}

/** Pages still send when they have gone. */
export function isLastWord({ documentLifecycle }: PageRequestEvent): boolean {
  return documentLifecycle === 'pending-deletion'
}
