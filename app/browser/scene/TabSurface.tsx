import { useAtomValue } from 'jotai'
import { memo, useEffect, useLayoutEffect, useRef } from 'react'
import { GuardedParts } from '../../design/guard/GuardedParts.tsx'
import { LoadErrorPage } from '../load_error/LoadErrorPage.tsx'
import { remediesFor } from '../load_error/remedies.ts'
import { CloseButton } from '../overview/cards/CloseButton.tsx'
import { closeCard } from '../overview/overview_commands.ts'
import { OwnPage } from '../tabs/OwnPage.tsx'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { type BrowserTabState, pageOf, shownUrl } from '../tabs/tab_state.ts'
import { isAddressAwaitedProvider } from '../workspace/workspace.ts'
import { overPage } from './over_page.ts'
import { PageCover } from './PageCover.tsx'
import { pagesOnCardsProvider } from './scene_state.ts'
import { stage } from './stage.ts'
import styles from './TabSurface.module.css'

/** What is seen of a tab beside its live page: a page of our own, its picture until the page is there, or why it is not. */
export const TabSurface = memo(function TabSurface({ tabId }: { readonly tabId: string }) {
  const surface = useRef<HTMLDivElement>(null)
  // A live page covers its card, and with it the button that closes the tab.
  const isOnCard = useAtomValue(pagesOnCardsProvider).includes(tabId)
  useLayoutEffect(() => stage.attach(tabId, surface.current as HTMLElement), [tabId])
  return (
    <div
      ref={surface}
      className={styles.surface}
      data-shown-tab={tabId}
      data-testid={`browser-tab-surface-${tabId}`}
    >
      <div>
        <Contents tabId={tabId} />
      </div>
      {isOnCard && <CloseButton tabId={tabId} onPressed={() => void closeCard(tabId)} />}
    </div>
  )
})

function Contents({ tabId }: { readonly tabId: string }) {
  const state = useAtomValue(browserTabProvider(tabId))
  return (
    <GuardedParts subject={shownUrl(state)}>
      <Content key={pageOf(state)} tabId={tabId} state={state} />
      {overPage.entries().map(([id, View]) => (
        <View key={id} tabId={tabId} />
      ))}
    </GuardedParts>
  )
}

function Content({ tabId, state }: { readonly tabId: string; readonly state: BrowserTabState }) {
  const isWebPage = pageOf(state) === 'webView' && state.error === undefined
  // Another tab is about to come: this one would only flash up.
  const isPassing = useAtomValue(isAddressAwaitedProvider)
  useEffect(() => {
    if (isWebPage) stage.goOnIn(tabId)
  }, [tabId, isWebPage])
  if (pageOf(state) !== 'webView') {
    return <div className={styles.page}>{!isPassing && <OwnPage tabId={tabId} />}</div>
  }
  if (state.error !== undefined) {
    return (
      <div className={styles.page}>
        <LoadErrorPage
          error={state.error}
          onRetry={() => void findTab(tabId)?.navigation.reload()}
          remedies={remediesFor(findTab(tabId))}
        />
      </div>
    )
  }
  return <PageCover tabId={tabId} />
}
