import type { CDPSession } from 'puppeteer-core'
import type { LiveView } from './live_view.ts'

/**
 * Styles that pages neither see nor lose, whatever their policy says. They come some milliseconds after the document:
 * what must be there in its first frame, a script brings until then.
 */
export class PageStyles {
  readonly #enabled = new WeakMap<CDPSession, Promise<unknown>>()
  readonly #view: LiveView

  constructor(view: LiveView) {
    this.#view = view
  }

  /** Answers what takes it away again. */
  async add(frameId: string, text: string): Promise<() => Promise<void>> {
    const session = this.#view.frames.get(frameId)?.session ?? this.#view.session
    const enabling =
      this.#enabled.get(session) ?? session.send('DOM.enable').then(() => session.send('CSS.enable'))
    this.#enabled.set(session, enabling)
    await enabling
    const { styleSheetId } = await session.send('CSS.createStyleSheet', { frameId, force: true })
    await session.send('CSS.setStyleSheetText', { styleSheetId, text })
    return async () => {
      await session.send('CSS.setStyleSheetText', { styleSheetId, text: '' })
    }
  }
}
