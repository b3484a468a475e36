import { pageViewEvents } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'

interface FoundInFrame {
  readonly frameId: string
  readonly count: number
  /** The first match that the person has not scrolled past. */
  readonly first: number
}

/** Find in page. The engine has none for page views, so a script of ours looks in every frame. */
export class ViewFind {
  readonly #view: LiveView
  #found: readonly FoundInFrame[] = []
  /** Of all frames together. */
  #active = 0
  #lastSearch = 0

  constructor(view: LiveView) {
    this.#view = view
  }

  async all(text: string): Promise<void> {
    const search = ++this.#lastSearch
    const found = await Promise.all(this.#view.frames.ids().map((frameId) => this.#findIn(frameId, text)))
    if (search !== this.#lastSearch) return
    this.#found = found.filter(({ count }) => count > 0)
    this.#active = this.#found[0]?.first ?? 0
    await this.#showActive()
  }

  async next(forward: boolean): Promise<void> {
    const count = this.#count()
    if (count === 0) return
    const before = this.#activeFrame()
    this.#active = (this.#active + (forward ? 1 : count - 1)) % count
    const now = this.#activeFrame()
    if (before && before.frameId !== now?.frameId) await this.#ask(before.frameId, 'showMatch', null)
    await this.#showActive()
  }

  async clear(): Promise<void> {
    this.#lastSearch++
    const found = this.#found
    this.#found = []
    await Promise.all(found.map(({ frameId }) => this.#ask(frameId, 'clearMatches', null)))
  }

  async #findIn(frameId: string, text: string): Promise<FoundInFrame> {
    await this.#view.worlds.installOnce('find_in_page', () => readPageScript('find_in_page'), frameId)
    const found = (await this.#ask(frameId, 'findAll', text)) as Omit<FoundInFrame, 'frameId'> | undefined
    return { count: 0, first: 0, ...found, frameId }
  }

  async #showActive(): Promise<void> {
    const frame = this.#activeFrame()
    if (frame) await this.#ask(frame.frameId, 'showMatch', frame.index)
    this.#view.tell(pageViewEvents.findResultReceived, {
      activeMatchOrdinal: this.#active,
      numberOfMatches: this.#count(),
      isDoneCounting: true,
    })
  }

  #count(): number {
    return this.#found.reduce((sum, { count }) => sum + count, 0)
  }

  #activeFrame(): { readonly frameId: string; readonly index: number } | undefined {
    let index = this.#active
    for (const { frameId, count } of this.#found) {
      if (index < count) return { frameId, index }
      index -= count
    }
    return undefined
  }

  /** A frame may go while it is asked. */
  #ask(frameId: string, name: string, value: unknown): Promise<unknown> {
    return this.#view.worlds.ask(name, value, frameId).catch(() => undefined)
  }
}
