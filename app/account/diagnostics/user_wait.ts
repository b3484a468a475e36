/** How long a person has been waiting. It stands still while they are elsewhere. */
export class UserWait {
  readonly #onTooLong: (waitedMs: number) => void
  #leftMs: number | undefined
  #waitedMs = 0
  #startedAtMs: number | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(onTooLong: (waitedMs: number) => void) {
    this.#onTooLong = onTooLong
  }

  begin(budgetMs: number, isForeground: boolean): void {
    this.end()
    this.#leftMs = budgetMs
    if (isForeground) this.resume()
  }

  resume(): void {
    if (this.#leftMs === undefined || this.#startedAtMs !== undefined) return
    this.#startedAtMs = performance.now()
    this.#timer = setTimeout(() => {
      this.pause()
      this.#leftMs = undefined
      this.#onTooLong(this.#waitedMs)
    }, this.#leftMs)
  }

  pause(): void {
    clearTimeout(this.#timer)
    if (this.#startedAtMs === undefined || this.#leftMs === undefined) return
    const waitedMs = performance.now() - this.#startedAtMs
    this.#startedAtMs = undefined
    this.#waitedMs += waitedMs
    this.#leftMs = Math.max(0, this.#leftMs - waitedMs)
  }

  end(): void {
    clearTimeout(this.#timer)
    this.#leftMs = undefined
    this.#startedAtMs = undefined
    this.#waitedMs = 0
  }
}
