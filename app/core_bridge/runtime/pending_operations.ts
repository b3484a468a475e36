interface PendingOperation {
  /** A tag of the caller, such as the kind of the operation. */
  readonly kind?: unknown
  readonly label: string
  /** Whether its owner must not go away before it has ended. */
  readonly blocking: boolean
}

/** The operations of one owner that are under way, and how they went wrong. */
export class PendingOperationTracker {
  readonly #parent: PendingOperationTracker | undefined
  readonly #pending = new Map<Promise<void>, PendingOperation>()
  #firstFailure: { readonly error: unknown } | undefined

  constructor(parent?: PendingOperationTracker) {
    this.#parent = parent
  }

  get hasBlockingPending(): boolean {
    return [...this.#pending.values()].some(({ blocking }) => blocking)
  }

  /** The blocking ones, as one text. */
  get pendingLabels(): string {
    const blocking = [...this.#pending.values()].filter(({ blocking }) => blocking)
    return blocking.map(({ label }) => label).join(', ')
  }

  /** Answers the same promise: its failure stays the caller's, and is kept here for `settle`. */
  track<T>(
    operation: Promise<T>,
    { kind, label = 'unnamed', blocking = true }: Partial<PendingOperation> = {},
  ): Promise<T> {
    this.#parent?.track(operation, { kind, label, blocking })
    const ended = operation
      .then(
        () => {},
        (error) => {
          this.#firstFailure ??= { error }
        },
      )
      .finally(() => this.#pending.delete(ended))
    this.#pending.set(ended, { kind, label, blocking })
    return operation
  }

  /** Waits until nothing is under way, also what begins meanwhile. Fails with the first error since the last time. */
  async settle(): Promise<void> {
    while (this.#pending.size > 0) await Promise.all(this.#pending.keys())
    const failure = this.#firstFailure
    this.#firstFailure = undefined
    if (failure) throw failure.error
  }
}
