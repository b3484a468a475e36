import { useAtomValue } from 'jotai'
import { submitAddress } from '../omnibox/omnibox.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { shownUrl } from '../tabs/tab_state.ts'
import { closeTab } from '../workspace/workspace.ts'
import { SavedPage } from './SavedPage.tsx'
import { type SavedSegment, savedPageOfTab } from './saved_page_state.ts'

interface SavedTabPageProps {
  readonly tabId: string
  readonly segment: SavedSegment
}

/** The saved page as what a tab shows. What is opened from it takes its place there. */
export function SavedTabPage({ tabId, segment }: SavedTabPageProps) {
  const url = shownUrl(useAtomValue(browserTabProvider(tabId)))
  const tab = findTab(tabId)
  return (
    tab && (
      <SavedPage
        // Another address is another page.
        key={url}
        state={savedPageOfTab(tab, url, segment)}
        onClose={() => void closeTab(tabId)}
        onOpenUrl={(opened) => void submitAddress(tab, opened).then(() => tab.page?.focus())}
      />
    )
  )
}
