export const commonPartition = 'persist:default'

interface Membership {
  readonly partition: string
  leave(): void
}

/**
 * Pages that share cookies and caches in memory until the last of them closes. The engine keeps what a name has gathered
 * until the browser ends, so each session has a name of its own.
 */
class MemorySession {
  readonly #kind: string
  readonly #ended: () => void
  #name = ''
  #members = 0

  constructor(kind: string, ended = () => {}) {
    this.#kind = kind
    this.#ended = ended
  }

  readonly enter = (): Membership => {
    if (this.#members++ === 0) this.#name = `${this.#kind}-${crypto.randomUUID()}`
    const leave = () => {
      if (--this.#members === 0) this.#ended()
    }
    return { partition: this.#name, leave }
  }
}

const endListeners: (() => void)[] = []

/** For whatever else private tabs share. */
export function onPrivateSessionEnd(listener: () => void): void {
  endListeners.push(listener)
}

/** Of the private tabs, whether their pages are there or sleep. */
export const { enter: enterPrivateSession } = new MemorySession('private', () => {
  for (const listener of endListeners) listener()
})
/** Of pages that nobody sees. They know nothing of the person. */
export const { enter: enterUnseenSession } = new MemorySession('unseen')
