const checkIntervalMs = 5000
/** How many checks in a row a page may miss. Counted, not measured: a computer that has slept is no hung page. */
const missesAllowed = 2

interface WatchedPage {
  /** Resolves as soon as the page's own thread gets to it. */
  ping(): Promise<unknown>
  /** Waits for somebody, as while it is being loaded or shows a dialog. */
  isExcused(): boolean
  tell(isResponding: boolean): void
}

/** Notices a page that hangs. The engine's own watch stands still while the developer protocol is in use. */
export class HangWatch {
  readonly #page: WatchedPage
  #timer: ReturnType<typeof setInterval> | undefined
  #isWaiting = false
  #misses = 0

  constructor(page: WatchedPage) {
    this.#page = page
  }

  /** Nobody minds a hidden page that hangs. */
  follow(isShown: boolean): void {
    clearInterval(this.#timer)
    this.#timer = isShown ? setInterval(() => this.#check(), checkIntervalMs) : undefined
    if (!isShown) this.#misses = 0
  }

  #check(): void {
    if (this.#page.isExcused()) {
      this.#misses = 0
      return
    }
    if (!this.#isWaiting) return void this.#ping()
    if (this.#misses++ === missesAllowed) this.#page.tell(false)
  }

  async #ping(): Promise<void> {
    this.#isWaiting = true
    await this.#page.ping().catch(() => {})
    this.#isWaiting = false
    if (this.#misses > missesAllowed) this.#page.tell(true)
    this.#misses = 0
  }
}
