const mostKept = 200

/**
 * What page scripts have read of the extension's storage: most read the same in every page, and would wake its worker
 * each time. Whoever writes says so before it goes on.
 */
export class StorageAnswers {
  readonly #answers = new Map<string, Map<string, Promise<unknown>>>()

  read(id: string, key: string, ask: () => Promise<unknown>): Promise<unknown> {
    const known = this.#answers.get(id) ?? new Map<string, Promise<unknown>>()
    this.#answers.set(id, known)
    const answer = known.get(key) ?? ask()
    if (known.size >= mostKept) known.clear()
    known.set(key, answer)
    answer.catch(() => known.delete(key))
    return answer
  }

  /** What is still being read may be older than what has just been written. */
  forget(id: string): void {
    this.#answers.delete(id)
  }
}
