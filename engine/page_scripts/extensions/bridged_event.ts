import type { ChromeEvent, Listener } from './event.ts'
import { OwnEvent } from './event.ts'

/** An event that both Chromium and we have news of. */
export class BridgedEvent extends OwnEvent {
  readonly #native: ChromeEvent
  readonly #adapt: (listener: Listener) => Listener
  readonly #adapted = new Map<Listener, Listener>()

  constructor(native: ChromeEvent, adapt: (listener: Listener) => Listener, onFirst?: () => void) {
    super(onFirst)
    this.#native = native
    this.#adapt = adapt
    const { addListener, removeListener } = this
    Object.assign(this, {
      addListener: (listener: Listener) => {
        if (this.#adapted.has(listener)) return
        const adapted = this.#adapt(listener)
        this.#adapted.set(listener, adapted)
        addListener(listener)
        this.#native.addListener(adapted)
      },
      removeListener: (listener: Listener) => {
        const adapted = this.#adapted.get(listener)
        this.#adapted.delete(listener)
        removeListener(listener)
        if (adapted) this.#native.removeListener(adapted)
      },
    })
  }
}
