import type { GivenDocumentState } from '../../../../protocol/page_reports.ts'
import type { PageFrame } from '../../../../protocol/page_world.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { KeptDocument } from './left_pages.ts'

const mostFrames = 50

/** Of a page to which the person goes back, the frames come one by one, some before it is there itself. */
export class ReturningFrames {
  readonly #view: VexlanWebViewController
  #returned: readonly PageFrame[] = []
  #missing = new Set<KeptDocument>()
  #isKnownToEngine = false

  constructor(view: VexlanWebViewController) {
    this.#view = view
    view.onPageMessage('frameCame', (_, frame) => {
      this.#returned = [...this.#returned, frame].slice(-mostFrames)
      this.#give()
    })
  }

  /** What is kept of those that have not come yet. */
  get missing(): Iterable<KeptDocument> {
    return this.#missing
  }

  /** Those of the page that is there now. */
  expect(kept: readonly KeptDocument[], { isKnownToEngine = false } = {}): void {
    this.#isKnownToEngine = isKnownToEngine
    this.#missing = new Set(kept)
    this.#give()
  }

  /** Of two with one address, the latest lives: the other may be of an earlier page. */
  #give(): void {
    const missing = this.#missing
    for (const frame of this.#returned.toReversed()) {
      const kept = [...missing].find(({ url }) => url === frame.url)
      if (!kept) continue
      this.#returned = this.#returned.filter((each) => each !== frame)
      missing.delete(kept)
      const isKnownToEngine = this.#isKnownToEngine
      const scrollPlaces = isKnownToEngine ? [] : kept.scrollPlaces
      const state: GivenDocumentState = { scrollPlaces, fields: kept.fields, isKnownToEngine }
      this.#view.askPage('restoreDocumentState', state, frame.frameId).catch(() => {
        missing.add(kept)
        this.#give()
      })
    }
  }
}
