import type { Core } from '../../runtime/core.ts'
import { rowId } from '../../workspace/rows.ts'
import { readShownPage } from '../../workspace/shown_page.ts'
import { closeTab, createTab } from '../../workspace/tabs.ts'
import { agentWindowId } from './agent_window.ts'

/** Tabs that assistants have opened, until the person has had them: they may be led elsewhere, or closed. */
export class OpenedTabs {
  readonly #core: Core
  readonly #ids = new Set<string>()

  constructor(core: Core) {
    this.#core = core
  }

  has(tabId: string): boolean {
    return this.#ids.has(tabId)
  }

  /** Behind all others, and without an address. */
  open(): { readonly tabId: string; readonly windowId: string } {
    const stores = this.#core.workspace
    return stores.transaction(() => {
      const windowId = agentWindowId(stores)
      const tabId = String(createTab(stores, windowId, {}))
      this.#ids.add(tabId)
      return { tabId, windowId: String(windowId) }
    })
  }

  /** One that a page has opened, in which an assistant works. */
  add(tabId: string): void {
    this.#ids.add(tabId)
  }

  /** From now on it is the person's. */
  giveAway(tabId: string): void {
    this.#ids.delete(tabId)
  }

  /** Where the address led nowhere. Answers whether it was such a tab. */
  closeEmpty(tabId: string): boolean {
    const stores = this.#core.workspace
    if (!this.has(tabId) || readShownPage(stores, tabId).url !== '') return false
    stores.transaction(() => closeTab(stores, rowId(tabId)))
    return true
  }
}
