import type { ReopenedEntry } from './engine_history.ts'

/** What a tab is asked to show. */
export interface PageRequest {
  readonly url: string
  /** The same page without encryption, for a host that was typed without a scheme and does not answer otherwise. */
  readonly fallbackUrl?: string | undefined
  /** Looks for what was typed, should there be no such host: it may have been the name of a file. */
  readonly searchUrl?: string | undefined
  /** Where the link to it stood, unless that is the page itself. */
  readonly referrer?: string | undefined
}

export type Destination =
  | { readonly requested: PageRequest }
  | { readonly reopened: ReopenedEntry }
  /** The index of the entry that the engine goes to by itself. */
  | { readonly step: number }

/** What a tab's page was sent for and what has not come yet. */
export class PageErrand {
  requested: PageRequest | undefined
  reopened: ReopenedEntry | undefined
  #step: number | undefined
  /** The next page was asked for before the engine had told where this one stands. It may still come. */
  #unlisted: ReopenedEntry | undefined
  /** Whether the latest load that has begun has given a document, be it only that of an error. */
  hasCommitted = true
  /** The other address is loaded once the engine has listed the one that failed. */
  fallback: { readonly failedUrl: string; readonly url: string } | undefined

  /** What was on its way before ends without a say. */
  begin(destination?: Destination): void {
    const isNewStep = destination !== undefined && 'requested' in destination
    if (!isNewStep) this.#unlisted = undefined
    else if (this.reopened) this.#unlisted = { ...this.reopened, isLeft: true }
    this.requested = undefined
    this.reopened = undefined
    this.#step = undefined
    this.fallback = undefined
    this.hasCommitted = true
    if (!destination) return
    if ('requested' in destination) this.requested = destination.requested
    else if ('reopened' in destination) this.reopened = destination.reopened
    else this.#step = destination.step
  }

  /** Nothing is on its way any more. */
  end(): void {
    this.begin()
  }

  onCommit(): void {
    this.hasCommitted = true
    this.requested = undefined
    this.reopened = this.reopened && { ...this.reopened, hasCommitted: true }
  }

  /** The engine has told where the page stands. */
  onListed({ hasReopened }: { readonly hasReopened: boolean }): void {
    if (hasReopened && !this.#unlisted) this.reopened = undefined
    this.#unlisted = undefined
    this.#step = undefined
  }

  /** The entry whose page the engine lists next. */
  get comingEntry(): ReopenedEntry | undefined {
    return this.#unlisted ?? this.reopened
  }

  /** The history has lost as many entries at its beginning. */
  forgetOldest(count: number): void {
    const moved = (entry?: ReopenedEntry) => entry && { ...entry, index: entry.index - count }
    this.reopened = moved(this.reopened)
    this.#unlisted = moved(this.#unlisted)
    if (this.#step !== undefined) this.#step -= count
  }

  /** Whether no document has come yet of what the page was sent for. */
  get isSent(): boolean {
    return this.requested !== undefined || this.reopened?.hasCommitted === false
  }

  /** Whether the engine has not even begun to load what was asked for. */
  get isUnbegun(): boolean {
    return this.requested !== undefined && this.hasCommitted
  }

  /** Whether a page is on its way, whoever has sent for it. */
  get isAwaited(): boolean {
    return this.isSent || !this.hasCommitted || this.#step !== undefined
  }

  /** Until something comes, one of our own pages stays in front of it. */
  get isBehind(): boolean {
    return this.reopened?.isBehind === true && !this.reopened.hasCommitted
  }

  get isUnderWay(): boolean {
    return this.#step !== undefined || this.reopened !== undefined || this.isSent
  }

  /** The index of the entry to which it leads. */
  get aim(): number | undefined {
    return this.reopened?.index ?? this.#step
  }

  isStepTo(index: number): boolean {
    return this.#step === index
  }
}
