import { readFileSync } from 'node:fs'
import type { CDPSession } from 'puppeteer-core'
import { openingHost } from '../../protocol/opening_address.ts'
import { type PageScript, pageWorldName } from '../../protocol/page_world.ts'
import type { UserScript } from '../../protocol/web_view/web_view.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const built = new URL('../../.build/page_scripts/', import.meta.url)

/** One of the texts that the build has made of engine/page_scripts/. */
export function readPageScript(name: string): string {
  return readFileSync(new URL(`${name}.js`, built), 'utf8')
}

/** The scripts that every page gets. */
export function readPageScripts(): readonly PageScript[] {
  return [
    { name: 'reporter', frames: 'all', source: readPageScript('reporter') },
    { name: 'window_port', frames: 'main', source: readPageScript('window_port') },
    { name: 'edge_colors', frames: 'main', source: readPageScript('edge_colors') },
  ]
}

interface Registered {
  readonly groupName: string | undefined
  readonly source: string
  readonly runImmediately: boolean
  /** The engine's name for it, by session. */
  readonly identifiers: Map<CDPSession, Promise<string | undefined>>
}

/**
 * The scripts that run in our isolated world of each new document. Each is registered by itself: one that doesn't
 * parse leaves the others alone.
 */
export class ViewScripts {
  readonly #view: LiveView
  readonly #registered = new Set<Registered>()

  constructor(view: LiveView) {
    this.#view = view
    view.onEachSession((session) => {
      for (const script of this.#registered) this.#register(script, session)
    })
  }

  /** A window that a page has just opened keeps the document that it began with, so scripts also run there. */
  add(source: string, groupName?: string, runImmediately = true): void {
    const script = { groupName, source: once(source), runImmediately, identifiers: new Map() }
    this.#registered.add(script)
    for (const session of this.#view.sessions) this.#register(script, session)
  }

  addPageScript({ name, source, frames }: PageScript): void {
    this.add(named(name, frames === 'main' ? inMainFrame(source) : source))
  }

  addUserScript(
    { source, groupName, forMainFrameOnly, injectionTime }: UserScript,
    runImmediately?: boolean,
  ): void {
    const timed = injectionTime === 'AT_DOCUMENT_END' ? whenParsed(source) : source
    const text = named(groupName ?? 'user_script', forMainFrameOnly ? inMainFrame(timed) : timed)
    this.add(text, groupName, runImmediately)
  }

  async removeGroup(groupName: string): Promise<void> {
    const removed = [...this.#registered].filter((script) => script.groupName === groupName)
    for (const script of removed) this.#registered.delete(script)
    const entries = removed.flatMap(({ identifiers }) => [...identifiers])
    await Promise.all(
      entries.map(async ([session, name]) => {
        const identifier = await name
        if (identifier) await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier })
      }),
    ).catch(ignoreIfGone)
  }

  /** Where a page may run no scripts, the engine runs none of ours by itself. */
  async runWhereMissing(session: CDPSession, contextId: number): Promise<void> {
    const run = (expression: string) => session.send('Runtime.evaluate', { expression, contextId })
    const { result } = await run(`Object.hasOwn(globalThis, '${pageWorldName}')`)
    if (result.value === false) await Promise.all([...this.#registered].map(({ source }) => run(source)))
  }

  #register({ source, runImmediately, identifiers }: Registered, session: CDPSession): void {
    const added = session.send('Page.addScriptToEvaluateOnNewDocument', {
      source,
      worldName: pageWorldName,
      // The engine would read each one for nothing, and the first page waits for that.
      runImmediately: runImmediately && !this.#view.isEmpty,
    })
    identifiers.set(
      session,
      // A session that ends takes its scripts with it.
      added.then(
        ({ identifier }) => identifier,
        () => undefined,
      ),
    )
  }
}

let scriptCount = 0

/**
 * A document may get a script from the engine and from us. The page can put elements under any name, but own none. What a
 * view begins with is no page.
 */
function once(source: string): string {
  const mark = `vexlanRan${++scriptCount}`
  return `if (!Object.hasOwn(globalThis, '${mark}') && !location.hostname.startsWith('${openingHost}')) {
Object.defineProperty(globalThis, '${mark}', { value: true });
(() => {\n${source}\n})()
}`
}

// In a page view, `top` is the page itself, and no page can redefine it.
function inMainFrame(source: string): string {
  return `if (window === top) {\n${source}\n}`
}

function whenParsed(source: string): string {
  return `{ const run = () => {\n${source}\n}
if (document.readyState === 'loading') addEventListener('DOMContentLoaded', run, { once: true }); else run() }`
}

function named(name: string, source: string): string {
  return `${source}\n//# sourceURL=${pageWorldName}/${name}.js`
}
