/**
 * Addresses from the command line and from later starts. The window takes one whenever it can open one: it holds no
 * more than a single address back itself.
 */
export class IncomingUrls {
  readonly #waiting: string[]
  #send: ((url: string) => void) | undefined
  #isClosed = false
  /** The browser was started once more, with addresses or without: the person looks for its window. */
  onStartedAgain = (): void => {}

  constructor(urls: readonly string[]) {
    this.#waiting = [...urls]
  }

  /** Answers false when nobody will open them any more. */
  add(urls: readonly string[]): boolean {
    if (this.#isClosed) return false
    this.onStartedAgain()
    if (this.#send) urls.forEach(this.#send)
    else this.#waiting.push(...urls)
    return true
  }

  close(): void {
    this.#isClosed = true
  }

  /** The next one that waits. From the first call on, new ones are sent. */
  take(send: (url: string) => void): string | undefined {
    this.#send = send
    return this.#waiting.shift()
  }
}
