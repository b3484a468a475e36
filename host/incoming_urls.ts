import type { Page } from 'puppeteer-core'
import type { HandOverAnswer } from './single_instance.ts'
import { inTime } from './time_limit.ts'

/**
 * Addresses from the command line and from later starts. The window takes one whenever it can open one: it holds no
 * more than a single address back itself.
 */
export class IncomingUrls {
  readonly #waiting: string[]
  #send: ((url: string) => void) | undefined
  #isClosed = false
  /** Brings the window to the front. Answers whether it still does anything. */
  showWindow = async (): Promise<boolean> => true

  constructor(urls: readonly string[]) {
    this.#waiting = [...urls]
  }

  /** The browser was started once more, with addresses or without: the person looks for its window. */
  async add(urls: readonly string[]): Promise<HandOverAnswer> {
    const isAnswering = this.#isClosed || (await this.showWindow())
    if (this.#isClosed) return 'ending'
    if (!isAnswering) return 'silent'
    if (this.#send) urls.forEach(this.#send)
    else this.#waiting.push(...urls)
    return 'taken'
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

const answersWithinMs = 2500

/** Answers whether both the engine and the window's own process are still at work. */
export async function bringToFront(window: Page): Promise<boolean> {
  const answer = Promise.allSettled([window.bringToFront(), window.evaluate('0')])
  return (await inTime(answersWithinMs, answer)) !== undefined
}
