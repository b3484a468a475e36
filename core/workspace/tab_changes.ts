import type { Database } from '../runtime/database.ts'

const triggers = [
  ['INSERT', 'tab', 'NEW.id'],
  ['UPDATE', 'tab', 'NEW.id'],
  ['DELETE', 'tab', 'OLD.id'],
  ['INSERT', 'navigation_entry', 'NEW.tab_id'],
  ['UPDATE', 'navigation_entry', 'NEW.tab_id'],
  ['DELETE', 'navigation_entry', 'OLD.tab_id'],
]

/** Which tabs have changed since when, so that nobody reads hundreds of them to learn of one. */
export class TabChanges {
  /** Later than whatever an earlier core has said: the window may still hold one of its answers. */
  #first = Date.now() * 1000
  #latest = this.#first
  readonly #byTab = new Map<number, number>()
  readonly #followers = new Set<(ids: ReadonlySet<number>) => void>()
  #untold = new Set<number>()

  get latest(): number {
    return this.#latest
  }

  watch(db: Database): void {
    db.define('tab_changed', (id) => this.#note(Number(id)))
    for (const [event, table, id] of triggers) {
      db.execute(
        `CREATE TEMP TRIGGER ${event}_${table}_tells AFTER ${event} ON ${table} BEGIN SELECT tab_changed(${id}); END`,
      )
    }
  }

  /** Hears of tabs that have changed or gone, as soon as the change is stored. */
  follow(hear: (ids: ReadonlySet<number>) => void): void {
    this.#followers.add(hear)
  }

  #note(id: number): undefined {
    this.#byTab.set(id, ++this.#latest)
    // No transaction lasts longer than the turn that it is in.
    if (this.#untold.add(id).size === 1) queueMicrotask(() => this.#tell())
  }

  #tell(): void {
    const ids = this.#untold
    this.#untold = new Set()
    for (const hear of this.#followers) hear(ids)
  }

  /** Nothing that was said before is true any more. */
  startAnew(): void {
    this.#first = ++this.#latest
    this.#byTab.clear()
  }

  /** None when all tabs have to be read. */
  since(time: number): number[] | undefined {
    if (time < this.#first) return undefined
    return [...this.#byTab].filter(([, changed]) => changed > time).map(([id]) => id)
  }
}
