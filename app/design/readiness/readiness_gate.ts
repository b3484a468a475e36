import { createContext, useContext } from 'react'

const longestWaitMs = 3000

/**
 * What has to be there before a part of the window may move: pictures decoded, values in place. Whoever starts the
 * movement waits for `whenReady()`.
 */
export class ReadinessGate {
  readonly #awaited = new Map<Promise<unknown>, Promise<unknown>>()
  #isClosed = false

  /** Work that fails or takes too long holds nobody back. */
  track(work: Promise<unknown>): void {
    if (this.#isClosed || this.#awaited.has(work)) return
    const tooLate = new Promise((resolve) => setTimeout(resolve, longestWaitMs))
    const end = Promise.race([work.catch(() => {}), tooLate])
    this.#awaited.set(work, end)
    void end.then(() => this.#awaited.delete(work))
  }

  /** Also waits for what is added meanwhile. */
  async whenReady(): Promise<void> {
    while (this.#awaited.size > 0) await Promise.all(this.#awaited.values())
  }

  close(): void {
    this.#isClosed = true
  }
}

interface Readiness {
  readonly gate: ReadinessGate
  /** While it moves, what it shows stays as it is. */
  readonly isMoving: boolean
}

const Readiness = createContext<Readiness | undefined>(undefined)

/** Around a part of the window that moves as a whole. */
export const ReadinessScope = Readiness.Provider

export function useReadiness(): Readiness | undefined {
  return useContext(Readiness)
}
