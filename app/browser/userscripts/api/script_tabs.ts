import { findTab } from '../../tabs/open_tabs.ts'
import { activateTab, type CommandResult, closeTab, openTab } from '../../workspace/workspace.ts'
import type { ScriptPage } from './script_pages.ts'

/** The tabs that the scripts of one document have opened, each under a number that its script has chosen. */
export class ScriptTabs {
  readonly #page: ScriptPage
  /** None until the tab is there. */
  readonly #tabs = new Map<string, string | undefined>()

  constructor(page: ScriptPage) {
    this.#page = page
  }

  async open(
    scriptId: string,
    { key, url, active }: { readonly key: number; readonly url: string; readonly active: boolean },
  ): Promise<void> {
    const handle = `${scriptId}:${key}`
    if (this.#tabs.has(handle)) throw stateFailure(`Userscript tab handle already exists: ${key}`)
    this.#tabs.set(handle, undefined)
    const { tab, lifetime } = this.#page
    const opened = await openTab({ windowId: tab.state.windowId, url, focus: active, openerTabId: tab.id })
    if (opened.outcome !== 'success') {
      this.#tabs.delete(handle)
      return finish(opened, 'Opening')
    }
    this.#tabs.set(handle, opened.value)
    const onClosed = () => {
      this.#tabs.delete(handle)
      this.#page.tell(scriptId, 'TabClosed', key)
    }
    const closing = findTab(opened.value)?.lifetime
    // It may have closed at once.
    if (closing && !closing.aborted) closing.addEventListener('abort', onClosed, { signal: lifetime })
    else onClosed()
  }

  /** Without a key, the page's own tab. */
  async close(scriptId: string, key: number | null): Promise<void> {
    const handle = `${scriptId}:${key}`
    if (key !== null && !this.#tabs.has(handle)) return
    const tabId = key === null ? this.#page.tab.id : this.#tabs.get(handle)
    if (tabId === undefined) throw stateFailure('Closing userscript tab did not complete')
    finish(await closeTab(tabId), 'Closing')
  }

  async focusOwn(): Promise<void> {
    finish(await activateTab(this.#page.tab.id), 'Focusing')
  }
}

function finish({ outcome, ...result }: CommandResult<unknown>, doing: string): void {
  if (outcome === 'success') return
  if ('error' in result) throw result.error
  throw stateFailure(`${doing} userscript tab did not complete`)
}

function stateFailure(message: string): Error {
  return new Error(`Bad state: ${message}`)
}
