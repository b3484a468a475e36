const checkIntervalMs = 5000
/** How many checks in a row a page may miss. Counted, not measured: a computer that has slept is no hung page. */
const missesAllowed = 2
/** For a page that somebody wants to leave: until its script is ended, and until the person is told. */
const scriptPatienceMs = 1000
const patienceMs = 2000

interface WatchedPage {
  /** Resolves as soon as the page's own thread gets to it. */
  ping(): Promise<unknown>
  /** Not while another one is on its way. */
  isThere(): boolean
  /** Waits for the person's answer. */
  isAsking(): boolean
  /** What lets it not answer, unless that may be the work of another page. */
  endScript(): void
  tell(isResponding: boolean): void
}

/** Notices a page that hangs. The engine's own watch stands still while the developer protocol is in use. */
export class HangWatch {
  readonly #page: WatchedPage
  #timer: ReturnType<typeof setInterval> | undefined
  /** Under way until the page answers. */
  #check: Promise<void> | undefined
  #misses = 0
  #isHanging = false

  constructor(page: WatchedPage) {
    this.#page = page
  }

  /** Whether a page is there that has yet to show that it answers. */
  get mayHang(): boolean {
    return this.#check !== undefined || this.#page.isThere()
  }

  /** Nobody minds a hidden page that hangs. */
  follow(isShown: boolean): void {
    clearInterval(this.#timer)
    this.#timer = isShown ? setInterval(() => this.#look(), checkIntervalMs) : undefined
    if (!isShown) this.#misses = 0
  }

  /**
   * To be called before a page is left or loaded anew: one that hangs can't even say whether it may, and the person
   * should not wait long to learn why nothing happens. With `isGoing`, what the page computes is wanted no more. Resolves
   * when the page has answered or is taken to hang.
   */
  async hurry({ isGoing }: { readonly isGoing: boolean }): Promise<void> {
    if (!this.#page.isThere()) return
    const answered = this.#ask()
    const isStuckAfter = async (ms: number) => {
      const late = Symbol()
      const timeout = new Promise((resolve) => setTimeout(resolve, ms, late))
      return (await Promise.race([answered, timeout])) === late && !this.#page.isAsking()
    }
    if (isGoing) void isStuckAfter(scriptPatienceMs).then((isStuck) => isStuck && this.#page.endScript())
    if (await isStuckAfter(patienceMs)) this.#tellHanging()
  }

  untilAnswered(): Promise<void> {
    return this.#ask()
  }

  #look(): void {
    if (!this.#page.isThere() || this.#page.isAsking()) this.#misses = 0
    else if (!this.#check) void this.#ask()
    else if (this.#misses++ === missesAllowed) this.#tellHanging()
  }

  #ask(): Promise<void> {
    this.#check ??= this.#page
      .ping()
      .catch(() => {})
      .then(() => {
        this.#check = undefined
        this.#misses = 0
        if (this.#isHanging) this.#page.tell(true)
        this.#isHanging = false
      })
    return this.#check
  }

  #tellHanging(): void {
    if (!this.#isHanging) this.#page.tell(false)
    this.#isHanging = true
  }
}
