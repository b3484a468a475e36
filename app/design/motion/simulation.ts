import type { Curve } from './curves.ts'

/** A movement known in advance: where it is, and how fast, at any time after its start. */
export interface Simulation {
  /** Where it comes to rest. */
  readonly end: number
  valueAt(elapsedMs: number): number
  /** Units per second. */
  velocityAt(elapsedMs: number): number
  isDoneAt(elapsedMs: number): boolean
}

interface Timed {
  readonly start: number
  readonly end: number
  readonly durationMs: number
  readonly curve: Curve
}

export class TimedSimulation implements Simulation {
  readonly end: number
  readonly #timed: Timed

  constructor(timed: Timed) {
    this.#timed = timed
    this.end = timed.end
  }

  valueAt(elapsedMs: number): number {
    const { start, end, durationMs, curve } = this.#timed
    return start + (end - start) * curve(Math.min(elapsedMs / durationMs, 1))
  }

  velocityAt(elapsedMs: number): number {
    if (this.isDoneAt(elapsedMs)) return 0
    return (this.valueAt(elapsedMs + 1) - this.valueAt(elapsedMs)) * 1000
  }

  isDoneAt(elapsedMs: number): boolean {
    // Summed frames may miss the end by a hair, and would add another frame there.
    return elapsedMs >= this.#timed.durationMs * 0.999999
  }
}
