import type { Channels } from '../../host/channels.ts'
import { type ExtensionCaller, extensionRuntime } from '../../protocol/extension_runtime.ts'
import type { ValueOf } from '../../protocol/wire/wire.ts'

interface Question {
  readonly asked: ValueOf<typeof extensionRuntime.onAsked.takes>
  readonly answer: PromiseWithResolvers<unknown>
}

const isReading = /\.(get|query|search|isEnabled|tabOfView|viewOfTab)/

/** What the window answers for extensions: it has the person's tabs. */
export class WindowQuestions {
  readonly #channels: Channels
  readonly #waiting = new Map<number, Question>()
  #last = 0

  constructor(channels: Channels) {
    this.#channels = channels
    channels.serve(extensionRuntime.answer, ({ question, value, error }) => {
      const waiting = this.#waiting.get(question)
      this.#waiting.delete(question)
      if (error === undefined) waiting?.answer.resolve(value)
      else waiting?.answer.reject(new Error(error))
    })
    channels.serve(extensionRuntime.answersNow, () => this.#repeat())
  }

  ask(operation: string, values: readonly unknown[], caller: ExtensionCaller): Promise<unknown> {
    const question = ++this.#last
    const answer = Promise.withResolvers<unknown>()
    const asked = { question, operation, values, caller }
    this.#waiting.set(question, { asked, answer })
    this.#channels.call(extensionRuntime.onAsked, asked)
    return answer.promise
  }

  /** The document that was asked has gone. What it was to do may have been done. */
  #repeat(): void {
    for (const [question, { asked, answer }] of this.#waiting)
      if (isReading.test(asked.operation)) this.#channels.call(extensionRuntime.onAsked, asked)
      else {
        this.#waiting.delete(question)
        answer.reject(new Error("The browser's window has been loaded anew"))
      }
  }
}
