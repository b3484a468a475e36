import { Search } from 'lucide-react'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { findSearchAddress, refuseSearch } from '../../omnibox/open_address.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { openBeside } from './link_entries.ts'

const id = 'browser-text-context-search'

/** Search engines refuse more, and a whole book may be selected. */
const longestSearch = 2000

const titleFor = (text: string) => `${currentTranslations().browser.omnibox.source.search} “${text}”`

/** Looks up what is selected, in a tab of its own. */
export function searchEntry(tab: BrowserTabRuntime, selected: string): MenuEntry {
  const searched = selected.slice(0, longestSearch).toWellFormed()
  return {
    id,
    title: titleFor(searched.replace(/\s+/g, ' ')),
    titleMaxLines: 1,
    icon: Search,
    onSelected: () => search(tab, searched),
  }
}

/** Text that is selected in a page mostly has the engine's own menu. */
export function offerSearchInEngineMenu(tab: BrowserTabRuntime, page: VexlanWebViewController): void {
  const entry = { id, title: titleFor('%s'), type: 'normal', contexts: ['selection'] } as const
  page.menu
    .offer('search', [entry], ({ selectionText = '' }) => void search(tab, selectionText))
    .catch(page.ignoreIfClosed)
}

async function search(tab: BrowserTabRuntime, text: string): Promise<void> {
  const found = await findSearchAddress(text.trim())
  if (found.outcome === 'authHandled') return
  try {
    if (found.outcome === 'failure') throw found.error
    await openBeside(tab, found.value ?? refuseSearch(), true)
  } catch (error) {
    await presentActionError(error, currentTranslations().browser.workspace.operationFailedTitle)
  }
}
