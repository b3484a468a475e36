import { atom } from 'jotai'
import type { UserScriptEvent } from '../../../../protocol/user_script_world.ts'
import { store } from '../../../platform/store.ts'
import type { BrowserUserScriptRunAt } from '../../../userscripts/runtime/user_script_records.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'

/** What a script offers the person in the page that it runs in. */
export interface UserScriptMenuCommand {
  readonly scriptId: string
  readonly key: string
  readonly caption: string
  readonly title: string | undefined
  /** Whether the list of scripts closes behind it. */
  readonly autoClose: boolean
}

export interface FailedRun {
  readonly scriptId: string
  readonly runAt: BrowserUserScriptRunAt
  readonly error: string
}

interface ShownOfScripts {
  readonly menuCommands: readonly UserScriptMenuCommand[]
  readonly failedRuns: readonly FailedRun[]
}

const nothing: ShownOfScripts = { menuCommands: [], failedRuns: [] }
const keptFailures = 20

const shownByTab = atom<ReadonlyMap<string, ShownOfScripts>>(new Map())

/** What the installed scripts have said in the page of a tab. */
export const scriptsInTabProvider = atom((get) => (tabId: string) => get(shownByTab).get(tabId) ?? nothing)

/** The document of a tab in which installed scripts run. Its end ends everything that they have begun there. */
export class ScriptPage {
  readonly tab: BrowserTabRuntime
  readonly view: VexlanWebViewController
  readonly documentId: string
  readonly #ending = new AbortController()

  constructor(tab: BrowserTabRuntime, view: VexlanWebViewController, documentId: string) {
    this.tab = tab
    this.view = view
    this.documentId = documentId
  }

  get lifetime(): AbortSignal {
    return this.#ending.signal
  }

  get #shown(): ShownOfScripts {
    return store.get(shownByTab).get(this.tab.id) ?? nothing
  }

  tell(scriptId: string, event: UserScriptEvent, data: unknown): void {
    if (this.lifetime.aborted) return
    const { documentId } = this
    this.view.tellInstalledScript({ documentId, scriptId, event, data }).catch(this.view.ignoreIfClosed)
  }

  noteFailure(failure: FailedRun): void {
    this.#show({ failedRuns: [...this.#shown.failedRuns, failure].slice(-keptFailures) })
  }

  /** One that is registered again comes last. */
  registerMenu(command: UserScriptMenuCommand): void {
    this.#show({ menuCommands: [...this.#without(command), command] })
  }

  unregisterMenu(command: Pick<UserScriptMenuCommand, 'scriptId' | 'key'>): void {
    this.#show({ menuCommands: this.#without(command) })
  }

  end(): void {
    this.#ending.abort()
    this.#show(undefined)
  }

  #without({ scriptId, key }: Pick<UserScriptMenuCommand, 'scriptId' | 'key'>) {
    return this.#shown.menuCommands.filter((known) => known.scriptId !== scriptId || known.key !== key)
  }

  #show(changes: Partial<ShownOfScripts> | undefined): void {
    const shown = new Map(store.get(shownByTab))
    if (changes) shown.set(this.tab.id, { ...this.#shown, ...changes })
    else shown.delete(this.tab.id)
    store.set(shownByTab, shown)
  }
}
