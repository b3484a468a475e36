import type { Channels } from '../../host/channels.ts'
import { type ExtensionCaller, extensionRuntime } from '../../protocol/extension_runtime.ts'

/** What the window answers for extensions: it has the person's tabs. */
export class WindowQuestions {
  readonly #channels: Channels
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>()
  #last = 0

  constructor(channels: Channels) {
    this.#channels = channels
    channels.serve(extensionRuntime.answer, ({ question, value, error }) => {
      const waiting = this.#waiting.get(question)
      this.#waiting.delete(question)
      if (error === undefined) waiting?.resolve(value)
      else waiting?.reject(new Error(error))
    })
  }

  ask(operation: string, values: readonly unknown[], caller: ExtensionCaller): Promise<unknown> {
    const question = ++this.#last
    const waiting = Promise.withResolvers<unknown>()
    this.#waiting.set(question, waiting)
    this.#channels.call(extensionRuntime.onAsked, { question, operation, values, caller })
    return waiting.promise
  }
}
