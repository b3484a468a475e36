import type { PanelNews } from '../../protocol/extension_link.ts'
import { ExtensionDocument, type ToldByDocument } from './extension_document.ts'

/**
 * A page of an extension that a web page shows in a frame. It has all that the extension may do, and speaks with the
 * browser by requests to its own host, which go no further than here: nothing of that is in reach of the web page.
 */
export class PanelExtension extends ExtensionDocument {
  readonly #questions = new Map<number, PromiseWithResolvers<unknown>>()
  readonly #heard = new Set<string>()
  #news: PanelNews[] = []
  #tell: (() => void) | undefined
  #lastQuestion = 0

  override end(): void {
    super.end()
    for (const { reject } of this.#questions.values()) reject(new Error('The page has gone'))
    this.#tell?.()
  }

  ask(name: string, value: unknown): Promise<unknown> {
    const answer = Promise.withResolvers<unknown>()
    const question = ++this.#lastQuestion
    this.#questions.set(question, answer)
    this.#news.push({ question, name, value })
    this.#tell?.()
    return answer.promise
  }

  tell(event: string, values: readonly unknown[]): void {
    if (this.#heard.has(event)) this.ask('event', { event, values }).catch(() => {})
  }

  async receive(name: string, value: unknown): Promise<unknown> {
    if (name === 'news') return this.#nextNews()
    if (name === 'answer') {
      const { question, answer, error } = value as { question: number; answer: unknown; error?: string }
      const asked = this.#questions.get(question)
      this.#questions.delete(question)
      if (error === undefined) asked?.resolve(answer)
      else asked?.reject(new Error(error))
      return undefined
    }
    if (name !== 'operation') return this.run(name, value as ToldByDocument)
    const { call, values } = value as ToldByDocument
    if (call === 'listen') return void this.#heard.add(String(values[0]))
    const { url = '', tab } = await this.describe()
    if (call === 'tabs.getCurrent') return tab
    return this.runtime.answer({ id: this.extension.id, url }, { ask: call, values })
  }

  async #nextNews(): Promise<readonly PanelNews[]> {
    if (this.#news.length === 0 && !this.hasEnded)
      await new Promise<void>((resolve) => {
        this.#tell = resolve
      })
    const news = this.#news
    this.#news = []
    return news
  }
}
