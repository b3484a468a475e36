/** How many of them may be on the disk, or on their way there, before the person has answered. */
const mostUnanswered = 20

/** The files that have come of one click. Most are written before anybody is asked, so there is an end to them. */
export class FilesOfWish {
  readonly wish: number
  /** The person has declined one: all others can be asked about together. */
  isDeclined = false
  readonly #unanswered = new Set<Promise<unknown>>()
  #lastBegun = Promise.resolve()

  constructor(wish: number) {
    this.wish = wish
  }

  get hasRoom(): boolean {
    return this.#unanswered.size < mostUnanswered
  }

  /** `isOffered` ends with the answer of the person. */
  noteWritten<T>(isOffered: Promise<T>): Promise<T> {
    const isAnswered = isOffered.then(
      () => {},
      () => {},
    )
    this.#unanswered.add(isAnswered)
    void isAnswered.then(() => this.#unanswered.delete(isAnswered))
    return isOffered
  }

  /**
   * Each begins when the one before is being written: two at once could get each other's names. A page that nobody has
   * touched gets the next only after an answer.
   */
  async offerInTurn<T>(isWanted: boolean, offer: (hasBegun: () => void) => Promise<T>): Promise<T> {
    const before = this.#lastBegun
    const { promise, resolve: hasBegun } = Promise.withResolvers<void>()
    this.#lastBegun = promise
    await before
    const most = isWanted ? mostUnanswered : 1
    while (this.#unanswered.size >= most && !this.isDeclined) await Promise.race(this.#unanswered)
    return this.noteWritten(offer(hasBegun).finally(hasBegun))
  }
}
