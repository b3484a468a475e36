import { endSession } from '../../protocol/account_service.ts'
import type { AccountStore } from './account_store.ts'
import { askAccountService } from './ask_account_service.ts'

const firstPauseMs = 1000
const longestPauseMs = 5 * 60_000

type Farewell = ReturnType<AccountStore['farewells']>[number]

/** Tells services what has ended here, however long they can't be reached. None waits for another. */
export class Farewells {
  readonly #store: AccountStore
  readonly #underWay = new Set<number>()
  #timer: NodeJS.Timeout | undefined
  #pauseMs = firstPauseMs

  constructor(store: AccountStore) {
    this.#store = store
  }

  begin(): void {
    this.#pauseMs = firstPauseMs
    this.#tellAll()
  }

  close(): void {
    clearTimeout(this.#timer)
    this.#pauseMs = 0
  }

  #tellAll(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    try {
      for (const farewell of this.#store.farewells())
        if (!this.#underWay.has(farewell.id)) void this.#tell(farewell)
    } catch {
      this.#tryLater()
    }
  }

  async #tell({ id, ...sealed }: Farewell): Promise<void> {
    this.#underWay.add(id)
    try {
      const { service, key } = await this.#store.open(sealed)
      // A key that nobody can open any more opens nothing.
      if (key !== '') await askAccountService(service, endSession, { key })
      this.#store.removeFarewell(id)
    } catch {
      this.#tryLater()
    } finally {
      this.#underWay.delete(id)
    }
  }

  #tryLater(): void {
    if (this.#pauseMs === 0 || this.#timer) return
    this.#timer = setTimeout(() => this.#tellAll(), this.#pauseMs).unref()
    this.#pauseMs = Math.min(this.#pauseMs * 2, longestPauseMs)
  }
}
