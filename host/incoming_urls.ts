import { intent } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

/**
 * Addresses from the command line and from later starts. The window takes one whenever it can open one: it holds no
 * more than a single address back itself.
 */
export class IncomingUrls {
  readonly #waiting: string[]
  readonly #channels: Channels
  #windowListens = false

  constructor(channels: Channels, urls: readonly string[]) {
    this.#channels = channels
    this.#waiting = [...urls]
    channels.serve(intent.takeInitialUrl, () => {
      this.#windowListens = true
      return this.#waiting.shift()
    })
  }

  add(urls: readonly string[]): void {
    if (!this.#windowListens) this.#waiting.push(...urls)
    else for (const url of urls) this.#channels.call(intent.onUrlReceived, url)
  }
}
