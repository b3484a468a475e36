import type { Readable, Writable } from 'node:stream'
import type { ConnectionTransport } from 'puppeteer-core'
import { withoutLongTexts } from './long_texts.ts'

interface Answer {
  readonly id?: number
  readonly error?: { readonly message: string }
  readonly result?: unknown
}

interface Command {
  readonly sessionId?: string
}

/** The library that drives the protocol counts its own questions from 1. */
const firstOwnQuestion = 2_000_000_000

/** The developer protocol over two pipes: texts in JSON with a zero byte behind each. */
export class PipeTransport implements ConnectionTransport {
  onmessage?: (message: string) => void
  onclose?: () => void
  readonly #out: Writable
  #parts: Buffer[] = []
  #nextQuestion = firstOwnQuestion
  #hasEnded = false
  readonly #questions = new Map<number, PromiseWithResolvers<unknown>>()

  constructor(out: Writable, into: Readable) {
    this.#out = out
    // What is written to a Chromium that has just gone is lost, and its end is told below.
    out.on('error', () => {})
    into.on('error', () => {})
    into.on('data', (data: Buffer) => this.#receive(data))
    into.on('close', () => this.#end())
  }

  get hasEnded(): boolean {
    return this.#hasEnded
  }

  send(message: string): void {
    // It may have gone before anybody listened for its end.
    if (this.#hasEnded) setImmediate(() => this.#end())
    else this.#out.write(`${message}\0`)
    if (message.includes('"Runtime.enable"')) this.#keepErrorsCheap(JSON.parse(message) as Command)
  }

  /**
   * Whoever follows what a page runs is told where each error was made, also one that is never thrown. For the first
   * one the engine reads the whole program again, which would hold up the window's start by 50 ms.
   */
  #keepErrorsCheap({ sessionId }: Command): void {
    this.ask('Runtime.setMaxCallStackSizeToCapture', { size: 0 }, sessionId).catch(() => {})
  }

  /** Asks for something without the library that drives the protocol. */
  ask(method: string, params: object, sessionId?: string): Promise<unknown> {
    const id = this.#nextQuestion++
    const question = Promise.withResolvers<unknown>()
    this.#questions.set(id, question)
    this.send(JSON.stringify({ id, method, params, sessionId }))
    return question.promise
  }

  close(): void {
    this.#out.end()
  }

  #end(): void {
    this.#hasEnded = true
    for (const { reject } of this.#questions.values()) reject(new Error('Chromium has ended'))
    this.onclose?.()
  }

  #receive(data: Buffer): void {
    let start = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const message = withoutLongTexts(Buffer.concat([...this.#parts, data.subarray(start, end)])).toString()
      this.#parts = []
      start = end + 1
      if (this.#questions.size > 0 && this.#settle(JSON.parse(message) as Answer)) continue
      // One message a turn: what one leads to is done before the next is looked at.
      setImmediate(() => this.onmessage?.(message))
    }
    if (start < data.length) this.#parts.push(data.subarray(start))
  }

  #settle({ id = 0, error, result }: Answer): boolean {
    const question = this.#questions.get(id)
    if (!question) return false
    this.#questions.delete(id)
    if (error) question.reject(new Error(error.message))
    else question.resolve(result)
    return true
  }
}
