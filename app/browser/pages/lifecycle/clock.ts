/** What waits for minutes takes its time from here, so that a test can let it pass. */
export interface Clock {
  nowMs(): number
  /** The answer calls it off. */
  callAfter(delayMs: number, work: () => void): () => void
}

export const systemClock: Clock = {
  // Goes on while the machine sleeps, unlike `performance.now()`.
  nowMs: Date.now,
  callAfter(delayMs, work) {
    const timer = setTimeout(work, delayMs)
    return () => clearTimeout(timer)
  },
}
