import type { NavigationAction } from '../../../../protocol/web_view/web_view.ts'
import { SerialTaskChain } from '../../../core_bridge/runtime/serial_task_chain.ts'

/** How soon after an answer the next question is one too many. */
const tooSoonMs = 3000

/** A page that asks one thing after the other would lock the window, so the person can put an end to it. */
export class PagePatience {
  #isEnded = false
  #answeredAtMs = Number.NEGATIVE_INFINITY
  readonly #questions = new SerialTaskChain()

  get isEnded(): boolean {
    return this.#isEnded
  }

  get isTried(): boolean {
    return performance.now() - this.#answeredAtMs < tooSoonMs
  }

  /** Frames can ask all at once: then each question waits for the answer to the one before. */
  askInTurn<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    return this.#questions.add(ask)
  }

  noteAnswer(): void {
    this.#answeredAtMs = performance.now()
  }

  end(): void {
    this.#isEnded = true
  }

  /** The person has gone on by themselves. What a page loads without them changes nothing. */
  onNavigation({ isForMainFrame, sourceFrame, hasGesture }: NavigationAction): void {
    if (isForMainFrame && (!sourceFrame || hasGesture)) this.#isEnded = false
  }
}
