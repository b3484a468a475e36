import type { FramePlace } from '../../../../protocol/page_views.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'

/** Where the person had gone on in the frames of a page. One that is loaded anew would begin with others. */
export class FramePlaces {
  readonly #view: VexlanWebViewController
  /** Of the page that is on its way, until all of it is there. */
  #awaited: readonly FramePlace[] | undefined
  #coming: Promise<FramePlace[]> = Promise.resolve([])

  constructor(view: VexlanWebViewController) {
    this.#view = view
    view.onPageMessage('frameBegins', (source) => this.#take(source))
  }

  get all(): readonly FramePlace[] {
    return this.#awaited ?? this.#view.framePlaces
  }

  expect(places: Promise<readonly FramePlace[]>): void {
    this.#awaited = undefined
    const coming = places.then((known) => {
      if (this.#coming === coming && known.length > 0) this.#awaited = known
      return [...known]
    })
    this.#coming = coming
  }

  /** What comes from now on is opened by the person or the page. */
  end(): void {
    this.expect(Promise.resolve([]))
  }

  async #take(source: unknown): Promise<string | undefined> {
    const places = await this.#coming
    const index = places.findIndex((place) => place.source === source)
    return index < 0 ? undefined : places.splice(index, 1)[0]?.url
  }
}
