import { readFile, rm, stat } from 'node:fs/promises'
import type { LogLevel } from '../../protocol/log/log_record.ts'
import { replaceFile } from '../support_files.ts'
import type { Answer, PostRequest } from './post.ts'

/** What the queue needs to know of those it sends to. */
export interface Receiver<Item> {
  /** Under which the log tells of it. */
  readonly scope: string
  readonly file: string
  readonly mostItems: number
  readonly keptMs?: number
  /** How many travel together. */
  readonly batchSize: number
  /** An item whose id has come before is the same one. */
  readonly idOf?: (item: Item) => string
  readonly timeOf: (item: Item) => number
  /** Whether something from the disk is an item. */
  isItem(value: unknown): value is Item
  requestFor(items: readonly Item[]): PostRequest | Promise<PostRequest>
  /** A receiver that doesn't know us is left alone until the next start. */
  readonly endsWhenRefused?: boolean
}

export interface Surroundings {
  post(request: PostRequest, signal: AbortSignal): Promise<Answer>
  log(level: LogLevel, message: string, details: { scope: string; error?: unknown }): void
}

const mostBytes = 5_242_880
const keptIds = 100
const firstFlushMs = 10_000
const firstBackOffS = 10
const longestBackOffS = 300
const longestRetryAfterS = 3600
const retries = 3
const requestsInARun = 100

/**
 * What waits for one receiver: on the disk after every change, so that it survives every end. A failed delivery is
 * tried again three times, and then when the person comes back to the window.
 */
export class WaitingReports<Item extends object> {
  readonly #receiver: Receiver<Item>
  readonly #around: Surroundings
  #items: Item[] = []
  readonly #texts = new WeakMap<Item, string>()
  #deliveredIds: string[] = []
  #restoring: Promise<void> | undefined
  #lastWrite = Promise.resolve()
  #nextWrite: Promise<void> | undefined
  #batchSize: number
  #isForeground = true
  #closing = new AbortController()
  #isSending = false
  #timer: NodeJS.Timeout | undefined
  #failures = 0
  #backOffS = firstBackOffS
  #notBeforeMs = 0
  #cleared = 0

  constructor(receiver: Receiver<Item>, around: Surroundings) {
    this.#receiver = receiver
    this.#around = around
    this.#batchSize = receiver.batchSize
  }

  /** Goes on with what an earlier run has left. */
  async begin(): Promise<void> {
    this.#restoring ??= this.#restore()
    await this.#restoring
    this.#schedule()
  }

  /** Resolves when it is stored. */
  async add(item: Item): Promise<void> {
    await this.begin()
    if (this.#closing.signal.aborted || this.#isKnown(item)) return
    const { mostItems, keptMs } = this.#receiver
    // Old faults tell more than the newest ones; old counts are worth nothing.
    if (keptMs === undefined && this.#items.length >= mostItems) return this.#log('warning', 'queue_full')
    this.#items.push(item)
    this.#trim()
    this.#schedule()
    await this.#store()
  }

  setForeground(isForeground: boolean): void {
    if (isForeground && !this.#isForeground) this.#failures = 0
    this.#isForeground = isForeground
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#schedule()
  }

  /** Forgets everything. What comes later waits anew. */
  async clear(): Promise<void> {
    await this.begin()
    this.#items = []
    this.#deliveredIds = []
    this.#cleared++
    await this.#store()
  }

  /** Everything stays on the disk for the next start. */
  async close(): Promise<void> {
    this.#closing.abort()
    clearTimeout(this.#timer)
    await this.#lastWrite
  }

  #isKnown(item: Item): boolean {
    const { idOf } = this.#receiver
    if (!idOf) return false
    const id = idOf(item)
    return this.#deliveredIds.includes(id) || this.#items.some((waiting) => idOf(waiting) === id)
  }

  async #restore(): Promise<void> {
    const { file, mostItems, isItem } = this.#receiver
    try {
      const { size } = await stat(file).catch(() => ({ size: 0 }))
      if (size === 0) return
      const stored: unknown = size > mostBytes ? undefined : JSON.parse(await readFile(file, 'utf8'))
      const { events = stored, acknowledged = [] } = (stored ?? {}) as Record<string, unknown>
      if (!Array.isArray(events) || !Array.isArray(acknowledged) || events.length > mostItems) {
        this.#log('warning', 'cache_discarded reason=invalid_size_or_shape')
        return await rm(file, { force: true })
      }
      this.#items = events.filter(isItem)
      this.#deliveredIds = acknowledged.filter((id) => typeof id === 'string').slice(-keptIds)
      const kept = this.#items.length
      this.#log('info', `cache_restored retained=${kept} discarded=${events.length - kept}`)
      this.#trim()
    } catch (error) {
      this.#log('warning', 'cache_discarded reason=invalid_json', error)
      await rm(file, { force: true }).catch(() => {})
    }
  }

  #trim(): void {
    const { keptMs = Number.POSITIVE_INFINITY, mostItems, timeOf } = this.#receiver
    const before = this.#items.length
    this.#items = this.#items.filter((item) => timeOf(item) >= Date.now() - keptMs).slice(-mostItems)
    while (this.#items.length > 0 && this.#bytes() > mostBytes) this.#items.shift()
    const dropped = before - this.#items.length
    if (dropped === 0) return
    this.#log(
      'warning',
      `queue_trimmed dropped=${dropped} retained=${this.#items.length} reason=age_or_capacity`,
    )
  }

  #bytes(): number {
    return this.#items.reduce((sum, item) => sum + Buffer.byteLength(this.#textOf(item)) + 1, 2)
  }

  #asText(): string {
    const events = `[${this.#items.map((item) => this.#textOf(item)).join()}]`
    if (!this.#receiver.idOf) return events
    return `{"version":1,"events":${events},"acknowledged":${JSON.stringify(this.#deliveredIds)}}`
  }

  /** The whole list is written again and again. */
  #textOf(item: Item): string {
    const text = this.#texts.get(item) ?? JSON.stringify(item)
    this.#texts.set(item, text)
    return text
  }

  /** One after the other, each with what is there by then: whoever comes before the next one begins joins it. */
  #store(): Promise<void> {
    this.#nextWrite ??= this.#lastWrite.then(() => {
      this.#nextWrite = undefined
      return this.#write()
    })
    this.#lastWrite = this.#nextWrite
    return this.#nextWrite
  }

  async #write(): Promise<void> {
    const { file } = this.#receiver
    try {
      if (this.#items.length + this.#deliveredIds.length > 0) await replaceFile(file, this.#asText())
      else await rm(file, { force: true })
    } catch (error) {
      this.#log('warning', 'queue_not_stored', error)
    }
  }

  #schedule(): void {
    const isIdle = !this.#isSending && this.#timer === undefined && !this.#closing.signal.aborted
    if (!isIdle || !this.#isForeground || this.#failures > retries || this.#items.length === 0) return
    const waitMs = this.#notBeforeMs - Date.now()
    this.#timer = setTimeout(this.#flush, waitMs > 0 ? waitMs : firstFlushMs).unref()
  }

  readonly #flush = async (): Promise<void> => {
    this.#timer = undefined
    this.#isSending = true
    try {
      for (let requests = 0; requests < requestsInARun; requests++) {
        this.#trim()
        const batch = this.#items.slice(0, this.#batchSize)
        if (batch.length === 0 || !this.#isForeground || !(await this.#send(batch))) break
      }
    } finally {
      this.#isSending = false
      this.#schedule()
    }
  }

  /** Whether there is any use in sending the next ones now. */
  async #send(batch: readonly Item[]): Promise<boolean> {
    const { signal } = this.#closing
    const begun = performance.now()
    const cleared = this.#cleared
    let answer: Answer
    try {
      const request = await this.#receiver.requestFor(batch)
      answer = await this.#around.post(request, signal)
    } catch (error) {
      if (signal.aborted) return false
      this.#log('warning', `flush_failed queue=${this.#items.length}`, error)
      return this.#retryLater()
    }
    // Nothing is to be remembered of what was forgotten meanwhile.
    if (signal.aborted || cleared !== this.#cleared) return false
    const { status, retryAfter } = answer
    const isAccepted = status >= 200 && status < 300
    const elapsedMs = Math.round(performance.now() - begun)
    this.#log(
      isAccepted ? 'info' : 'warning',
      `request_completed status=${status} count=${batch.length} elapsed_ms=${elapsedMs}`,
    )
    if (status === 408 || status === 429 || status >= 500) return this.#retryLater(retryAfter)
    if (status === 413 && batch.length > 1) {
      this.#batchSize = Math.floor(batch.length / 2)
      this.#log('info', `batch_split next_batch_size=${this.#batchSize}`)
      return true
    }
    const isRefused = (status >= 300 && status < 400) || [401, 403, 404].includes(status)
    if (isRefused) return this.#receiver.endsWhenRefused ? this.#endChannel(status) : this.#retryLater()
    if (status < 200) return this.#retryLater()
    this.#forget(batch)
    const counts = `status=${status} count=${batch.length} remaining=${this.#items.length}`
    if (isAccepted) this.#log('info', `batch_accepted ${counts}`)
    else this.#log('warning', `batch_discarded ${counts}`)
    this.#failures = 0
    this.#backOffS = firstBackOffS
    this.#notBeforeMs = 0
    void this.#store()
    return true
  }

  #forget(batch: readonly Item[]): void {
    const { idOf } = this.#receiver
    this.#items = this.#items.filter((item) => !batch.includes(item))
    if (idOf) this.#deliveredIds = [...this.#deliveredIds, ...batch.map(idOf)].slice(-keptIds)
  }

  #retryLater(retryAfter = ''): false {
    this.#failures++
    const askedS = /^\d+$/.test(retryAfter) ? Math.min(Number(retryAfter), longestRetryAfterS) : 0
    const delayS = Math.max(askedS, this.#backOffS)
    this.#notBeforeMs = Date.now() + delayS * 1000
    this.#backOffS = Math.min(this.#backOffS * 2, longestBackOffS)
    const at = new Date(this.#notBeforeMs).toISOString()
    this.#log('warning', `retry_scheduled delay_seconds=${delayS} at=${at} retained=${this.#items.length}`)
    return false
  }

  #endChannel(status: number): false {
    this.#log('warning', `channel_disabled status=${status} discarded=${this.#items.length}`)
    this.#closing.abort()
    this.#items = []
    void this.#store()
    return false
  }

  #log(level: LogLevel, message: string, error?: unknown): void {
    this.#around.log(level, message, { scope: this.#receiver.scope, error })
  }
}
