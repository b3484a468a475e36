import { pageViewQuestions } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

/** How long a page may take to say whether it wants to be kept. One that hangs keeps nobody. */
const answerLimitMs = 1000

/** "Leave this page?" The engine never asks by itself in page views, so our script tells of each departure. */
export class ViewDepartures {
  readonly #view: LiveView
  /** By frame: whether it is held, as soon as its page has said so. */
  readonly #asked = new Map<string, PromiseWithResolvers<boolean>>()

  constructor(view: LiveView) {
    this.#view = view
  }

  begin(frameId: string): void {
    const answer = Promise.withResolvers<boolean>()
    this.#asked.set(frameId, answer)
    setTimeout(() => answer.resolve(false), answerLimitMs)
  }

  decide(frameId: string, isHeld: boolean): void {
    this.#asked.get(frameId)?.resolve(isHeld)
  }

  /** To be asked before the first request of a navigation goes out: all inside the frame goes with it. */
  async mayLeave(frameId: string): Promise<boolean> {
    const left = [...this.#asked].filter(([asked]) => frameId === this.#view.targetId || asked === frameId)
    const held = await Promise.all(left.map(([, { promise }]) => promise))
    for (const [asked, answer] of left) if (this.#asked.get(asked) === answer) this.#asked.delete(asked)
    if (!held.includes(true)) return true
    const answer = await this.#view
      .ask(pageViewQuestions.onJsBeforeUnload, this.#view.address)
      .catch(() => undefined)
    return answer?.action === 'CONFIRM'
  }
}
