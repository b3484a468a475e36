import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { FaultEvent } from './fault_event.ts'

const idleMs = 5000

/**
 * Finds our own files and lines behind those of the window's program as it is built. On a thread of its own: the first
 * map takes a sixth of a second.
 */
export class SourcePlaces {
  readonly #folder: string
  #thread: Worker | undefined
  #idle: NodeJS.Timeout | undefined

  constructor(windowFolder: string) {
    this.#folder = windowFolder
  }

  /** One event at a time. What can't be found stays as it is. */
  async find(event: FaultEvent): Promise<FaultEvent> {
    clearTimeout(this.#idle)
    try {
      this.#thread ??= new Worker(new URL('source_places_thread.ts', import.meta.url), {
        workerData: this.#folder,
      })
      this.#thread.postMessage(event)
      const [found] = (await once(this.#thread, 'message')) as [FaultEvent]
      return found
    } catch {
      this.end()
      return event
    } finally {
      this.#idle = setTimeout(this.end, idleMs).unref()
    }
  }

  readonly end = (): void => {
    void this.#thread?.terminate()
    this.#thread = undefined
  }
}
