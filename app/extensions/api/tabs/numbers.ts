/** Extensions know tabs and windows by numbers, which stay the same until the window's program ends. */
class Numbers {
  readonly #numbers = new Map<string, number>()
  readonly #ids: string[] = []
  readonly #first: number

  constructor(first: number) {
    this.#first = first
  }

  of(id: string): number {
    const known = this.#numbers.get(id) ?? this.#first + this.#ids.push(id) - 1
    this.#numbers.set(id, known)
    return known
  }

  idOf(number: unknown): string | undefined {
    return this.#ids[Number(number) - this.#first]
  }
}

/** Apart from each other, so that a mistake of an extension meets nothing. */
export const tabNumbers = new Numbers(1)
export const windowNumbers = new Numbers(1_000_000)
