import type { Channels } from '../../host/channels.ts'
import { type PageQuestion, pageViewQuestions } from '../../protocol/page_views.ts'

interface Waiting {
  readonly viewId: number
  readonly resolve: (answer: unknown) => void
  readonly reject: (error: Error) => void
}

/** What the engine asks the window. Without an answer, or without the view, the asker takes the safe course. */
export class Questions {
  readonly #channels: Channels
  readonly #waiting = new Map<number, Waiting>()
  #lastNumber = 0

  constructor(channels: Channels) {
    this.#channels = channels
    for (const { answered } of Object.values(pageViewQuestions) as PageQuestion[]) {
      channels.serve(answered, ({ question, answer, error }) => {
        const waiting = this.#waiting.get(question)
        this.#waiting.delete(question)
        if (error === undefined) waiting?.resolve(answer)
        else waiting?.reject(new Error(error))
      })
    }
  }

  ask<T, G>(question: PageQuestion<T, G>, viewId: number, value: T): Promise<G | undefined> {
    const number = ++this.#lastNumber
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    this.#waiting.set(number, { viewId, resolve, reject })
    this.#channels.call(question.asked, { viewId, question: number, value })
    return promise as Promise<G | undefined>
  }

  /** Nobody will answer for a view that has gone. */
  dropView(viewId: number): void {
    for (const [number, waiting] of this.#waiting) {
      if (waiting.viewId !== viewId) continue
      this.#waiting.delete(number)
      waiting.resolve(undefined)
    }
  }
}
