import * as calls from '../../../protocol/agent_questions.ts'
import type { Core } from '../../runtime/core.ts'

type Question = Omit<calls.AgentQuestion, 'id'>

interface Open {
  readonly question: calls.AgentQuestion
  readonly answer: (isAllowed: boolean) => void
}

/** What runs want to know of the person. */
export class AgentQuestions {
  readonly #open = new Map<string, Open>()
  readonly #listeners = new Set<(open: calls.AgentQuestion[]) => void>()

  constructor({ answer, answerStream }: Pick<Core, 'answer' | 'answerStream'>) {
    answerStream(calls.followAgentQuestions, (_, { item }) => {
      this.#listeners.add(item)
      item(this.#all())
      return () => this.#listeners.delete(item)
    })
    answer(calls.answerAgentQuestion, ({ id, isAllowed }) => this.#open.get(id)?.answer(isAllowed))
  }

  /** However long it takes. Fails when the run ends. */
  async ask(question: Question, signal: AbortSignal): Promise<boolean> {
    signal.throwIfAborted()
    const { promise, resolve, reject } = Promise.withResolvers<boolean>()
    const cancel = () => reject(new Error('cancelled'))
    signal.addEventListener('abort', cancel)
    try {
      return await this.#show(question, promise, resolve)
    } finally {
      signal.removeEventListener('abort', cancel)
    }
  }

  /** For those that something else than a yes or no ends. */
  askUntil<T>(question: Question, end: Promise<T>): Promise<T> {
    return this.#show(question, end, () => {})
  }

  async #show<T>(question: Question, end: Promise<T>, answer: (isAllowed: boolean) => void): Promise<T> {
    const id = crypto.randomUUID()
    this.#open.set(id, { question: { ...question, id }, answer })
    this.#tell()
    try {
      return await end
    } finally {
      this.#open.delete(id)
      this.#tell()
    }
  }

  #all(): calls.AgentQuestion[] {
    return [...this.#open.values()].map(({ question }) => question)
  }

  #tell(): void {
    for (const hear of this.#listeners) hear(this.#all())
  }
}
