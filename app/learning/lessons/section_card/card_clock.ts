import type { ActivityEvent } from '../../../../protocol/learning/blocks.ts'
import type { CardSession } from '../../../../protocol/learning/service.ts'

type Stored = Pick<CardSession, 'activeMs' | 'backgroundMs' | 'telemetry'>

/**
 * How long somebody has had a card, and what they did when. It stands still while the card is nowhere to be seen, and
 * goes on after a restart: an answer whose events are out of order is refused.
 */
export class CardClock {
  readonly #now: () => number
  #active: number
  #background: number
  #telemetry: readonly ActivityEvent[]
  /** None while it stands still. */
  #mark: number | undefined
  #isInForeground = true

  constructor(stored: Stored | undefined, now = () => Math.round(performance.now())) {
    this.#now = now
    this.#active = stored?.activeMs ?? 0
    this.#background = stored?.backgroundMs ?? 0
    this.#telemetry = stored?.telemetry ?? []
  }

  get elapsedMs(): number {
    this.#count()
    return this.#active + this.#background
  }

  start(isInForeground: boolean): void {
    this.#isInForeground = isInForeground
    this.#mark = this.#now()
  }

  stop(): void {
    this.#count()
    this.#mark = undefined
  }

  changeForeground(isInForeground: boolean): void {
    this.#count()
    this.#isInForeground = isInForeground
    this.record(isInForeground ? 'resume' : 'pause', {})
  }

  record(kind: ActivityEvent['kind'], detail: ActivityEvent['detail']): void {
    const seq = (this.#telemetry.at(-1)?.seq ?? 0) + 1
    this.#telemetry = [...this.#telemetry, { seq, kind, monotonicMs: this.elapsedMs, detail }]
  }

  read(): Stored {
    this.#count()
    return { activeMs: this.#active, backgroundMs: this.#background, telemetry: this.#telemetry }
  }

  #count(): void {
    if (this.#mark === undefined) return
    const now = this.#now()
    if (this.#isInForeground) this.#active += now - this.#mark
    else this.#background += now - this.#mark
    this.#mark = now
  }
}
