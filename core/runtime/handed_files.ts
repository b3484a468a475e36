/** Files that wait for a call which says what to do with them. Calls that never come must not fill the memory. */
export class HandedFiles {
  readonly #files = new Map<string, Uint8Array>()

  put(name: string, file: Uint8Array): void {
    this.#files.set(name, file)
    const [oldest] = this.#files.keys()
    if (this.#files.size > keptCount && oldest !== undefined) this.#files.delete(oldest)
  }

  take(name: string): Uint8Array | undefined {
    const file = this.#files.get(name)
    this.#files.delete(name)
    return file
  }
}

const keptCount = 8
