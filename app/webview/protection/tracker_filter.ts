import { FiltersEngine, Request, type RequestType } from '@ghostery/adblocker'

export interface FilteredRequest {
  readonly url: string
  readonly type: string
  /** The document that wants it. */
  readonly documentUrl: string
  /** The page around that document, or the same. */
  readonly pageUrl: string
}

/** Knows trackers by lists that come with the browser. */
export class TrackerFilter {
  readonly #engine: FiltersEngine

  constructor(filters: Uint8Array) {
    this.#engine = FiltersEngine.deserialize(filters)
  }

  isTracker({ url, type, documentUrl, pageUrl }: FilteredRequest): boolean {
    const requestType = type.replace('-', '_') as RequestType
    const request = Request.fromRawDetails({ url, type: requestType, sourceUrl: documentUrl })
    // Not even a tracker is blocked on its own pages.
    if (siteOf(request) === siteOf(Request.fromRawDetails({ url: pageUrl }))) return false
    return this.#engine.match(request).match
  }
}

/** Addresses without a domain, such as those on this machine, stand for themselves. */
function siteOf({ domain, hostname }: Request): string {
  return domain || hostname
}
