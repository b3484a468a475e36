import type { ExtensionRules } from '../../../../protocol/filter_rules.ts'
import { ExtensionFilter } from './extension_filter.ts'
import { RuleList } from './rule_list.ts'

export { FilteredRequest } from './extension_filter.ts'

/** By their keys: a rule more doesn't bring 30,000 others again. */
let lists = new Map<string, Uint8Array>()

/** Numbers have to lie at whole places. */
const aligned = (rules: Uint8Array | undefined) => rules?.slice()

export const knownKeys = (): readonly string[] => [...lists.keys()]

export function readFilters(extensions: readonly ExtensionRules[]): readonly ExtensionFilter[] {
  const before = lists
  lists = new Map(
    extensions.flatMap((extension) =>
      extension.lists.map(
        ({ key, rules }) => [key, aligned(rules) ?? (before.get(key) as Uint8Array)] as const,
      ),
    ),
  )
  return extensions.map((extension) => {
    const own = extension.lists.map(
      ({ key, disabledIds }) => new RuleList(lists.get(key) as Uint8Array, disabledIds),
    )
    return new ExtensionFilter(extension, own)
  })
}
