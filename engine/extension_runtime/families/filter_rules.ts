import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import type { ExtensionRules, FilterRule, PageRules } from '../../../protocol/filter_rules.ts'
import type { ExtensionRuntime } from '../extension_runtime.ts'
import type { Caller, HostFamily } from '../family.ts'
import { pagesWithFilesOf } from '../files_for_pages.ts'
import { faultOf, isExpressionSupported } from '../filter_rules/check_rules.ts'
import { compileRules } from '../filter_rules/compile_rules.ts'
import {
  disabledIdsOf,
  disabledKept,
  dynamicKept,
  dynamicRulesOf,
  enabledKept,
  enabledSetsOf,
  readRuleSet,
  ruleSetsOf,
} from '../filter_rules/rule_sets.ts'
import { sitesOf } from '../sites.ts'

interface RuleChanges {
  readonly addRules?: readonly FilterRule[]
  readonly removeRuleIds?: readonly number[]
}

const mostRules = 30_000
const noRules: readonly FilterRule[] = []
const lists = new WeakMap<readonly FilterRule[], string>()
/** Rules are never changed, but replaced by others. */
function keyOf(rules: readonly FilterRule[]): string {
  const key = lists.get(rules) ?? crypto.randomUUID()
  lists.set(rules, key)
  return key
}
const everywhere = 'declarativeNetRequest'
const withSites = 'declarativeNetRequestWithHostAccess'

export function mayFilter({ permissions }: RunningExtension): boolean {
  return permissions.includes(everywhere) || permissions.includes(withSites)
}

function change(rules: readonly FilterRule[], given: RuleChanges | null): readonly FilterRule[] {
  const { addRules = [], removeRuleIds = [] } = given ?? {}
  const removed = new Set(removeRuleIds)
  const changed = new Map(rules.filter(({ id }) => !removed.has(id)).map((rule) => [rule.id, rule]))
  for (const rule of addRules) {
    const fault = faultOf(rule)
    if (fault !== undefined) throw new Error(fault)
    if (changed.has(rule.id)) throw new Error(`Rule with id ${rule.id} does not have a unique ID.`)
    changed.set(rule.id, rule)
  }
  if (changed.size > mostRules) throw new Error('Rule count exceeded.')
  return [...changed.values()]
}

function chosen(rules: readonly FilterRule[], filter: { readonly ruleIds?: readonly number[] } | null) {
  const ids = filter?.ruleIds
  return ids ? rules.filter(({ id }) => ids.includes(id)) : rules
}

/** Rules are kept here, and the window applies them: it has the requests of its pages. */
export const filterRules: HostFamily = (runtime) => {
  /** Until the extension or the browser ends. */
  const sessionRules = new Map<string, readonly FilterRule[]>()
  runtime.onEnded((id) => void sessionRules.delete(id))
  /** Ends when they hold. */
  const apply = (caller: Caller) => runtime.askWindow(caller, 'host.readRules', [])
  runtime.channels.serve(extensionRuntime.pageRules, async (knownKeys) => {
    const running = [...(await runtime.running()).values()]
    return readPageRules(runtime, running, (id) => sessionRules.get(id) ?? noRules, new Set(knownKeys))
  })

  return {
    getDynamicRules: ({ extension }, filter) => chosen(dynamicRulesOf(extension), filter),
    async updateDynamicRules(caller, changes: RuleChanges) {
      const { extension } = caller
      await runtime.keep(extension, dynamicKept, change(dynamicRulesOf(extension), changes))
      await apply(caller)
    },
    getSessionRules: ({ extension }, filter) => chosen(sessionRules.get(extension.id) ?? [], filter),
    async updateSessionRules(caller, changes: RuleChanges) {
      const { id } = caller.extension
      sessionRules.set(id, change(sessionRules.get(id) ?? [], changes))
      await apply(caller)
    },
    getEnabledRulesets: ({ extension }) => enabledSetsOf(extension),
    async updateEnabledRulesets(
      caller,
      changes: {
        readonly enableRulesetIds?: readonly string[]
        readonly disableRulesetIds?: readonly string[]
      },
    ) {
      const { extension } = caller
      const { enableRulesetIds: added = [], disableRulesetIds: removed = [] } = changes
      const known = ruleSetsOf(extension).map(({ id }) => id)
      const unknown = [...added, ...removed].find((id) => !known.includes(id))
      if (unknown !== undefined) throw new Error(`Invalid ruleset id: ${unknown}.`)
      const kept = enabledSetsOf(extension).filter((id) => !removed.includes(id))
      await runtime.keep(extension, enabledKept, [...new Set([...kept, ...added])])
      await apply(caller)
    },
    getDisabledRuleIds: ({ extension }, { rulesetId }: { readonly rulesetId: string }) =>
      disabledIdsOf(extension, rulesetId),
    async updateStaticRules(
      caller,
      changes: {
        readonly rulesetId: string
        readonly disableRuleIds?: readonly number[]
        readonly enableRuleIds?: readonly number[]
      },
    ) {
      const { extension } = caller
      const { rulesetId, disableRuleIds = [], enableRuleIds = [] } = changes
      const before = disabledIdsOf(extension, rulesetId).filter((id) => !enableRuleIds.includes(id))
      const all = extension.kept[disabledKept] as object | undefined
      await runtime.keep(extension, disabledKept, {
        ...all,
        [rulesetId]: [...new Set([...before, ...disableRuleIds])],
      })
      await apply(caller)
    },
    getAvailableStaticRuleCount: () => mostRules,
    isRegexSupported: (_, { regex }: { readonly regex?: unknown }) =>
      isExpressionSupported(regex) ? { isSupported: true } : { isSupported: false, reason: 'syntaxError' },
  }
}

async function readPageRules(
  runtime: ExtensionRuntime,
  running: readonly RunningExtension[],
  sessionRulesOf: (id: string) => readonly FilterRule[],
  knownKeys: ReadonlySet<string>,
): Promise<PageRules> {
  const extensions: ExtensionRules[] = []
  for (const extension of running) {
    if (!mayFilter(extension)) continue
    const { id, folder, permissions, isAllowedInPrivate } = extension
    const needsSites = !permissions.includes(everywhere)
    const lists: ExtensionRules['lists'][number][] = []
    for (const setId of enabledSetsOf(extension)) {
      const key = `${folder} ${setId}`
      const disabledIds = disabledIdsOf(extension, setId)
      const rules = knownKeys.has(key)
        ? undefined
        : await readRuleSet(extension, setId, (count) => noteSkipped(runtime, id, count)).catch(
            (error: Error) => noteFailure(runtime, id, `${setId}: ${error.message}`),
          )
      if (rules || knownKeys.has(key)) lists.push({ key, rules, disabledIds })
    }
    for (const own of [dynamicRulesOf(extension), sessionRulesOf(id)]) {
      if (own.length === 0) continue
      const key = keyOf(own)
      lists.push({ key, rules: knownKeys.has(key) ? undefined : compileRules(own), disabledIds: [] })
    }
    const filesAt = runtime.files.addressOf(extension)
    if (lists.length > 0)
      extensions.push({ id, isAllowedInPrivate, sites: sitesOf(extension), filesAt, needsSites, lists })
  }
  const openedTo = running.flatMap((extension) => {
    const matches = pagesWithFilesOf(extension)
    return matches.length === 0 ? [] : [{ matches, isAllowedInPrivate: extension.isAllowedInPrivate }]
  })
  return { extensions, openedTo }
}

function noteSkipped(runtime: ExtensionRuntime, id: string, count: number): void {
  runtime.note(id, {
    stage: 'filtering',
    severity: 'degradation',
    code: 'rules_skipped',
    message: `${count} filtering rules can't be used here`,
    relatedApi: 'declarativeNetRequest',
    impact: 'networkFiltering',
    count,
  })
}

function noteFailure(runtime: ExtensionRuntime, id: string, message: string): undefined {
  runtime.note(id, {
    stage: 'filtering',
    severity: 'failure',
    code: 'rules_failed',
    message,
    relatedApi: 'declarativeNetRequest',
    impact: 'networkFiltering',
    count: undefined,
  })
}
