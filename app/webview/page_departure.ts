import type { Destination } from '../../protocol/page_reports.ts'
import { pageViewCommands } from '../../protocol/page_views.ts'
import type { WebHistoryItem } from '../../protocol/web_view/web_view.ts'
import type { PageEvents } from './page_events.ts'
import type { VexlanWebViewController } from './page_view.ts'

/**
 * What comes before a page is left for another one, or loaded anew: it may ask the person, and one that hangs holds
 * nobody up. Each way answers whether the page may go.
 */
export class PageDeparture {
  readonly #view: VexlanWebViewController
  readonly #events: PageEvents
  #questions = 0

  constructor(view: VexlanWebViewController, events: PageEvents) {
    this.#view = view
    this.#events = events
  }

  async toAddress(url: string | undefined): Promise<boolean> {
    const { isAsking } = this.#events.dialogs
    this.#events.tellLeaving()
    // Where nobody decides about the page, which waits for it too.
    if (!this.#view.getSettings().useShouldOverrideUrlLoading) await this.#view.protection.ready
    await this.#hurry({ isGoing: !isWithin(this.#view.getUrl(), url), wasAsking: isAsking })
    return this.#mayLeave({ url, isStep: false })
  }

  async toSameAddress(): Promise<boolean> {
    this.#events.tellLeaving()
    await this.#events.hangWatch.hurry({ isGoing: true })
    return this.#mayLeave({ isStep: false })
  }

  async toEntry(entry: WebHistoryItem | undefined): Promise<boolean> {
    const { dialogs, entryIdsInPage } = this.#events
    const { isAsking } = dialogs
    this.#events.tellLeaving()
    await this.#hurry({ isGoing: !entryIdsInPage.some((id) => id === entry?.entryId), wasAsking: isAsking })
    return this.#mayLeave({ url: entry?.url, isStep: true })
  }

  /** Whether the page would ask the person before it is left. One that is being left already has. */
  async holdsChanges(): Promise<boolean> {
    if (this.#events.loads.isNavigating) return false
    // Nothing else in it runs until it is answered.
    if (this.#events.dialogs.isAsking) this.#events.tellLeaving()
    const answer = this.#view.callEngine(pageViewCommands.holdsChanges, {}, false)
    void this.#noteQuestion(answer)
    return answer
  }

  /** Some pages close themselves when they are left, and take the question for that. */
  get isAsked(): boolean {
    return this.#questions > 0
  }

  /** The engine tells of it after the answer, but before that to another question. */
  async #noteQuestion(answer: Promise<unknown>): Promise<void> {
    this.#questions++
    await Promise.allSettled([answer])
    await Promise.allSettled([this.#view.evaluateJavascript('0')])
    this.#questions--
  }

  /** The next page would wait for ever behind one that does nothing but ask, and that one could not even be ended. */
  async #hurry({ isGoing, wasAsking }: { isGoing: boolean; wasAsking: boolean }): Promise<void> {
    const { hangWatch } = this.#events
    void hangWatch.hurry({ isGoing })
    if (wasAsking) await hangWatch.untilAnswered()
  }

  /** Of any other page, the engine asks when it is about to leave. */
  async #mayLeave(destination: Destination): Promise<boolean> {
    return (
      !this.#events.hasServiceWorker || this.#view.callEngine(pageViewCommands.askToLeave, destination, false)
    )
  }
}

/** Whoever goes to another place in the page doesn't leave it. */
function isWithin(page = '', url = ''): boolean {
  const [address, fragment] = url.split('#')
  return fragment !== undefined && address === page.split('#')[0]
}
