/** What stands in a field, and what is selected of it. */
export interface TypedState {
  readonly text: string
  readonly start: number
  readonly end: number
}

/** What undo leads back to. The engine's own undo mixes up texts in a field whose text changes by itself, too. */
export class TypingSteps {
  #undone: TypedState[] = []
  #done: TypedState[] = []
  #latestKind: string | undefined

  /** Letters typed one after the other are one step; whatever has no kind is a step of its own. */
  note(before: TypedState, kind?: string): void {
    if (kind === undefined || kind !== this.#latestKind) this.#done.push(before)
    this.#latestKind = kind
    this.#undone = []
  }

  /** What comes next is another step. */
  endStep(): void {
    this.#latestKind = undefined
  }

  undo(now: TypedState): TypedState | undefined {
    return this.#go(this.#done, this.#undone, now)
  }

  redo(now: TypedState): TypedState | undefined {
    return this.#go(this.#undone, this.#done, now)
  }

  #go(from: TypedState[], to: TypedState[], now: TypedState): TypedState | undefined {
    const state = from.pop()
    if (state) to.push(now)
    this.endStep()
    return state
  }
}
