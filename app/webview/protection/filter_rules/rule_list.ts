import { type FilterRule, type RuleListHead, ruleListHead } from '../../../../protocol/filter_rules.ts'
import { RuleCondition } from './rule_condition.ts'

export interface ReadRule extends Pick<FilterRule, 'id' | 'action'> {
  readonly priority: number
  readonly condition: RuleCondition
}

const decoder = new TextDecoder()

/** Rules of which only those are read that a request may have to do with. */
export class RuleList {
  readonly head: RuleListHead
  readonly #hashes: Uint32Array
  readonly #rules: Uint32Array
  readonly #unnamed: Uint32Array
  readonly #begins: Uint32Array
  readonly #texts: Uint8Array
  readonly #disabledIds: ReadonlySet<number>
  readonly #read = new Map<number, ReadRule | undefined>()

  constructor(rules: Uint8Array, disabledIds: readonly number[]) {
    const bytes = rules.buffer
    let place = rules.byteOffset
    const take = (length: number) => {
      const numbers = new Uint32Array(bytes, place, length)
      place += numbers.byteLength
      return numbers
    }
    const head = take(ruleListHead.length)
    this.head = Object.fromEntries(ruleListHead.map((name, index) => [name, head[index]])) as RuleListHead
    this.#hashes = take(this.head.entries)
    this.#rules = take(this.head.entries)
    this.#unnamed = take(this.head.unnamed)
    this.#begins = take(this.head.rules + 1)
    this.#texts = new Uint8Array(bytes, place)
    this.#disabledIds = new Set(disabledIds)
  }

  /** Calls for each rule that may hold for a request with these keys; at times twice. */
  find(keys: readonly number[], meet: (rule: ReadRule) => void): void {
    const meetAt = (index: number) => {
      const rule = this.#rule(index)
      if (rule) meet(rule)
    }
    for (const index of this.#unnamed) meetAt(index)
    for (const key of keys)
      for (let entry = this.#firstOf(key); this.#hashes[entry] === key; entry++)
        meetAt(this.#rules[entry] as number)
  }

  #firstOf(key: number): number {
    let from = 0
    let to = this.#hashes.length
    while (from < to) {
      const middle = (from + to) >>> 1
      if ((this.#hashes[middle] as number) < key) from = middle + 1
      else to = middle
    }
    return from
  }

  #rule(index: number): ReadRule | undefined {
    if (!this.#read.has(index)) this.#read.set(index, this.#parse(index))
    return this.#read.get(index)
  }

  #parse(index: number): ReadRule | undefined {
    const text = decoder.decode(this.#texts.subarray(this.#begins[index], this.#begins[index + 1]))
    const { id, priority = 1, action, condition } = JSON.parse(text) as FilterRule
    if (this.#disabledIds.has(id)) return undefined
    return { id, priority, action, condition: new RuleCondition(condition) }
  }
}
