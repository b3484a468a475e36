import { isOwnNetwork } from '../../protocol/provider_address.ts'
import type {
  UserScriptPage,
  UserScriptQuestions,
  UserScriptRights,
  UserScriptRun,
} from '../../protocol/user_script_runs.ts'
import { isNamedBy } from '../../protocol/user_script_runs.ts'
import { hasFunctions } from '../../protocol/user_script_world.ts'
import type { ScriptHeader } from './header.ts'
import { covers, testExpressions } from './patterns.ts'
import { digestOf, refuse } from './read_script.ts'
import type { KnownScript, ScriptStore } from './script_store.ts'

const usualLength = 2000

type Program = Omit<UserScriptRun, 'values'>

/** What runs where, and what it may do there. */
export class RunningScripts implements UserScriptQuestions {
  readonly store: ScriptStore
  /** In some tabs other scripts run than elsewhere. */
  runsIn = (runs: readonly UserScriptRun[], _page: UserScriptPage): readonly UserScriptRun[] => runs
  /** Fetches what scripts lack that came without their files. Answers whether one of them has got some. */
  completeFiles: () => Promise<boolean> = async () => false
  /** Sources with an expression that never comes to an end: they run no more until they are changed. */
  readonly #endless = new Map<string, string>()
  readonly #programs = new WeakMap<KnownScript, Program>()

  constructor(store: ScriptStore) {
    this.store = store
  }

  endlessPatternOf({ source }: KnownScript): string | undefined {
    return this.#endless.get(source)
  }

  readonly runsFor = (page: UserScriptPage): readonly UserScriptRun[] => {
    const runs = this.runsIn(this.#all(page.url), page)
    return runs.map((run) => (page.known?.includes(run.version) ? { ...run, code: '', resources: {} } : run))
  }

  #all(address: string): readonly UserScriptRun[] {
    const url = URL.parse(address)
    const scripts = this.store.all().filter((script) => script.enabled && !this.#endless.has(script.source))
    if (!url || scripts.length === 0) return []
    return this.#covering(scripts, url).flatMap((script) => this.#runOf(script))
  }

  readonly rightsOf: UserScriptQuestions['rightsOf'] = ({ id, url }) => {
    const script = this.store.get(id)
    if (!script.enabled || !script.read) refuse(`${id} is switched off`)
    const { grants: grant, connects: connect } = script.read.header
    const target = url === undefined ? undefined : URL.parse(url)
    const isOwn =
      target === undefined ||
      (target !== null &&
        // What is on the person's own network has to be named.
        (connect.some((rule) =>
          rule === '*' ? !isOwnNetwork(target.hostname) : isNamedBy(rule, target.hostname),
        ) ||
          this.#covering([script], target).length > 0))
    if (!isOwn) refuse(`${target?.hostname ?? url}: @match, @connect`)
    return { grant, connect } satisfies UserScriptRights
  }

  readonly changeValues: UserScriptQuestions['changeValues'] = ({ id, changes }) =>
    this.store.changeValues(id, changes)

  #covering(scripts: readonly KnownScript[], url: URL): readonly KnownScript[] {
    const expressions = scripts.flatMap(({ read }) =>
      read ? [...read.sites.includedExpressions, ...read.sites.excludedExpressions] : [],
    )
    const { met, endless } = testExpressions([...new Set(expressions)], url)
    return scripts.filter(({ read, source }) => {
      if (!read) return false
      const { includedExpressions, excludedExpressions } = read.sites
      const culprit = [...includedExpressions, ...excludedExpressions].find((each) => endless.has(each))
      // A page could make its address so long that a sound expression takes its time.
      if (culprit !== undefined && url.href.length <= usualLength) this.#endless.set(source, culprit)
      return culprit === undefined && covers(read.sites, url, (each) => met.has(each))
    })
  }

  #runOf(script: KnownScript): UserScriptRun[] {
    const known = this.#programs.get(script) ?? this.#programOf(script)
    if (!known) return []
    this.#programs.set(script, known)
    return [{ ...known, values: this.store.values(script.id) }]
  }

  #programOf(script: KnownScript): Program | undefined {
    const code = this.store.codeOf(script)
    if (!script.read || typeof code !== 'string') return undefined
    const { header } = script.read
    const files = this.store.files(script.id)
    const resources = header.resources.flatMap(({ name, url }) => {
      const file = files.get(url)
      return file ? [[name, { type: file.type, base64: Buffer.from(file.content).toString('base64') }]] : []
    })
    const { name, namespace, version, description, author, matches, includes, excludes, connects } = header
    const program: Omit<Program, 'version'> = {
      id: script.id,
      runAt: header.runAt,
      grant: grantsOf(header, script.source),
      code,
      linesBefore: code.slice(0, -script.source.length).split('\n').length - 1,
      resources: Object.fromEntries(resources),
      headerText: header.text,
      info: {
        name,
        namespace,
        version,
        description,
        author,
        matches,
        includes,
        excludes,
        connects,
        grant: header.grants,
        'run-at': header.runAt === 'documentStart' ? 'document-start' : 'document-end',
        resources: header.resources,
      },
    }
    return { ...program, version: digestOf(JSON.stringify(program)) }
  }
}

/** Many scripts use what is the page's without a word about it in their header. */
function grantsOf({ grants, requires }: ScriptHeader, source: string): readonly string[] {
  // With a window of its own: its library would take the place of the page's, which is often a newer one.
  if (grants.length === 0 && requires.length > 0) return ['unsafeWindow', 'GM_log']
  if (!hasFunctions(grants) || grants.includes('unsafeWindow')) return grants
  const bringsLibrary =
    requires.length > 0 || /\b(var|let|const|function)\s+(\$|jQuery)(?![\w$])/.test(source)
  const usesLibrary = !bringsLibrary && /(?<![\w$.])(\$|jQuery)\s*[(.]/.test(source)
  return usesLibrary || /\bunsafeWindow\b/.test(source) ? [...grants, 'unsafeWindow'] : grants
}
