import { answerWindowTool, serveWindowTools, WindowToolNews } from '../../../protocol/window_tools.ts'
import type { Core } from '../../runtime/core.ts'

interface Waiting {
  readonly resolve: (output: unknown) => void
  readonly reject: (error: Error) => void
}

/** So long a window may take to load. */
const patienceMs = 20_000

/** What tools can have done in the window. */
export class WindowTools {
  readonly #waiting = new Map<string, Waiting>()
  #window = Promise.withResolvers<(news: WindowToolNews) => void>()

  constructor({ answer, answerStream }: Pick<Core, 'answer' | 'answerStream'>) {
    answerStream(serveWindowTools, (_, { item }) => {
      this.#window.resolve(item)
      return () => {
        this.#window = Promise.withResolvers()
        for (const { reject } of this.#waiting.values()) reject(new Error('the window has loaded anew'))
      }
    })
    answer(answerWindowTool, ({ callId, output, error }) => {
      const waiting = this.#waiting.get(callId)
      if (error !== undefined) waiting?.reject(new Error(error))
      else waiting?.resolve(output === undefined ? undefined : JSON.parse(output))
    })
  }

  /** The window checks nothing of the input: whoever asks has done so. */
  async ask<T>(name: string, input: object, signal: AbortSignal): Promise<T> {
    const tell = await this.#openWindow(signal)
    const callId = crypto.randomUUID()
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    const cancel = () => {
      tell(WindowToolNews.of.cancelled({ callId }))
      reject(new Error('cancelled'))
    }
    this.#waiting.set(callId, { resolve, reject })
    signal.addEventListener('abort', cancel)
    try {
      tell(WindowToolNews.of.wanted({ callId, name, input: JSON.stringify(input) }))
      return (await promise) as T
    } finally {
      signal.removeEventListener('abort', cancel)
      this.#waiting.delete(callId)
    }
  }

  async #openWindow(signal: AbortSignal): Promise<(news: WindowToolNews) => void> {
    const limit = AbortSignal.any([signal, AbortSignal.timeout(patienceMs)])
    const closed = Promise.withResolvers<never>()
    const giveUp = () => closed.reject(new Error('there is no window'))
    limit.addEventListener('abort', giveUp)
    try {
      limit.throwIfAborted()
      return await Promise.race([this.#window.promise, closed.promise])
    } finally {
      limit.removeEventListener('abort', giveUp)
    }
  }
}
