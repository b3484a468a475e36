import { ignoreIfGone } from '../../views/ignore_if_gone.ts'
import { runInPageWorld } from '../../views/run_in_page_world.ts'
import { type DeclaredScripts, patternsIn, registeredKept } from '../content_scripts.ts'
import { readExtensionFile } from '../extension_files.ts'
import type { ExtensionRuntime } from '../extension_runtime.ts'
import type { Caller, HostFamily } from '../family.ts'
import type { ViewContentScripts } from '../view_content_scripts.ts'
import { viewOfTab } from '../view_of_tab.ts'

interface Target {
  readonly tabId: number
  readonly allFrames?: boolean
  readonly frameIds?: readonly number[]
  readonly documentIds?: readonly string[]
}

interface Injection {
  readonly target: Target
  readonly files?: readonly string[]
  readonly func?: string
  readonly args?: readonly unknown[]
  readonly world?: string
  /** The person has just used the extension. */
  readonly isForPerson?: boolean
}

interface StyleInjection {
  readonly target: Target
  readonly css?: string
  readonly files?: readonly string[]
}

interface RegisteredScripts extends DeclaredScripts {
  readonly id: string
  readonly persistAcrossSessions: boolean
}

/** As extensions write them. */
interface GivenScripts {
  readonly id: string
  readonly matches?: readonly string[]
  readonly excludeMatches?: readonly string[]
  readonly js?: readonly string[]
  readonly css?: readonly string[]
  readonly allFrames?: boolean
  readonly matchOriginAsFallback?: boolean
  readonly runAt?: string
  readonly world?: string
  readonly persistAcrossSessions?: boolean
}

const names = {
  matches: 'matches',
  excludeMatches: 'exclude_matches',
  js: 'js',
  css: 'css',
  allFrames: 'all_frames',
  matchOriginAsFallback: 'match_origin_as_fallback',
  runAt: 'run_at',
  world: 'world',
  persistAcrossSessions: 'persistAcrossSessions',
} as const

/** Styles that an extension has put into pages, by what it needs to take them away. */
type Added = Map<string, () => Promise<void>>

export const scripting: HostFamily = (runtime) => {
  const added: Added = new Map()
  return {
    async executeScript(caller, injection: Injection) {
      const { target, files = [], func, args = [], world, isForPerson = false } = injection
      const { view, frameIds } = await framesFor(runtime, caller, target)
      const codes = await Promise.all(files.map((name) => readExtensionFile(caller.extension, name)))
      const endActing = isForPerson ? await actInPage(view) : undefined
      const running = Promise.all(
        frameIds.map(async (frameId) => {
          const document = await view.open(caller.extension, frameId)
          const { session } = document
          const contextId = await document.contextId
          if (isForPerson)
            await session.send('Runtime.evaluate', { expression: '0', contextId, userGesture: true })
          const run = async (code: string) => {
            const options = { expression: code, contextId, awaitPromise: true, returnByValue: true }
            return world === 'MAIN'
              ? runInPageWorld(session, contextId, `function () {\n${code}\n}`)
              : session.send('Runtime.evaluate', options)
          }
          let result: unknown = null
          if (func !== undefined) {
            const call = `(...values) => (${func})(...values)`
            const given = runtime.files.forPage(caller.extension, JSON.stringify(args))
            const ended =
              world === 'MAIN'
                ? await runInPageWorld(session, contextId, call, JSON.parse(given))
                : await run(`(${call})(...${given})`)
            result = ended.exceptionDetails ? null : ended.result.value
          }
          for (const code of codes) result = (await run(code)).result.value
          return {
            frameId: view.numberOf(frameId),
            documentId: view.documentIdOf(frameId),
            result: result ?? null,
          }
        }),
      )
      return running.finally(endActing)
    },

    async insertCSS(caller, { target, css, files = [] }: StyleInjection) {
      const { view, frameIds } = await framesFor(runtime, caller, target)
      const text = runtime.files.forPage(caller.extension, css ?? (await readAll(runtime, caller, files)))
      for (const frameId of frameIds)
        added.set(keyOf(caller, view, frameId, text), await view.styles.add(frameId, text))
    },

    async removeCSS(caller, { target, css, files = [] }: StyleInjection) {
      const { view, frameIds } = await framesFor(runtime, caller, target)
      const text = runtime.files.forPage(caller.extension, css ?? (await readAll(runtime, caller, files)))
      for (const frameId of frameIds) {
        const key = keyOf(caller, view, frameId, text)
        await added.get(key)?.()
        added.delete(key)
      }
    },

    async registerContentScripts({ extension }, scripts: readonly GivenScripts[]) {
      const known = registeredOf(extension)
      for (const { id } of scripts)
        if (known.some((each) => each.id === id)) throw new Error(`Duplicate script ID '${id}'`)
      await runtime.keep(extension, registeredKept, [...known, ...scripts.map((each) => toDeclared(each))])
    },

    getRegisteredContentScripts({ extension }, filter: { readonly ids?: readonly string[] } | null) {
      return registeredOf(extension)
        .filter(({ id }) => filter?.ids?.includes(id) ?? true)
        .map(toGiven)
    },

    async updateContentScripts({ extension }, scripts: readonly GivenScripts[]) {
      const known = registeredOf(extension)
      for (const { id } of scripts)
        if (!known.some((each) => each.id === id)) throw new Error(`Nonexistent script ID '${id}'`)
      const changed = known.map((script) => {
        const change = scripts.find(({ id }) => id === script.id)
        return change ? { ...script, ...toDeclared(change, script) } : script
      })
      await runtime.keep(extension, registeredKept, changed)
    },

    async unregisterContentScripts({ extension }, filter: { readonly ids?: readonly string[] } | null) {
      const kept = registeredOf(extension).filter(({ id }) => filter?.ids && !filter.ids.includes(id))
      await runtime.keep(extension, registeredKept, kept)
    },
  }
}

/**
 * The person has pressed a button of the extension, which has taken the keyboard from the page. Without that and a press
 * of their own, scripts there may copy nothing, or the page asks whether it may read the clipboard.
 */
async function actInPage({ session }: ViewContentScripts): Promise<() => void> {
  const focus = (enabled: boolean) => session.send('Emulation.setFocusEmulationEnabled', { enabled })
  await focus(true)
  return () => void focus(false).catch(ignoreIfGone)
}

function registeredOf({ kept }: Caller['extension']): readonly RegisteredScripts[] {
  return (kept[registeredKept] as readonly RegisteredScripts[] | undefined) ?? []
}

function toDeclared(given: GivenScripts, before?: RegisteredScripts): RegisteredScripts {
  const declared = Object.entries(names).flatMap(([name, key]) => {
    const value = given[name as keyof typeof names]
    return value === undefined || value === null ? [] : [[key, value]]
  })
  return { persistAcrossSessions: true, ...before, id: given.id, ...Object.fromEntries(declared) }
}

function toGiven(script: RegisteredScripts): GivenScripts {
  const given = Object.entries(names).flatMap(([name, key]) =>
    script[key] === undefined ? [] : [[name, script[key]]],
  )
  return { id: script.id, ...Object.fromEntries(given) }
}

/** Only where the extension may touch the page. */
async function framesFor(
  runtime: ExtensionRuntime,
  caller: Caller,
  { tabId, allFrames = false, frameIds: numbers, documentIds }: Target,
): Promise<{ view: ViewContentScripts; frameIds: readonly string[] }> {
  const view = await viewOfTab(runtime, caller, tabId)
  const all = view.frameIds()
  const chosen = numbers
    ? all.filter((frameId) => numbers.includes(view.numberOf(frameId)))
    : documentIds
      ? all.filter((frameId) => documentIds.includes(view.documentIdOf(frameId)))
      : allFrames
        ? all
        : all.slice(0, 1)
  const tests = patternsIn(caller.extension.origins)
  const frameIds = chosen.filter((frameId) => {
    const url = view.siteOf(frameId)
    const isWeb = url?.protocol === 'http:' || url?.protocol === 'https:'
    return (
      isWeb &&
      (runtime.activeTabs.covers(caller.extension.id, view.id, url) || tests.some((test) => test(url)))
    )
  })
  if (frameIds.length === 0)
    throw new Error(
      'Cannot access contents of the page. Extension manifest must request permission to access the respective host.',
    )
  return { view, frameIds }
}

async function readAll(
  runtime: ExtensionRuntime,
  { extension }: Caller,
  files: readonly string[],
): Promise<string> {
  return (await Promise.all(files.map((name) => runtime.files.readStyle(extension, name)))).join('\n')
}

function keyOf({ extension }: Caller, view: ViewContentScripts, frameId: string, text: string): string {
  return JSON.stringify([extension.id, view.id, frameId, view.documentIdOf(frameId), text])
}
