import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import type { FilterRule } from '../../../protocol/filter_rules.ts'
import { readExtensionFile } from '../extension_files.ts'
import { faultOf } from './check_rules.ts'
import { compileRules, ruleListVersion } from './compile_rules.ts'

/** Rules that come with an extension. */
interface RuleSet {
  readonly id: string
  readonly enabled: boolean
  readonly path: string
}

export const enabledKept = 'ruleSets'
export const disabledKept = 'disabledRules'
export const dynamicKept = 'dynamicRules'

export function ruleSetsOf({ manifest }: RunningExtension): readonly RuleSet[] {
  const { rule_resources: sets } = (manifest.declarative_net_request ?? {}) as { rule_resources?: unknown }
  return Array.isArray(sets) ? (sets as RuleSet[]) : []
}

export function enabledSetsOf(extension: RunningExtension): readonly string[] {
  const kept = extension.kept[enabledKept] as readonly string[] | undefined
  const sets = ruleSetsOf(extension)
  return sets.filter(({ id, enabled }) => kept?.includes(id) ?? enabled).map(({ id }) => id)
}

export function disabledIdsOf({ kept }: RunningExtension, setId: string): readonly number[] {
  return (kept[disabledKept] as Readonly<Record<string, readonly number[]>> | undefined)?.[setId] ?? []
}

export function dynamicRulesOf({ kept }: RunningExtension): readonly FilterRule[] {
  return (kept[dynamicKept] as readonly FilterRule[] | undefined) ?? []
}

/** Read once for each version of the extension: the result lies beside its files. */
export async function readRuleSet(
  extension: RunningExtension,
  setId: string,
  tellSkipped: (count: number) => void,
): Promise<Uint8Array> {
  const sets = ruleSetsOf(extension)
  const index = sets.findIndex(({ id }) => id === setId)
  const file = join(extension.folder, `vexlan_rules_${index}_${ruleListVersion}.bin`)
  const known = await readFile(file).catch(() => undefined)
  if (known) return known
  const text = await readExtensionFile(extension, (sets[index] as RuleSet).path)
  const rules = JSON.parse(text.replace(/^\uFEFF/, '')) as readonly FilterRule[]
  const good = rules.filter((rule) => faultOf(rule) === undefined)
  if (good.length < rules.length) tellSkipped(rules.length - good.length)
  const list = compileRules(good)
  await writeFile(file, list)
  return list
}
