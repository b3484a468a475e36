/**
 * A place that many features fill: a menu, a page of settings, the start page. It keeps the order of its entries and
 * knows none of the features; what nobody has added is not there. Entries are added while the program loads, by the
 * files that `app/features.ts` lists.
 */
export class FeatureDoor<Id extends string, Entry> {
  readonly #order: readonly Id[]
  readonly #entries = new Map<Id, Entry>()

  constructor(order: readonly Id[]) {
    this.#order = order
  }

  add(id: Id, entry: Entry): void {
    if (!this.#order.includes(id)) throw new Error(`there is no place for ${id}`)
    if (this.#entries.has(id)) throw new Error(`${id} was added twice`)
    this.#entries.set(id, entry)
  }

  get(id: Id): Entry | undefined {
    return this.#entries.get(id)
  }

  /** In the order of the place, whoever came first. */
  entries(): readonly (readonly [Id, Entry])[] {
    return this.#order.flatMap((id) => {
      const entry = this.#entries.get(id)
      return entry === undefined ? [] : [[id, entry] as const]
    })
  }
}
