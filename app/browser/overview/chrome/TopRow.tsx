import { useAtomValue } from 'jotai'
import { Search } from 'lucide-react'
import { useEffect, useLayoutEffect } from 'react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { SearchOverlay } from '../../../design/overlays/SearchOverlay.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { expectKeyboardIn } from '../../../webview/pressed_fields.ts'
import { openTab, workspaceDestinationProvider } from '../../scene/scene.ts'
import { gridOf } from '../overview_cards.ts'
import {
  closeTabSearch,
  foundTabIdsProvider,
  isTabSearch,
  openTabSearch,
  searchTabs,
  tabQueryProvider,
} from '../tab_search.ts'
import { MoreActions } from './MoreActions.tsx'
import styles from './OverviewChrome.module.css'

/** Search in the window's tabs, and what can be done with all of them. */
export function TopRow({ windowId }: { readonly windowId: string }) {
  const texts = useTexts().browser.tabOverview
  const query = useAtomValue(tabQueryProvider(windowId))
  const found = useAtomValue(foundTabIdsProvider(windowId))
  const isShown = useAtomValue(workspaceDestinationProvider) === 'overview'
  // Whoever comes back sees all tabs again.
  useEffect(() => {
    if (isShown) return () => closeTabSearch(windowId)
  }, [windowId, isShown])
  const isSearching = query !== undefined
  useLayoutEffect(() => {
    if (isSearching) expectKeyboardIn(document.activeElement as HTMLElement)
  }, [isSearching])
  const submit = () => {
    const [first, ...others] = isTabSearch(query) ? found : []
    if (first !== undefined && others.length === 0) void openTab(first)
    else gridOf(windowId).takeKeyboardFirst()
  }
  return (
    <SearchOverlay
      query={query}
      onChanged={(text) => searchTabs(windowId, text)}
      onCancel={() => closeTabSearch(windowId)}
      onSubmitted={submit}
      placeholder={texts.searchTabs}
      clearLabel={texts.clearSearch}
      cancelLabel={texts.cancelSearch}
      keyPrefix="browser-tab-search"
      chromeKey="browser-overview-search-chrome"
      identity={windowId}
      showEmpty={isTabSearch(query) && found.length === 0}
      emptyText={texts.noSearchResults}
    >
      <div className={styles.topRow}>
        <CircleIconButton
          icon={Search}
          tooltip={texts.searchTabs}
          data-testid="browser-tab-search-open"
          onPressed={() => openTabSearch(windowId)}
        />
        <MoreActions windowId={windowId} />
      </div>
    </SearchOverlay>
  )
}
