import type { Readable, Writable } from 'node:stream'
import type { ConnectionTransport } from 'puppeteer-core'

/** The developer protocol over two pipes: texts in JSON with a zero byte behind each. */
export class PipeTransport implements ConnectionTransport {
  onmessage?: (message: string) => void
  onclose?: () => void
  readonly #out: Writable
  #parts: Buffer[] = []

  constructor(out: Writable, into: Readable) {
    this.#out = out
    // What is written to a Chromium that has just gone is lost, and its end is told below.
    out.on('error', () => {})
    into.on('error', () => {})
    into.on('data', (data: Buffer) => this.#receive(data))
    into.on('close', () => this.onclose?.())
  }

  send(message: string): void {
    this.#out.write(`${message}\0`)
  }

  close(): void {
    this.#out.end()
  }

  #receive(data: Buffer): void {
    let start = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const message = Buffer.concat([...this.#parts, data.subarray(start, end)]).toString()
      this.#parts = []
      start = end + 1
      // One message a turn: what one leads to is done before the next is looked at.
      setImmediate(() => this.onmessage?.(message))
    }
    if (start < data.length) this.#parts.push(data.subarray(start))
  }
}
