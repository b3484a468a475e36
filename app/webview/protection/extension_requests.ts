import { extensionFilesDomain } from '../../../protocol/filter_rules.ts'
import { openingName } from '../../../protocol/opening_address.ts'
import type { URLRequest } from '../../../protocol/web_view/web_view.ts'
import type { PageElement } from '../page_layer.ts'
import type { PageRequest, Verdict } from './filter_rules/extension_filter.ts'
import { admitSource } from './filter_rules/page_policy.ts'
import { onPageRules, pageFilter } from './filter_rules/page_rules.ts'
import type { PageDocuments } from './page_documents.ts'
import {
  type AnswerHeadersEvent,
  allRequestsOf,
  type BeforeRequestEvent,
  documentHeadersOf,
  type PageRequestEvent,
  partHeadersOf,
  type RequestHeadersEvent,
} from './page_requests.ts'

const isDocument = (type: string) => type === 'main-frame' || type === 'sub-frame'

/** Lets extensions filter the requests of one view. Nothing is held up for anything that no extension asks for. */
export class ExtensionRequests {
  readonly #documents: PageDocuments
  readonly #isPrivate: () => boolean
  readonly #switches: readonly (() => void)[]
  readonly #stop: () => void

  constructor(element: PageElement, documents: PageDocuments, isPrivate: () => boolean) {
    this.#documents = documents
    this.#isPrivate = isPrivate
    const requests = allRequestsOf(element)
    const changed = [partHeadersOf(element), documentHeadersOf(element, ['main-frame'])]
    const answers = documentHeadersOf(element, ['main-frame', 'sub-frame'])
    const changesHeaders = () => pageFilter.filters.some((filter) => filter.changesHeaders)
    this.#switches = [
      switchFor(
        () => pageFilter.filters.length > 0,
        () => requests.addEventListener('beforerequest', this.#filter),
        () => requests.removeEventListener('beforerequest', this.#filter),
      ),
      switchFor(
        changesHeaders,
        () => {
          for (const headers of changed) {
            headers.addEventListener('beforesendheaders', this.#changeRequest)
            headers.addEventListener('headersreceived', this.#changeAnswer)
          }
        },
        () => {
          for (const headers of changed) {
            headers.removeEventListener('beforesendheaders', this.#changeRequest)
            headers.removeEventListener('headersreceived', this.#changeAnswer)
          }
        },
      ),
      switchFor(
        () => pageFilter.opensFiles && !changesHeaders(),
        () => answers.addEventListener('headersreceived', this.#changeAnswer),
        () => answers.removeEventListener('headersreceived', this.#changeAnswer),
      ),
    ]
    const follow = () => {
      for (const update of this.#switches) update()
    }
    // Before the view begins: the first page may be quicker than the engine, which needs a moment to ask us.
    follow()
    this.#stop = onPageRules(follow)
  }

  close(): void {
    this.#stop()
  }

  blocksPage(event: PageRequestEvent): boolean {
    return event.request.type === 'main-frame' && this.#decide(event) === 'block'
  }

  /** For whoever knows no more of a page's request: it may have been made before anybody could listen. */
  decidePage(request: URLRequest): Verdict {
    return pageFilter.decide(describePage(request), this.#isPrivate())
  }

  /** In the same way: another address, or all headers that it is to have. */
  changesToPage(request: URLRequest): URLRequest | undefined {
    const verdict = this.decidePage(request)
    if (verdict) return verdict === 'block' ? undefined : { url: verdict.redirect }
    const headers = new Headers(request.headers)
    const page = describePage(request)
    const isChanged = pageFilter.changeHeaders(headers, page, 'requestHeaders', this.#isPrivate())
    return isChanged ? { headers: Object.fromEntries(headers) } : undefined
  }

  #decide(event: PageRequestEvent): Verdict {
    if (pageFilter.filters.length === 0 || openingName(event.request.url)) return undefined
    return pageFilter.decide(this.#describe(event), this.#isPrivate())
  }

  readonly #filter = (event: BeforeRequestEvent): void => {
    const verdict = this.#decide(event)
    // A page that is refused here would leave the one before in its place.
    if (verdict === 'block') {
      if (event.request.type !== 'main-frame') event.preventDefault()
    } else if (verdict) event.redirect(verdict.redirect)
  }

  readonly #changeRequest = (event: RequestHeadersEvent): void => {
    if (openingName(event.request.url)) return
    const headers = new Headers(event.request.headers)
    if (pageFilter.changeHeaders(headers, this.#describe(event), 'requestHeaders', this.#isPrivate()))
      event.setRequestHeaders(headers)
  }

  readonly #changeAnswer = (event: AnswerHeadersEvent): void => {
    const { url, type } = event.request
    const headers = new Headers(event.response.headers)
    const isPrivate = this.#isPrivate()
    const isChanged = pageFilter.changeHeaders(headers, this.#describe(event), 'responseHeaders', isPrivate)
    const isOpened = isDocument(type) && pageFilter.opensFilesTo(url, isPrivate)
    if ((isOpened && admitSource(headers, `https://*.${extensionFilesDomain}`)) || isChanged)
      event.setResponseHeaders(headers)
  }

  #describe(event: PageRequestEvent): PageRequest {
    const { url, type, method, initiator } = event.request
    const { pageUrl } = this.#documents
    const source = this.#documents.sourceOf(event)
    const page = { url: pageUrl, type: 'main_frame', method: 'get', initiator: undefined }
    const frame = { url: source, type: 'sub_frame', method: 'get', initiator: pageUrl }
    return {
      url,
      type: type.replace('-', '_'),
      method,
      initiator,
      documents: type === 'main-frame' ? [] : source === pageUrl ? [page] : [frame, page],
    }
  }
}

function describePage({ url = '', method = 'GET' }: URLRequest): PageRequest {
  return { url, method, type: 'main_frame', initiator: undefined, documents: [] }
}

function switchFor(isWanted: () => boolean, begin: () => void, end: () => void): () => void {
  let isOn = false
  return () => {
    if (isWanted() === isOn) return
    isOn = !isOn
    if (isOn) begin()
    else end()
  }
}
