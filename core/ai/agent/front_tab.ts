import { reportUserFocus } from '../../../protocol/agent_workspace.ts'
import type { Core } from '../../runtime/core.ts'
import { rowId, windowRow } from '../../workspace/rows.ts'
import { readShownPage } from '../../workspace/shown_page.ts'
import { isPrivate } from '../../workspace/stores.ts'
import { currentWindowId } from '../../workspace/windows.ts'

export interface FrontPage {
  readonly tabId: string
  readonly url: string
  readonly title: string | undefined
}

/** The tab that the person looks at. Of a private one nobody learns more than that there is none. */
export class FrontTab {
  readonly #core: Core
  #told: string | undefined

  constructor(core: Core) {
    this.#core = core
    core.answer(reportUserFocus, ({ tabId }) => {
      rowId(tabId)
      this.#told = tabId
      core.agentTabs.noteLooked(tabId)
    })
  }

  isReported(tabId: string): boolean {
    return this.#told === tabId
  }

  read(): FrontPage | undefined {
    const tabId = this.#exists(this.#told) ? this.#told : this.#stored()
    if (tabId === undefined || isPrivate(rowId(tabId))) return undefined
    const { url, title } = readShownPage(this.#core.workspace, tabId)
    return { tabId, url, title }
  }

  #exists(tabId: string | undefined): tabId is string {
    if (tabId === undefined) return false
    const id = rowId(tabId)
    return this.#core.workspace.of(id).get('SELECT 1 FROM tab WHERE id = ?', id) !== undefined
  }

  /** Until the window tells of one. */
  #stored(): string | undefined {
    const windowId = currentWindowId(this.#core.workspace)
    if (windowId === undefined) return undefined
    return windowRow(this.#core.workspace, windowId).active_tab_id?.toString()
  }
}
