import type { PageReports } from '../../protocol/page_reports.ts'
import { pageViewQuestions } from '../../protocol/page_views.ts'
import type { LiveView } from './live_view.ts'

/** How long a page may take to say whether it wants to be kept. One that hangs keeps nobody. */
const answerLimitMs = 1000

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
  async askAhead(): Promise<boolean> {
    // What was agreed to may have failed before the page heard of it.
    if (this.#agreement === 'toNext') return true
    if (!this.#view.frames.isTouched || !(await this.#wouldHold())) return true
    const isAgreed = await this.#askPerson()
    this.#agreement = isAgreed ? 'toNext' : undefined
    return isAgreed
  }

  async #wouldHold(): Promise<boolean> {
    const { frames, worlds } = this.#view
    const answers = frames.ids().map((frameId) => worlds.ask('wouldHold', null, frameId).catch(() => false))
    const late = new Promise<boolean[]>((resolve) => setTimeout(resolve, answerLimitMs, []))
    return (await Promise.race([Promise.all(answers), late])).includes(true)
  }

  async #askPerson(): Promise<boolean> {
    const answer = await this.#view
      .ask(pageViewQuestions.onJsBeforeUnload, this.#view.address)
      .catch(() => undefined)
    return answer?.action === 'CONFIRM'
  }
}
