import { isWebScheme } from '../../../platform/link_checks.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { saveShownFile } from '../../downloads/downloads.ts'
import { coveredByBar } from '../../find/bar_place.ts'
import { readFramedDocuments } from '../../find/framed_documents.ts'
import { browserPageFindService } from '../../find/page_find_service.ts'
import { changePageZoom } from '../../pages/lifecycle/page_settings.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { displayText, effectiveUrl } from '../../tabs/tab_state.ts'
import { extractReadableArticle } from '../readability_bridge.ts'
import { type TabPresentation, tabPresentations } from './presentation.ts'

tabPresentations.add('webView', (_, state) => {
  const known = { url: effectiveUrl(state), title: displayText(state) }
  const scheme = URL.parse(known.url)?.protocol.slice(0, -1)
  const share = scheme !== undefined && isWebScheme(scheme) ? { share: known } : {}
  const tab = findTab(state.tab.id)
  const page = tab?.page
  const common = { ...share, ...(page && { focus: (ready?: Promise<unknown>) => page.focus(ready) }) }
  // It may be shared although it has not come.
  if (state.error !== undefined) return common
  return { ...common, hasSite: true, ...(tab && page && operations(tab, page, known)) }
})

function operations(
  tab: BrowserTabRuntime,
  page: VexlanWebViewController,
  known: { readonly url: string; readonly title: string },
): TabPresentation {
  return {
    hasLiveText: true,
    zoom: {
      percent: () => Math.round((page.getSettings().pageZoom ?? 1) * 100),
      change: (to) => changePageZoom(page, to),
    },
    find: {
      key: `webview-${tab.id}`,
      async prepare() {
        if (await readFramedDocuments(page)) await browserPageFindService.searchAgain()
      },
      selectedWords: () => page.selectedWords(),
      search: (query, start) => page.findAll(query, { coveredBelow: coveredByBar, start }),
      step: (forward) => page.findNext(forward),
      clear: () => page.clearMatches(),
      finish: () => page.finishFind(),
    },
    print: () => page.print(),
    saveFile: () => saveShownFile(tab),
    extractText: (manner) => extractReadableArticle(page, known, manner),
  }
}
