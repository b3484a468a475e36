import type { Pinch, PinchedSight } from '../../protocol/page_reports.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { showSight } from './show_sight.ts'

/** Gestures that change how large a page is seen. By itself, the engine would change our whole window. */
export class ViewSizeGestures {
  readonly #view: LiveView
  /** What two fingers have done since the page was last changed: they are faster than it. */
  #waiting: Pinch | undefined
  #isUnderWay = false

  constructor(view: LiveView) {
    this.#view = view
  }

  /** The wheel means the size from now on, over whichever frame it turns. */
  takeWheel(): void {
    this.#view.tellFrames('takeZoomWheel')
  }

  pinch(pinch: Pinch): void {
    this.#waiting = { ...pinch, factor: (this.#waiting?.factor ?? 1) * pinch.factor }
    if (!this.#isUnderWay) this.#followFingers().catch(ignoreIfGone)
  }

  async #followFingers(): Promise<void> {
    this.#isUnderWay = true
    try {
      for (;;) {
        const pinch = this.#waiting
        if (!pinch) return
        this.#waiting = undefined
        // A page that goes meanwhile has no sight any more.
        const sight = (await this.#view.worlds.ask('pinch', pinch).catch(() => null)) as PinchedSight | null
        if (!sight) continue
        const { scale, ...rect } = sight
        await showSight(this.#view, rect, scale)
      }
    } finally {
      this.#isUnderWay = false
    }
  }
}
