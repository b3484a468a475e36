import type { Destination, PageReports } from '../../protocol/page_reports.ts'
import { pageViewQuestions } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

/** How long a page may take to say whether it wants to be kept. One that hangs keeps nobody. */
const answerLimitMs = 1000
/** A navigation that has not begun by then never will, and the next one asks anew. */
const agreementMs = 10_000

type Wish = PageReports['held']

interface Asked extends PromiseWithResolvers<Wish> {
  readonly limit: ReturnType<typeof setTimeout>
}

/** "Leave this page?" The engine never asks by itself in page views, so our script tells of each departure. */
export class ViewDepartures {
  readonly #view: LiveView
  /** By frame: what its page wants, as soon as it has said so. */
  readonly #asked = new Map<string, Asked>()
  /** The person has agreed already, to the departure that comes next or is under way. */
  #agreement: 'toNext' | 'toCurrent' | undefined
  /** When the last request for another page could go out. The person may still be thinking about it. */
  decidedAtMs = 0

  constructor(view: LiveView) {
    this.#view = view
    view.session.on('Page.frameNavigated', ({ frame }) => {
      // A page that a service worker has given came without a request.
      if (frame.id !== view.targetId) return
      this.#asked.clear()
      this.#agreement = undefined
    })
  }

  begin(frameId: string): void {
    const answer = Promise.withResolvers<Wish>()
    const limit = setTimeout(() => answer.resolve('free'), answerLimitMs)
    this.#asked.set(frameId, { ...answer, limit })
    if (frameId === this.#view.targetId)
      this.#agreement = this.#agreement === 'toNext' ? 'toCurrent' : undefined
  }

  decide(frameId: string, wish: Wish): void {
    const asked = this.#asked.get(frameId)
    clearTimeout(asked?.limit)
    // The person may take their time.
    if (wish !== 'asking') asked?.resolve(wish)
  }

  /** To be asked before the first request of a navigation goes out: all inside the frame goes with it. */
  async mayLeave(frameId: string): Promise<boolean> {
    if (frameId !== this.#view.targetId) return this.#isAgreed(frameId)
    this.decidedAtMs = Number.POSITIVE_INFINITY
    return this.#isAgreed(frameId).finally(() => {
      this.decidedAtMs = performance.now()
    })
  }

  async #isAgreed(frameId: string): Promise<boolean> {
    const left = [...this.#asked].filter(([asked]) => frameId === this.#view.targetId || asked === frameId)
    const wishes = await Promise.all(left.map(([, { promise }]) => promise))
    for (const [asked, answer] of left) if (this.#asked.get(asked) === answer) this.#asked.delete(asked)
    if (wishes.includes('refused')) return false
    if (!wishes.includes('held') || this.#agreement === 'toCurrent') return true
    return this.#askPerson()
  }

  /**
   * For what the browser is about to begin. Where a service worker gives the next page, there is no request that could
   * wait for the answer.
   */
  async askAhead(destination: Destination): Promise<boolean> {
    // What was agreed to may have failed before the page heard of it.
    if (this.#agreement === 'toNext') return true
    if (!(await this.wouldHold(destination))) return true
    const isAgreed = await this.#askPerson()
    if (isAgreed) this.#noteAgreement()
    return isAgreed
  }

  #noteAgreement(): void {
    this.#agreement = 'toNext'
    setTimeout(() => {
      if (this.#agreement === 'toNext') this.#agreement = undefined
    }, agreementMs)
  }

  /** Whether the page wants the person to agree. Without a destination its tab is to close. */
  async wouldHold(destination: Destination = { isStep: false }): Promise<boolean> {
    if (!this.#view.frames.mayHoldChanges) return false
    const late = new Promise<boolean>((resolve) => setTimeout(resolve, answerLimitMs, false))
    return Promise.race([this.#askFrames(destination), late])
  }

  async #askFrames(destination: Destination): Promise<boolean> {
    const { frames, worlds } = this.#view
    const ask = (name: string, value: unknown, frameId?: string) =>
      worlds.ask(name, value, frameId).catch(() => false)
    if (await ask('isWithinPage', destination)) return false
    const answers = await Promise.all(frames.ids().map((frameId) => ask('wouldHold', null, frameId)))
    return answers.includes(true)
  }

  async #askPerson(): Promise<boolean> {
    const answer = await this.#view
      .ask(pageViewQuestions.onJsBeforeUnload, this.#view.address)
      .catch(() => undefined)
    return answer?.action === 'CONFIRM'
  }
}
