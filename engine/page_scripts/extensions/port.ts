import { OwnEvent } from './event.ts'

/** A port in the form that extensions know, over whatever carries it. */
export class Port {
  readonly name: string
  readonly sender: unknown
  readonly onMessage = new OwnEvent()
  readonly onDisconnect = new OwnEvent()
  readonly #carrier: { post(message: unknown): void; close(): void }
  #isOpen = true

  constructor(name: string, sender: unknown, carrier: { post(message: unknown): void; close(): void }) {
    this.name = name
    if (sender !== undefined) this.sender = sender
    this.#carrier = carrier
  }

  readonly postMessage = (message: unknown): void => {
    if (!this.#isOpen) throw new Error('Attempting to use a disconnected port object')
    this.#carrier.post(message)
  }

  readonly disconnect = (): void => {
    if (!this.#isOpen) return
    this.#isOpen = false
    this.#carrier.close()
  }

  /** The other end has closed it. */
  end(): void {
    if (!this.#isOpen) return
    this.#isOpen = false
    this.onDisconnect.tell(this)
  }
}
