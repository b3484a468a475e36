/**
 * Addresses from the command line and from later starts. The window takes one whenever it can open one: it holds no
 * more than a single address back itself.
 */
export class IncomingUrls {
  readonly #waiting: string[]
  #send: ((url: string) => void) | undefined
  /** The browser was started once more, with addresses or without: the person looks for its window. */
  onStartedAgain = (): void => {}

  constructor(urls: readonly string[]) {
    this.#waiting = [...urls]
  }

  add(urls: readonly string[]): void {
    this.onStartedAgain()
    if (this.#send) urls.forEach(this.#send)
    else this.#waiting.push(...urls)
  }

  /** The next one that waits. From the first call on, new ones are sent. */
  take(send: (url: string) => void): string | undefined {
    this.#send = send
    return this.#waiting.shift()
  }
}
