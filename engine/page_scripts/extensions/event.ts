// biome-ignore lint/suspicious/noExplicitAny: extensions give listeners of every kind.
export type Listener = (...values: any[]) => unknown

export interface ChromeEvent {
  addListener(listener: Listener, ...options: unknown[]): void
  removeListener(listener: Listener): void
  hasListener(listener: Listener): boolean
  hasListeners(): boolean
}

/** An event of ours, in the form that extensions know. */
export class OwnEvent implements ChromeEvent {
  readonly #listeners = new Set<Listener>()
  readonly #onFirst: () => void

  constructor(onFirst: () => void = () => {}) {
    this.#onFirst = onFirst
  }

  readonly addListener = (listener: Listener): void => {
    if (this.#listeners.size === 0) this.#onFirst()
    this.#listeners.add(listener)
  }

  readonly removeListener = (listener: Listener): void => void this.#listeners.delete(listener)
  readonly hasListener = (listener: Listener): boolean => this.#listeners.has(listener)
  readonly hasListeners = (): boolean => this.#listeners.size > 0

  /** What one listener does wrong keeps none of the others from hearing. */
  tell(...values: readonly unknown[]): readonly unknown[] {
    return [...this.#listeners].map((listener) => {
      try {
        return listener(...values)
      } catch (error) {
        reportError(error)
        return undefined
      }
    })
  }
}
