import type { Clock } from '../app/browser/pages/lifecycle/clock.ts'

/** Time passes as a test wants it. */
export class TestClock implements Clock {
  #nowMs = 1_000_000
  readonly #waiting = new Set<{ readonly dueAtMs: number; readonly work: () => void }>()

  nowMs(): number {
    return this.#nowMs
  }

  callAfter(delayMs: number, work: () => void): () => void {
    const entry = { dueAtMs: this.#nowMs + delayMs, work }
    this.#waiting.add(entry)
    return () => this.#waiting.delete(entry)
  }

  advance(durationMs: number): void {
    this.#nowMs += durationMs
    for (const entry of this.#waiting) {
      if (entry.dueAtMs > this.#nowMs) continue
      this.#waiting.delete(entry)
      entry.work()
    }
  }
}
