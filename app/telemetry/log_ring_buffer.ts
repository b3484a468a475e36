/** The newest records of a journal. Readers are told once for a burst, after whatever is under way. */
export class LogRingBuffer<R> {
  readonly capacity: number
  readonly #listeners = new Set<() => void>()
  #records: readonly R[] = []
  #isNoticeDue = false

  constructor(capacity: number) {
    this.capacity = capacity
  }

  /** Oldest first. A new list with every change, so that screens can compare. */
  get records(): readonly R[] {
    return this.#records
  }

  add(record: R): void {
    this.#records = [...this.#records, record].slice(-this.capacity)
    if (this.#isNoticeDue) return
    this.#isNoticeDue = true
    queueMicrotask(() => {
      this.#isNoticeDue = false
      for (const listener of [...this.#listeners]) listener()
    })
  }

  /** The answer ends it. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }
}
