import { pageViewQuestions } from '../../protocol/page_views.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { isLoadable } from './loadable_address.ts'

/**
 * The engine forgets with the view where its frames were, and a page that is loaded anew names only their beginnings. The
 * window knows where the person had gone on from there.
 */
export class ReturningFrames {
  readonly #view: LiveView
  readonly #asked = new Set<string>()

  constructor(view: LiveView) {
    this.#view = view
    view.onEachSession((session) => {
      session.on('Page.frameDetached', ({ frameId, reason }) => {
        if (reason === 'remove') this.#asked.delete(frameId)
      })
      session.on('Page.frameNavigated', ({ frame }) => void this.#goOn(frame.id).catch(ignoreIfGone))
    })
  }

  /** To be asked before a server is. Nothing for a frame that the engine itself or the page has led on. */
  async takePlace(frameId: string): Promise<string | undefined> {
    const frame = this.#view.frames.get(frameId)
    if (frame?.source === undefined || this.#asked.has(frameId)) return undefined
    this.#asked.add(frameId)
    if (frame.kind?.startsWith('history')) return undefined
    const message = { ...frame.document, name: 'frameBegins', value: frame.source }
    const place = await this.#view.ask(pageViewQuestions.pageAsk, message)
    if (typeof place !== 'string' || place === frame.source || !isLoadable(place)) return undefined
    frame.place = place
    return place
  }

  /** Nobody asks for what the page itself or a service worker gives. */
  async #goOn(frameId: string): Promise<void> {
    const { frames, worlds } = this.#view
    const place = await this.takePlace(frameId)
    const frame = frames.get(frameId)
    // What the page has sent there meanwhile stays.
    const isElsewhere = frame?.aim !== undefined && frame.aim !== frame.source
    if (place === undefined || isElsewhere) return
    await worlds.evaluate(`location.replace(${JSON.stringify(place)})`, frameId)
  }
}
