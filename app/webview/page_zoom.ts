import type { VexlanWebViewSettings } from '../../protocol/web_view/web_view.ts'
import type { PageElement } from './page_layer.ts'
import { onPrivateSessionEnd } from './partitions.ts'

interface ZoomEvent extends Event {
  readonly newZoomFactor: number
}

/** The engine writes down how large each site is shown, so those of private tabs are none of its business. */
const privateZooms = new Map<string, number>()
onPrivateSessionEnd(() => privateZooms.clear())

/** How large a page is shown. Each site keeps its own size, in all its tabs and also when they sleep. */
export class PageZoom {
  readonly #element: PageElement
  readonly #isPrivate: boolean
  readonly #tell: (factor: number) => void
  #site = ''
  #hasPage = false
  #changesUnderWay = 0
  /** For the first page, where that was asked for: the engine sizes none that isn't there yet. */
  #first: number | undefined

  /** `tell` hears of every other size, whoever wanted it. */
  constructor(
    element: PageElement,
    { pageZoom, incognito }: VexlanWebViewSettings,
    tell: (factor: number) => void,
  ) {
    this.#element = element
    this.#isPrivate = incognito === true
    this.#first = pageZoom === 1 ? undefined : pageZoom
    this.#tell = tell
    element.addEventListener('zoomchange', (event) => this.#follow((event as ZoomEvent).newZoomFactor))
  }

  async set(factor: number): Promise<void> {
    if (!this.#hasPage) {
      this.#first = factor
      return
    }
    this.#changesUnderWay++
    await this.#change(factor).finally(() => this.#changesUnderWay--)
    // The page may have gone to another site meanwhile.
    this.#follow(await this.#element.getZoom())
  }

  async #change(factor: number): Promise<void> {
    if (this.#isPrivate) {
      privateZooms.set(this.#site, factor)
      // Each new document has the usual mode again, in which the engine writes down what follows.
      await this.#element.setZoomMode('per-view')
    }
    await this.#element.setZoom(factor)
  }

  /** What is told of a change says nothing about the next one, which may be under way by then. */
  #follow(factor: number): void {
    if (this.#changesUnderWay > 0 || this.#first !== undefined) return
    // In whole percents, as it was asked for: the engine counts in another way.
    this.#tell(Math.round(factor * 100) / 100)
  }

  async enterPage(url: string): Promise<void> {
    this.#hasPage = true
    this.#site = URL.parse(url)?.hostname ?? ''
    const factor = this.#first ?? (this.#isPrivate ? privateZooms.get(this.#site) : undefined)
    this.#first = undefined
    if (factor !== undefined) await this.set(factor)
  }
}
