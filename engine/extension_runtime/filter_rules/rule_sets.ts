import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import type { FilterRule } from '../../../protocol/filter_rules.ts'
import { pathOfFile } from '../extension_files.ts'
import { ruleListVersion } from './compile_rules.ts'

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

/** By the file to come: two may want it at once. */
const compiling = new Map<string, Promise<number>>()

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
  const compiled =
    compiling.get(file) ?? compileAside(pathOfFile(extension, (sets[index] as RuleSet).path), file)
  compiling.set(file, compiled)
  const skipped = await compiled.finally(() => compiling.delete(file))
  if (skipped > 0) tellSkipped(skipped)
  return readFile(file)
}

/** Answers how many rules can't be used. */
function compileAside(source: string, target: string): Promise<number> {
  const thread = new Worker(new URL('rule_set_thread.ts', import.meta.url), {
    workerData: { source, target },
  })
  return new Promise((resolve, reject) => {
    thread.once('message', resolve)
    thread.once('error', reject)
  })
}
