import { endSession } from '../../protocol/account_service.ts'
import type { AccountStore } from './account_store.ts'
import { askAccountService } from './ask_account_service.ts'

const firstPauseMs = 1000
const longestPauseMs = 5 * 60_000

/** Tells services of sessions that have ended here, however long they can't be reached. */
export class Farewells {
  readonly #store: AccountStore
  #timer: NodeJS.Timeout | undefined
  #isUnderWay = false
  #pauseMs = firstPauseMs

  constructor(store: AccountStore) {
    this.#store = store
  }

  begin(): void {
    clearTimeout(this.#timer)
    this.#pauseMs = firstPauseMs
    void this.#tell()
  }

  close(): void {
    clearTimeout(this.#timer)
    this.#pauseMs = 0
  }

  async #tell(): Promise<void> {
    if (this.#isUnderWay) return
    this.#isUnderWay = true
    try {
      for (const { id, ...sealed } of this.#store.farewells()) {
        const { service, key } = await this.#store.open(sealed)
        // A key that nobody can open any more opens nothing.
        if (key !== '') await askAccountService(service, endSession, { key })
        this.#store.removeFarewell(id)
      }
    } catch {
      this.#tryLater()
    } finally {
      this.#isUnderWay = false
    }
  }

  #tryLater(): void {
    if (this.#pauseMs === 0) return
    this.#timer = setTimeout(() => void this.#tell(), this.#pauseMs).unref()
    this.#pauseMs = Math.min(this.#pauseMs * 2, longestPauseMs)
  }
}
