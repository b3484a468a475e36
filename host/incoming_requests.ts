import type { Page } from 'puppeteer-core'
import { InAppViews } from './in_app_views.ts'
import type { Options } from './options.ts'
import type { TakeHandedOver } from './single_instance.ts'
import { inTime } from './time_limit.ts'

/**
 * What the command line and later starts want to see. The window takes an address whenever it can open one: it holds
 * no more than a single one back itself.
 */
export class IncomingRequests {
  readonly views = new InAppViews()
  readonly #waiting: string[]
  #send: ((url: string) => void) | undefined
  #isClosed = false
  /** Brings the window to the front. Answers whether it still does anything. */
  showWindow = async (): Promise<boolean> => true

  constructor({ urls, inAppView, tellOfInAppView = () => {} }: Options) {
    this.#waiting = [...urls]
    if (inAppView) this.views.ask(inAppView, tellOfInAppView)
  }

  /** The browser was started once more, for something or for nothing: the person looks for its window. */
  readonly add: TakeHandedOver = async ({ urls, inAppView }, tell) => {
    const isAnswering = this.#isClosed || (await this.showWindow())
    if (this.#isClosed) return 'ending'
    if (!isAnswering) return 'silent'
    if (inAppView) this.views.ask(inAppView, tell)
    if (this.#send) urls.forEach(this.#send)
    else this.#waiting.push(...urls)
    return 'taken'
  }

  get first(): string | undefined {
    return this.#waiting[0]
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
